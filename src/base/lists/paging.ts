import { list as listReader, number, required, text, type Reader } from '@/base/records'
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
  leftOut?: number
}
/** A numbered page as the app's lists take it. */
export interface PageResult<T> {
  list: T[]
  total: number
  page: number
  size: number
  /** Empty rows that the server sent too. They are no records, but they count when pages are counted. */
  leftOut?: number
}
/** There is another page only when `hasMore` is true and a cursor is there. */
export interface CursorPage<T> {
  list: T[]
  nextCursor: string | null
  hasMore: boolean
}

export const listOf = <T>(value: T[] | null | undefined): T[] => (Array.isArray(value) ? value : [])

type PageNumbers = { total?: unknown; pageNum?: unknown; pageSize?: unknown; leftOut?: number } | null | undefined

/** Without a total the list counts as whole. */
export function toPageResult<T>(answer: PageNumbers, request: Partial<PageQuery>, list: T[]): PageResult<T> {
  return {
    list,
    total: toFiniteNumber(answer?.total, list.length),
    page: toFiniteNumber(answer?.pageNum, request.pageNum ?? 1),
    size: toFiniteNumber(answer?.pageSize, request.pageSize ?? 10),
    leftOut: answer?.leftOut,
  }
}

/** The same before its rows are read. Some endpoints call the page's length `size`. */
export type PageAnswer<T> = (Partial<ServerPage<T>> & { size?: number }) | null | undefined

/** A numbered page with its rows made sound. */
export const pageOf =
  <T>(read: Reader<T>): Reader<ServerPage<T>> =>
  (value) => {
    const answer = value as PageAnswer<unknown>
    const list = listReader(read)(answer?.list)
    return {
      list,
      total: number(answer?.total),
      pageNum: number(answer?.pageNum),
      pageSize: number(answer?.pageSize ?? answer?.size),
      pages: number(answer?.pages),
      leftOut: listOf(answer?.list).length - list.length || undefined,
    }
  }

/** For lists that always come with their total: without one nothing follows. */
export function readCountedPage<T, R>(
  answer: PageAnswer<T>,
  request: Partial<PageQuery>,
  read: (row: T) => R,
): PageResult<R> {
  const page = pageOf(read as Reader<R>)(answer)
  return { ...toPageResult(page, request, page.list), total: page.total ?? 0 }
}

/** A page by cursor with its rows made sound. No answer at all is a failure, and not an empty page. */
export const cursorPageOf = <T>(read: Reader<T>): Reader<CursorPage<T>> =>
  required((value) => {
    const { list, nextCursor, hasMore } = value as Partial<CursorPage<unknown>>
    const cursor = text(nextCursor) || null
    return { list: listReader(read)(list), nextCursor: cursor, hasMore: hasMore === true && cursor !== null }
  })
