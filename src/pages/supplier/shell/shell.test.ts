/*
 * Checks the rules by which the shop pages read ids, word failures and move on. Parsing and
 * wording are called directly with tables of inputs, while the two navigation tests record what
 * would have opened or closed instead of doing it. The test that replaces the host leaves its
 * restorer in `undo`, which `afterEach` calls.
 */
import { afterEach, expect, test } from 'vitest'
import { replaceHost } from '@/host/testing'
import { UnsupportedSchemaVersionError } from '@/store-decoration/format/errors'
import { toDecorationUserError } from './shopFailure'
import { parseShopId, parseShopIdentity } from './shopIdentity'
import { openShopSearch, returnToShopHome } from './shopNavigation'

/**
 * Does nothing at first, so that `afterEach` can also run after tests that leave the host as it
 * is.
 */
let undo = () => {}
afterEach(() => undo())

const NO_NUMBER = '店铺 ID 必须为十进制数字'
test.each<[value: unknown, id: string]>([
  [' 42 ', '42'],
  ['1234567890123456789', '1234567890123456789'],
  [7, '7'],
  ['042', NO_NUMBER],
  ['4.2', NO_NUMBER],
  [0, NO_NUMBER],
  ['-1', NO_NUMBER],
  [' ', '店铺缺少店铺 ID'],
  [undefined, '店铺缺少店铺 ID'],
])('the shop id %j is %s', (value, id) => {
  // The second column serves twice: a text that begins with a digit is the id to get back, another
  // one is the error to expect. The 19-digit id would lose digits as a number, so ids stay
  // strings.
  if (/^\d/.test(id)) expect(parseShopId(value)).toBe(id)
  else expect(() => parseShopId(value)).toThrow(id)
})

test('a page without either id misses its supplier first', () => {
  expect(() => parseShopIdentity({})).toThrow('店铺缺少供应商 ID')
  expect(() => parseShopIdentity({ id: 'a' })).toThrow('店铺缺少店铺 ID')
  expect(parseShopIdentity({ id: ' a ', shopId: '7' })).toEqual({ supplierId: 'a', shopId: '7' })
})

test.each<[error: unknown, userMessage: string, canRetry: boolean]>([
  [new UnsupportedSchemaVersionError(4), '该店铺装修版本已不支持', false],
  [new Error(' 店铺缺少店铺 ID '), '店铺暂时无法打开', false],
  [new Error('店铺正在装修中'), '店铺正在装修中', false],
  [new Error('店铺缺少供应商 ID'), '加载失败，请稍后重试', true],
  ['缺少店铺 ID', '加载失败，请稍后重试', true],
])('%s reads "%s"', (error, userMessage, canRetry) => {
  expect(toDecorationUserError(error)).toEqual({ userMessage, canRetry })
})

const home = 'pages/supplier/home'
const other = 'pages/supplier/products'
// The lowest fitting home wins: with four pages and homes at 0 and 2, 4 - 1 - 0 gives "back 3". A
// home without an id fits any wanted one.
test.each<[open: [route: string, id?: string][], url: string | undefined, moves: string]>([
  [[[home, '7'], [other], [home, '7'], [other]], '/pages/supplier/home?id=7', 'back 3'],
  [[[home, '8'], [other]], '/pages/supplier/home?id=7', 'replace /pages/supplier/home?id=7'],
  [[[home], [other]], '/pages/supplier/home?id=7', 'back 1'],
  [[[home, '8'], [other], [other]], undefined, 'back 2'],
  [[[other], [other]], undefined, 'back 1'],
])('from %j to the home %s: %s', async (open, url, moves) => {
  const moved: string[] = []
  undo = replaceHost({
    pages: {
      pages: () => open.map(([route, id]) => ({ route, fullPath: route, title: '', query: id ? { id } : {} }) as never),
      back: async ({ count = 1 } = {}) => void moved.push(`back ${count}`),
      replace: async (o) => {
        moved.push(`replace ${o.url}`)
        return { opened: true }
      },
    },
  })
  await returnToShopHome(url)
  expect(moved).toEqual([moves])
})

test('the search of a shop without an id opens nothing', () => {
  const opened: unknown[] = []
  const open = async (...to: unknown[]) => void opened.push(to)
  // The id is parsed before `open` is called, so the throw comes at once and not as a rejected
  // promise.
  expect(() => openShopSearch('0x1', open)).toThrow()
  void openShopSearch(' 7', open)
  expect(opened).toEqual([['/pages/supplier/search', { shopId: '7' }]])
})
