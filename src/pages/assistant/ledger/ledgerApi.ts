/*
 * Sends the ledger's requests and turns the answers into the records that pages work with. Lookups
 * go through `get`, which passes the raw answer to a reader, so defaults and dropped rows are
 * settled before a page sees anything. Changes go through `post`, whose answer stays unread unless
 * the caller reads it. Paged bills take a third way, `getPage`, which reads rows and paging out of
 * one answer. Nothing is kept between calls, so after a change the lists must be fetched again.
 */
import type { PageQuery } from '@/base/lists/paging'
import type { Reader } from '@/base/records'
import { awaited, httpClient, quiet } from '@/base/request/request'
import { families } from '@/config/families'
import { now } from '@/host/clock'
import {
  readActiveBooks,
  readBill,
  readBook,
  readBookSetting,
  readBudgets,
  readCategory,
  readDay,
  readIcon,
  readMember,
  readMessage,
  readPaging,
  readPendingCount,
  readPendingGroup,
  readPermission,
  readRanking,
  readSummary,
  rows,
  rowsWithId,
  single,
  type LedgerBillPage,
  type LedgerBillQuery,
  type LedgerBillSaveRequest,
  type LedgerBookSaveRequest,
  type LedgerBookSetting,
  type LedgerBudgetSaveRequest,
  type LedgerCategorySaveRequest,
  type LedgerCategorySortRequest,
  type LedgerCategoryType,
  type LedgerGroupedBillQuery,
  type LedgerMonth,
  type LedgerPage,
  type LedgerPendingType,
} from './ledgerRecords'

/**
 * The month by the local time zone. getMonth counts from 0, so December is 11 and becomes 12, as
 * LedgerMonth wants it.
 */
export function currentLedgerMonth(): LedgerMonth {
  const today = new Date(now())
  return { year: today.getFullYear(), month: today.getMonth() + 1 }
}

/**
 * All of it is quiet: a list that doesn't come behind something just saved must not look as if that had failed, and what
 * was sent may be done although its answer is lost. Who asks tells the buyer in the end.
 */
const get = async <T>(read: Reader<T>, path: string, query?: object, options = quiet) =>
  read(await httpClient.get<unknown>(`${families.ledger}${path}`, query, options))
const post = (path: string, body?: object) => httpClient.post<unknown>(`${families.ledger}${path}`, body, quiet)
/**
 * Puts the ids into the address although the request is a POST, and escapes them:
 * '/category/delete' with id 4 and bookId 2 becomes '/category/delete?id=4&bookId=2'.
 */
const withIds = (path: string, ids: Record<string, string>) => `${path}?${new URLSearchParams(ids)}`

/**
 * The query travels as the body of a POST. Both readers get the same whole answer: one takes the
 * rows, the other the counters beside them.
 */
async function getPage<T>(readRows: Reader<T[]>, path: string, query: PageQuery): Promise<LedgerPage<T>> {
  const answer = await httpClient.post<unknown>(`${families.ledger}${path}`, query, quiet)
  const { pageNum, pages, total } = readPaging(answer)
  // `||` and not `??`: a pageNum of 0 is replaced as well as a missing one, so asking for page 2
  // and hearing 0 gives 2.
  return { list: readRows(answer), pageNum: pageNum || query.pageNum, pages, total }
}

export const fetchLedgerBooks = () => get(readActiveBooks, '/book/list')
/**
 * The id goes to the reader too: an answer that leaves it out gets the asked one instead of being
 * taken for no book.
 */
export const fetchLedgerBook = (id: string) => get(single(readBook, id), '/book/getById', { id })
/**
 * No id is known beforehand here, so an answer without one, such as {}, gives null.
 */
export const fetchLedgerBookByInviteCode = (inviteCode: string) =>
  get(single(readBook), '/book/getByInviteCode', { inviteCode })
/** Who creates a book administers it, whether or not the answer repeats that. */
export const createLedgerBook = async (body: LedgerBookSaveRequest) => {
  // May be null, which spreads to nothing below.
  const made = (await post('/book/add', body)) as object | null
  // Later spreads win: the answer may override `isAdmin`, and what was sent overrides the answer.
  // The id can only come from the answer; without it the result is null.
  return single(readBook)({ isAdmin: 1, ...made, ...body })
}
export const updateLedgerBook = (body: LedgerBookSaveRequest & { id: string }) => post('/book/update', body)
export const dissolveLedgerBook = (id: string) => post(withIds('/book/dissolve', { id }))
export const fetchLedgerBookSetting = async (bookId: string): Promise<LedgerBookSetting> => {
  const { autoOrderBill } = await get(readBookSetting, '/setting/get', { bookId })
  // The reader gives a boolean, turned back into the 0 or 1 that saving sends. No setting at all
  // reads as 0, and the book's id is the one asked for.
  return { bookId, autoOrderBill: autoOrderBill ? 1 : 0 }
}
export const saveLedgerBookSetting = (body: LedgerBookSetting) => post('/setting/save', body)

