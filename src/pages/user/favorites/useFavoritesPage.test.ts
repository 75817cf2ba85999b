/*
 * Runs the favourites page against a stock of 23 products that the backend's answers read and
 * shrink. Tests go through open(), which waits until the first ten rows are in, and then remove,
 * search, pull or sort. The page answer slices whatever the stock holds at that moment, so a
 * removal moves later rows forward. The paging tests check that rows moved in this way are still
 * shown.
 */
import { beforeEach, expect, test } from 'vitest'
import { lost, useBackend } from '@/base/request/testing'
import type { HttpRequest } from '@/host/http'
import { inPage } from '@/host/testing'
import { useFavoritesPage } from './useFavoritesPage'

const { backend } = useBackend()
let favorites: { id: string; spuId: string; createdTime: string }[]

beforeEach(() => {
  // Row 0 is dated the 28th and row 22 the 6th, so the stock already stands newest first and the
  // default sort keeps its order. The expectations compare the page's ids with spuId ('0'), not
  // with the record's own id ('f0').
  favorites = Array.from({ length: 23 }, (_, i) => ({
    id: `f${i}`,
    spuId: String(i),
    createdTime: `2026-01-${String(28 - i).padStart(2, '0')} 10:00:00`,
  }))
  const ask = ({ data }: HttpRequest) => data as { pageNum: number; spuName?: string; spuId: string }
  backend.answers = {
    page(request) {
      const { pageNum, spuName } = ask(request)
      // Any search word finds nothing, so an answered search shows an empty list with no error.
      const found = spuName ? [] : favorites
      return { list: found.slice((pageNum - 1) * 10, pageNum * 10), total: found.length }
    },
    unfavoriteProduct(request) {
      favorites = favorites.filter(({ spuId }) => spuId !== ask(request).spuId)
    },
  }
})

const open = async () => {
  const { result } = inPage(useFavoritesPage)
  const ids = () => result.productList.value.map(({ id }) => id)
  const isIdle = () => expect.poll(() => result.active.value.loading.value).toBe(false)
  await isIdle()
  return { ...result, ids, isIdle }
}

test('after removals the next page leaves no favourite out', async () => {
  const { ids, productList, removeProduct, active } = await open()
  // With rows 2 to 4 gone, the second page of the stock starts at original row 13, while the
  // loaded rows end at 9. Asking for it by number alone would miss 10, 11 and 12.
  for (const product of productList.value.slice(2, 5)) await removeProduct(product)
  expect(ids().length).toBe(7)
  while (active.value.hasMore.value) await active.value.loadMore()
  expect(ids()).toEqual(favorites.map(({ spuId }) => spuId))
})

test('a favourite that is taken off while the next page is on its way leaves no gap', async () => {
  const { ids, productList, removeProduct, active, isIdle } = await open()
  const [first] = productList.value
  const { page = lost } = backend.answers
  let answer = () => {}
  backend.answers.page = async (request: HttpRequest) => {
    // Only the first request is held back. It slices the stock after the removal, so its second
    // page starts at original row 11 and row 10 would be missing.
    backend.answers.page = page
    await new Promise<void>((resolve) => (answer = resolve))
    return page(request)
  }
  void active.value.loadMore()
  if (first) await removeProduct(first)
  answer()
  await isIdle()
  while (active.value.hasMore.value) await active.value.loadMore()
  expect(ids()).toEqual(favorites.map(({ spuId }) => spuId))
})

test('an emptied list goes on with what lies behind it', async () => {
  const { ids, productList, removeProduct, isIdle } = await open()
  for (const product of productList.value) await removeProduct(product)
  await isIdle()
  expect(ids()).toEqual(favorites.slice(0, 10).map(({ spuId }) => spuId))
})

test('a failed search shows as one, without the rows of before, and can be tried again', async () => {
  const { ids, search, active, isIdle } = await open()
  const { page = lost } = backend.answers
  backend.answers.page = lost
  search(' 黄油 ')
  await isIdle()
  expect([ids(), active.value.error.value !== undefined, active.value.keyword.value]).toEqual([[], true, '黄油'])
  backend.answers.page = page
  await active.value.refresh()
  expect([ids(), active.value.error.value]).toEqual([[], undefined])
  // A blank keyword brings the unfiltered rows back without a call of search.
  active.value.keyword.value = ' '
  await expect.poll(() => ids().length).toBe(10)
})

test('a failed pull tells that the old rows are not new ones', async () => {
  const { ids, pullDown } = await open()
  backend.answers.page = lost
  await pullDown()
  expect([ids().length, backend.toasts]).toEqual([10, ['加载失败，请重试']])
})

test('the newest favourites come first, or last', async () => {
  const { ids, toggleTimeSort } = await open()
  expect(ids()[0]).toBe('0')
  // Only the ten loaded rows are turned round, so '9' comes first and not '22'.
  toggleTimeSort()
  expect(ids()[0]).toBe('9')
})
