/*
 * Runs the product shelf, the page loader and the waterfall against adapters that answer from
 * memory. `shelf` and `waterfall` each build a real controller around such an adapter and note in
 * `asked` what it was asked for. A waterfall's answers are a queue that is used up front to back,
 * so the calls in a test must come in the order of its `pages`. Shelf tests wait with `settled`,
 * because `want` and `replaceContext` hand back no promise.
 */
import { expect, test } from 'vitest'
import type { DecorationRuntimeAdapters, ProductRow, ShopProductsPageRequest } from '../adapters'
import type { RuntimeContext } from '../format/runtimeContext'
import { createProductShelf } from './productShelf'
import { loadDecorationViewModel } from './viewModel'
import { createWaterfallController } from './waterfall'

const context: RuntimeContext = {
  shop: { shopId: '7', name: '麦田', logoUrl: '' },
  viewer: { mode: 'buyer-anonymous' },
}
/**
 * The key equals the product id unless a test says otherwise, because the shelf rejects a valid
 * row where they differ. Shop 7 is the one in `context`.
 */
const row = (spuId: string, key = spuId, shopId = '7'): ProductRow => ({
  kind: 'valid',
  key,
  spuId,
  shopId,
  name: '面粉',
  coverImage: 'https://cdn.test/a.png',
  price: 1,
  skuCount: 1,
})
/**
 * A timer fires only after all pending promise steps have run, so even two requests in a row are
 * through by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))

// --- the products of the lists

function shelf(answer: (ids: string[]) => ProductRow[]) {
  // Filled before `answer` runs, so within an answer `asked.length` already counts the current
  // request.
  const asked: string[][] = []
  const products = createProductShelf(context, {
    async resolveProductDetails({ spuIds }) {
      asked.push(spuIds)
      return { products: answer(spuIds) }
    },
  })
  return { products, asked }
}

test('lists that are drawn together ask once, for each product once and for a hundred at most', async () => {
  const { products, asked } = shelf((ids) => ids.map((id) => row(id)))
  // The first call starts the request, which waits one promise step before it reads what is
  // wanted. So the second call still gets in, adding only "c".
  products.want(['a', 'b'])
  products.want(['b', 'c'])
  products.want([])
  await settled()
  expect(asked).toEqual([['a', 'b', 'c']])
  expect(products.rowOf('c')).toMatchObject({ spuId: 'c' })

  // None of the ids "0" to "149" is known yet. One run sends the first 100 and then the 50 that
  // are left; `slice(1)` below skips the request from above.
  products.want(Array.from({ length: 150 }, (_, i) => `${i}`))
  await settled()
  expect(asked.slice(1).map(({ length }) => length)).toEqual([100, 50])
})

test.each<[fault: string, answer: ProductRow[]]>([
  ['missing', [row('a')]],
  ['unknown', [row('a'), row('b'), row('c')]],
  ['doubled', [row('a'), row('a')]],
  ['mixed up', [row('a'), row('a', 'b')]],
  ["another shop's", [row('a'), row('b', 'b', '8')]],
])('an answer with a product that is %s shows none of it and can be asked for again', async (_fault, wrong) => {
  let answer = wrong
  const { products } = shelf(() => answer)
  products.want(['a', 'b'])
  await settled()
  // The row of "a" is missing too, even where it was right itself: the whole answer is checked
  // before the first row is stored.
  expect([products.hasFailed.value, products.rowOf('a')]).toEqual([true, undefined])
  // An invalid row needs no more than its key, since product id and shop are compared on valid
  // rows only.
  answer = [row('a'), { kind: 'invalid', key: 'b' }]
  // No ids are passed: those of a failed request stay wanted until an answer with them is
  // accepted.
  await products.retry()
  expect([products.hasFailed.value, products.rowOf('b')]).toEqual([false, { kind: 'invalid', key: 'b' }])
})

test('earlier products stand in until they have been asked for anew', async () => {
  const before = shelf((ids) => ids.map((id) => row(id)))
  before.products.want(['a'])
  await settled()
  const { products, asked } = shelf((ids) => ids.map((id) => ({ ...row(id), price: 2 }) as ProductRow))
  // The old row only stands in and does not count as loaded, which is why `want` below still sends
  // a request for "a".
  products.standInWith(before.products)
  expect(products.rowOf('a')).toMatchObject({ price: 1 })
  products.want(['a'])
  await settled()
  expect([products.rowOf('a'), asked]).toEqual([expect.objectContaining({ price: 2 }), [['a']]])
})

// --- the page

const header = {
  instanceId: 'store-header',
  type: 'StoreHeader',
  componentVersion: 1,
  property: { backgroundImage: '' },
}
const poster = (type: string) => ({
  instanceId: 'a',
  type,
  componentVersion: 1,
  property: { image: '', link: { type: 'none' }, displayMode: 'natural' },
})
const page = (schemaVersion: number, ...components: object[]) =>
  JSON.stringify({ schemaVersion, storeHeader: header, components })

// A string is part of the message of an expected error, an object is part of the view model. Only
// the empty text means unpublished; blanks alone go on to the parser and are rejected there.
test.each<[content: string, result: object | string]>([
  ['', { status: 'UNPUBLISHED' }],
  [page(2), { status: 'UNSUPPORTED', actual: 2, supported: 3 }],
  [page(3, poster('SinglePoster')), { status: 'PUBLISHED' }], // a draft, with its picture still missing
  [page(3, poster('Html')), 'config.components[0].type must be one of'],
  ['   ', 'contentText must be a non-empty JSON string'],
  ['{', 'contentText is not valid JSON'],
])('content %s', async (text, result) => {
  // One adapter is enough: the context is given, and pages without a product list ask for no
  // products.
  const adapters = { fetchDecorationContent: async () => text } as unknown as DecorationRuntimeAdapters
  const load = loadDecorationViewModel({ runtimeContext: context }, adapters)
  if (typeof result === 'string') await expect(load).rejects.toThrow(result)
  else expect(await load).toMatchObject({ ...result, runtimeContext: context })
})

test('from a bare id the shop must be the one asked for', async () => {
  const adapters = {
    fetchDecorationContent: async () => '',
    fetchShopContext: async () => context.shop,
  } as unknown as DecorationRuntimeAdapters
  // The adapter answers with shop 7 whatever id it gets, so asking for "8" brings the mismatch
  // about.
  const load = (shopId: string) => loadDecorationViewModel({ shopId, viewer: context.viewer }, adapters)
  expect(await load('7')).toMatchObject({ status: 'UNPUBLISHED', runtimeContext: context })
  await expect(load('8')).rejects.toThrow('shop.shopId 7 does not match requested 8')
})

// --- the waterfall

function waterfall(pages: (string[] | 'fails')[]) {
  const asked: ShopProductsPageRequest[] = []
  const controller = createWaterfallController(context, {
    async fetchShopProductsPage(request) {
      asked.push(request)
      const ids = pages.shift()
      // A queue that has run out fails just like a planned failure.
      if (!ids || ids === 'fails') throw new Error('店铺商品分页数据异常')
      // An empty id makes an invalid row, keyed by its position only.
      const list = ids.map((id, i) =>
        id ? row(id, `${request.pageNum}:${i}`) : { kind: 'invalid' as const, key: `x${i}` },
      )
      // Counted after the current page was taken, so the last entry of the queue ends the list.
      // The cursor is the number of requests so far: "1" after the first.
      const hasMore = pages.length > 0
      return {
        pageSize: request.pageSize,
        size: list.length,
        list,
        hasMore,
        nextCursor: hasMore ? `${asked.length}` : null,
      }
    },
  })
  const shown = () => controller.state.value.items.map(({ key }) => key)
  return { ...controller, asked, shown }
}

test('pages follow the cursor, a product shows once, and a failed page is asked for again', async () => {
  const { state, asked, shown, refresh, loadMore, retry } = waterfall([['a', 'b'], 'fails', ['b', '', 'c']])
  await refresh()
  expect([state.value.status, shown()]).toEqual(['ready', ['1:0', '1:1']])
  await loadMore()
  await loadMore() // not from a failure
  expect([state.value.status, shown()]).toEqual(['error', ['1:0', '1:1']])
  await retry()
  // From the third answer "b" is dropped, as page one has it. The invalid row stays, and "c" keeps
  // the key of its position, "2:2".
  expect([state.value.status, shown()]).toEqual(['end', ['1:0', '1:1', 'x1', '2:2']])
  expect(asked.map(({ pageNum, cursor }) => [pageNum, cursor])).toEqual([
    [1, undefined],
    [2, '1'],
    [2, '1'],
  ])
  await loadMore()
  expect(asked).toHaveLength(3)
})

const region = { province: '浙江省', city: '杭州市', district: '西湖区', lng: 120, lat: 30 }
/**
 * Two places made here differ in their district alone, which is enough to count as another
 * address.
 */
