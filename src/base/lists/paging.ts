import { toFiniteNumber } from '@/base/values'

export interface PageQuery {
  pageNum: number
  pageSize: number
  /** asks for `total` */
  count?: boolean
}
/** A numbered page as the server sends it. */
export interface ServerPage<T> {
  list: T[]
  total?: number
  pageNum?: number
  pageSize?: number
  pages?: number
}
/** A numbered page as the app's lists take it. */
export interface PageResult<T> {
  list: T[]
  total: number
  page: number
  size: number
}
/** There is another page only when `hasMore` is true and a cursor is there. */
export interface CursorPage<T> {
  list: T[]
  nextCursor: string | null
  hasMore: boolean
}

export const listOf = <T>(value: T[] | null | undefined): T[] => (Array.isArray(value) ? value : [])

type PageNumbers = { total?: unknown; pageNum?: unknown; pageSize?: unknown } | null | undefined

/** Without a total the list counts as whole. */
export function toPageResult<T>(answer: PageNumbers, request: Partial<PageQuery>, list: T[]): PageResult<T> {
  return {
    list,
    total: toFiniteNumber(answer?.total, list.length),
    page: toFiniteNumber(answer?.pageNum, request.pageNum ?? 1),
    size: toFiniteNumber(answer?.pageSize, request.pageSize ?? 10),
  }
}

/** The same before its rows are read. Some endpoints call the page's length `size`. */
export type PageAnswer<T> = (Partial<ServerPage<T>> & { size?: number }) | null | undefined

/** For lists that always come with their total: without one nothing follows. */
export function readCountedPage<T, R>(
  answer: PageAnswer<T>,
  request: Partial<PageQuery>,
  read: (row: T) => R,
): PageResult<R> {
  const page = toPageResult(answer, { pageSize: answer?.size, ...request }, listOf(answer?.list).map(read))
  return { ...page, total: toFiniteNumber(answer?.total) }
}