export const fetchLedgerMonthlyStatistics = (bookId: string, year: number, month: number) =>
  get(readSummary, '/book/monthlyStatistics', { bookId, year, month })
export const fetchLedgerCategoryRanking = (bookId: string, year: number, month: number) =>
  get(readRanking, '/statistics/categoryRanking', { bookId, year, month })

export const fetchLedgerBillPage = (query: LedgerBillQuery): Promise<LedgerBillPage> =>
  getPage(rowsWithId(readBill), '/bill/findByPage', query)
/**
 * Days have no id, so they are kept without one; the bills inside them still need theirs.
 */
export const fetchLedgerGroupedBillPage = (query: LedgerGroupedBillQuery) =>
  getPage(rows(readDay), '/bill/findGroupedByPage', query)
export const fetchLedgerBill = (id: string) => get(single(readBill, id), '/bill/getById', { id }, awaited)
export const createLedgerBill = (body: LedgerBillSaveRequest) => post('/bill/add', body)
export const updateLedgerBill = (body: LedgerBillSaveRequest & { id: string }) => post('/bill/update', body)
export const removeLedgerBill = (id: string) => post(withIds('/bill/delete', { id }))

/**
 * `type` is also what a category gets that doesn't tell its own. It counts the other way round
 * than a bill's type: 1 is expense here.
 */
export const fetchLedgerCategories = (bookId: string, type: LedgerCategoryType, queryType = 1) =>
  get(rowsWithId(readCategory(type)), '/category/list', { bookId, type, queryType })
export const createLedgerCategory = (body: LedgerCategorySaveRequest) => post('/category/add', body)
export const updateLedgerCategorySort = (body: LedgerCategorySortRequest) => post('/category/updateSort', body)
export const removeLedgerCategory = (id: string, bookId: string) => post(withIds('/category/delete', { id, bookId }))
/**
 * Without a type no query is sent at all.
 */
export const fetchLedgerIcons = (type?: LedgerCategoryType) =>
  get(rowsWithId(readIcon), '/icon/list', type === undefined ? undefined : { type })

/**
 * Gives a list even when the server answers with one bare budget.
 */
export const fetchLedgerBudgets = (bookId: string, year: number, month: number) =>
  get(readBudgets, '/budget/list', { bookId, year, month })
export const createLedgerBudget = (body: LedgerBudgetSaveRequest) => post('/budget/add', body)
export const updateLedgerBudget = (body: LedgerBudgetSaveRequest & { id: string }) => post('/budget/update', body)
export const removeLedgerBudget = (id: string) => post(withIds('/budget/delete', { id }))

export const joinLedgerBook = async (body: { inviteCode: string }) =>
  single(readBook)(await post('/book-member/join', body))
export const leaveLedgerBook = (bookId: string) => post(withIds('/book-member/leave', { bookId }))
export const refreshLedgerInviteCode = (bookId: string) => post(withIds('/book-member/refreshInviteCode', { bookId }))
/** A member is who he is by his user's id. */
export const fetchLedgerMembers = async (bookId: string) =>
  (await get(rows(readMember), '/book-member/members', { bookId })).filter(({ userId }) => userId !== '')
/**
 * Takes the member's `userId`, not the `id` of his record.
 */
export const removeLedgerMember = (bookId: string, userId: string) =>
  post(withIds('/book-member/member/remove', { bookId, userId }))

export const fetchLedgerPermissionOptions = (bookId: string) =>
  get(rowsWithId(readPermission), '/permission/options', { bookId })
/**
 * Unlike the options above, entries without an `id` are kept: what a member holds is named by
 * `permissionId`.
 */
export const fetchLedgerCurrentPermissions = (bookId: string) =>
  get(rows(readPermission), '/permission/current', { bookId })
export const fetchLedgerMemberPermissions = (bookId: string, userId: string) =>
  get(rows(readPermission), '/permission/list', { bookId, userId }, awaited)
export const saveLedgerPermissions = (body: { bookId: string; userId: string; permissionIds: string[] }) =>
  post('/permission/save', body)

/**
 * Groups carry no id and are told apart by their type.
 */
export const fetchLedgerPendingGroups = () => get(rows(readPendingGroup), '/book/groups')
export const fetchLedgerPendingCount = () => get(readPendingCount, '/message/pendingCount')
export const fetchLedgerMessages = (type: LedgerPendingType, bookId: string) =>
  get(rowsWithId(readMessage(type)), '/message/list', { type, bookId })
/**
 * One category and one book hold for all the messages of a request.
 */
export const importLedgerMessages = (body: { messageIds: string[]; categoryId: string; bookId: string }) =>
  post('/message/import', body)
