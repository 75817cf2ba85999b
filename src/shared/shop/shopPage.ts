/*
 * Checks a page of shop products before anyone pages on from it. Counts that the server leaves out
 * are filled in from the request and the list, then compared with them, and the cursor must agree
 * with hasMore.
 */
import type { CursorPage } from '@/base/lists/paging'
import { toTrimmedId } from '@/base/values'

export function requireNonNegativeInt(value: unknown, name: string): number {
  // Number reads "12" as 12 but also "" and null as 0, which passes here and is refused by
  // requirePositiveInt.
  const number = Number(value)
  if (!Number.isInteger(number) || number < 0) throw new Error(`${name} 必须为非负整数`)
  return number
}

export function requirePositiveInt(value: unknown, name: string): number {
  const number = requireNonNegativeInt(value, name)
  if (number === 0) throw new Error(`${name} 必须为正整数`)
  return number
}

export const MALFORMED_PAGE = '店铺商品分页数据异常'

export interface CheckedShopPage<T> extends CursorPage<T> {
  pageSize: number
  /** of this page */
  size: number
}

/** As the server sends it: nothing of it is certain. */
type GivenShopPage<T> = { list?: T[] | null } & Partial<Record<'pageSize' | 'size' | 'nextCursor' | 'hasMore', unknown>>

/** A page that contradicts itself is refused whole: paging on from it would repeat or skip products. */
export function checkShopProductsPage<T>(
  answer: GivenShopPage<T> | null | undefined,
  request: { pageSize: number },
): CheckedShopPage<T> {
  const list = answer?.list
  if (!answer || !Array.isArray(list)) throw new Error(MALFORMED_PAGE)
  const pageSize = requirePositiveInt(answer.pageSize ?? request.pageSize, 'pageSize')
  const size = requireNonNegativeInt(answer.size ?? list.length, 'size')
  const { hasMore, nextCursor = null } = answer
  const cursor = nextCursor === 0 ? '' : toTrimmedId(nextCursor)
  // A page with more to come needs a cursor, and the last one must carry none: even "" beside
  // hasMore false is refused.
  const isWhole = hasMore === true ? cursor !== '' : hasMore === false && nextCursor === null
  if (pageSize !== request.pageSize || size !== list.length || !isWhole) throw new Error(MALFORMED_PAGE)
  return { pageSize, size, list, nextCursor: cursor || null, hasMore: hasMore === true }
}
