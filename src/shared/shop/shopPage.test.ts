/*
 * Checks which answers pass as a page of shop products and which are refused, with a request for
 * 10 rows behind each case. Cursor and hasMore have to agree, and the counts have to fit.
 */
import { expect, test } from 'vitest'
import { checkShopProductsPage } from './shopPage'

const malformed = '店铺商品分页数据异常'
// A string as the result is the message of the expected error, an object what the checked page
// must contain.
test.each<[answer: object | null, result: string | object]>([
  [
    { list: [1, 2], hasMore: false },
    { size: 2, nextCursor: null, hasMore: false },
  ],
  [
    { list: [1], hasMore: true, nextCursor: ' b ' },
    { size: 1, nextCursor: 'b', hasMore: true },
  ],
  [{ list: [], hasMore: false, nextCursor: '' }, malformed],
  [{ list: [1], hasMore: true, nextCursor: 0 }, malformed],
  [{ list: [1], hasMore: 'true', nextCursor: 'b' }, malformed],
  [{ list: [1], size: 2, hasMore: false }, malformed],
  [{ list: {}, hasMore: false }, malformed],
  [null, malformed],
  [{ list: [1], pageSize: 0, hasMore: false }, 'pageSize 必须为正整数'],
])('the shop page %j', (answer, result) => {
  const check = () => checkShopProductsPage(answer, { pageSize: 10 })
  if (typeof result === 'string') expect(check).toThrow(result)
  else expect(check()).toMatchObject({ pageSize: 10, ...result })
})