const at = (district?: string): RuntimeContext => ({
  ...context,
  viewer: { mode: 'buyer-anonymous', ...(district && { region: { ...region, district } }) },
})

test('a place found late renews the rows where they stand, an address that is picked empties the list', async () => {
  // The first two pages are loaded one by one, "c" and "a" together replace them, "b2" belongs to
  // the picked address, and "d" answers the retry after the failure. "e" is never fetched.
  const pages = [['a'], ['b'], ['c'], ['a'], ['b2'], 'fails', ['d'], ['e']] satisfies (string[] | 'fails')[]
  const { state, asked, refresh, loadMore, retry, replaceContext } = waterfall(pages)
  const ids = () => state.value.items.map((item) => item.kind === 'valid' && item.spuId)
  await refresh()
  await loadMore()
  await replaceContext({ ...context, shop: { ...context.shop, name: '新名' } })
  // The shop's name is not part of the context key, so a new name loads nothing.
  expect(asked).toHaveLength(2)
  const late = replaceContext(at('西湖区'))
  expect(ids()).toEqual(['a', 'b'])
  await late
  // Two rows were shown, so the reload goes on to a second page until it has two again. `asked[3]`
  // is that second page, and it carries the place as well.
  expect([ids(), asked[3]]).toEqual([['c', 'a'], expect.objectContaining(region)])
  const picked = replaceContext(at('滨江区'))
  // Checked before the answer is awaited: the list is emptied at once. With no rows left to match,
  // a single page then suffices.
  expect(ids()).toEqual([])
  await picked
  expect(ids()).toEqual(['b2'])
  await replaceContext(context) // fails, and leaves what is there
  await retry()
  expect(ids()).toEqual(['d'])
})

test("another viewer's products are asked for anew, and the former ones stand in, but for another address", async () => {
  // The price tells which request a row came from: 1 for the first, 2 for the second.
  const { products, asked } = shelf((ids) => ids.map((id) => ({ ...row(id), price: asked.length }) as ProductRow))
  products.want(['a'])
  await settled()
  products.replaceContext(at('西湖区'))
  expect(products.rowOf('a')).toMatchObject({ price: 1 })
  await settled()
  expect(products.rowOf('a')).toMatchObject({ price: 2 })
  products.replaceContext(at('滨江区'))
  // Looked up without waiting, so neither a former row nor a new one can be there.
  expect(products.rowOf('a')).toBeUndefined()
})
