import type { PageQuery, ServerPage } from '@/base/lists/paging'
import { httpClient, quiet } from '@/base/request/request'
import { families } from '@/config/families'
import { now } from '@/host/clock'

/** 1 a team's, 2 a person's */
export type LedgerBookType = 1 | 2
/** 1 income, 2 expense */
export type LedgerBillType = 1 | 2
/** 1 expense, 2 income: the other way round than a bill's type */
export type LedgerCategoryType = 1 | 2
/** 1 a purchase to enter as an expense, 2 a refund to enter as income */
export type LedgerPendingType = 1 | 2

export interface LedgerMonth {
  year: number
  /** 1 to 12 */
  month: number
}
export interface LedgerPermission {
  id: string
  permissionCode: string
  permissionName?: string
  /** 1 bills, 2 budget */
  permissionType?: number
  description?: string
  status?: number
}
export interface LedgerBook {
  id: string
  bookType: LedgerBookType
  bookName: string
  /** object keys or addresses */
  bookIcon?: string
  storefrontPhoto?: string
  status?: number
  isAdmin?: boolean | number | string
  ownerUserId?: string
  ownerUserName?: string
  memberCount?: number
  inviteCode?: string
  permissions?: LedgerPermission[]
}
export type LedgerBookSaveRequest = Pick<LedgerBook, 'bookType' | 'bookName' | 'bookIcon' | 'storefrontPhoto'>
export interface LedgerBookSetting {
  bookId: string
  /** 1: orders become bills by themselves */
  autoOrderBill: number
}
export interface LedgerBill {
  id: string
  bookId: string
  type: LedgerBillType
  /** always positive */
  amount: number
  /** YYYY-MM-DD */
  billDate: string
  categoryId: string
  categoryName?: string
  categoryIcon?: string
  remark?: string
  /** 1: made from an order and never changed by hand */
  isOrderBill?: number
  userName?: string
}
export type LedgerBillSaveRequest = Omit<LedgerBill, 'id' | 'userName'>
export interface LedgerBillQuery extends PageQuery {
  bookId: string
  billYear: number
  billMonth: number
}
export interface LedgerGroupedBillQuery extends LedgerBillQuery {
  billDay?: number
  type?: LedgerBillType
  isOrderBill?: number
  categoryIds?: string[]
  keyword?: string
}
export type LedgerBillPage = ServerPage<LedgerBill>
export interface LedgerBillDayGroup {
  billDate: string
  incomeAmount?: number
  expenseAmount?: number
  bills: LedgerBill[]
}
export interface LedgerMonthlySummary {
  incomeAmount?: number
  expenseAmount?: number
  profitAmount?: number
  /** percent */
  profitRate?: number
  billCount?: number
}
export interface LedgerCategory {
  id: string
  name: string
  image?: string
  type: LedgerCategoryType
  /** 1: the platform's own, can't be deleted */
  isPlatformType?: number
  status?: number
  sortOrder?: number
}
export interface LedgerCategorySortRequest {
  bookId: string
  categoryId: string
  /** the neighbours after the move */
  previousCategoryId?: string
  nextCategoryId?: string
}
export interface LedgerIcon {
  id: string
  iconUrl: string
}
export interface LedgerBudget {
  id: string
  /** 1 the month's total, 2 one category */
  budgetType: 1 | 2
  categoryId?: string
  amount?: number
  usedAmount?: number
  remainingAmount?: number
  usedPercent?: number
}
export interface LedgerBudgetSaveRequest {
  bookId: string
  budgetYear: number
  budgetMonth: number
  budgetType: 1 | 2
  categoryId?: string
  amount: number
}
export interface LedgerRankingEntry {
  categoryId: string
  categoryName?: string
  amount?: number
  percentage?: number
}
export interface LedgerCategoryRanking {
  income?: LedgerRankingEntry[]
  expense?: LedgerRankingEntry[]
}
export interface LedgerMember {
  id: string
  bookId: string
  userId: string
  userName?: string
  userAvatar?: string
  isAdmin?: boolean | number | string
  memberStatus?: number | null
  /** 1 own bills, 2 the team's sums, 3 the team's bills */
  visibilityScope?: number
  permissions?: LedgerPermission[]
}
/** Names the permission by `permissionId`, else by `id`. */
export interface LedgerMemberPermission {
  permissionId?: string
  id?: string
}
export interface LedgerPendingGroup {
  type: LedgerPendingType
  pendingCount?: number
  totalAmount?: number
}
export interface LedgerPendingCount {
  orderCount?: number
  refundCount?: number
}
export interface LedgerPendingMessage {
  id: string
  type: LedgerPendingType
  itemTitle?: string
  itemCount?: number
  subOrderNo?: string
  orderAmount?: number
  orderTime?: string
}
/** The server answers some lists bare and some inside an object. */
export type LedgerList<T> = T[] | { list?: T[]; records?: T[]; data?: T[] } | null

export function currentLedgerMonth(): LedgerMonth {
  const today = new Date(now())
  return { year: today.getFullYear(), month: today.getMonth() + 1 }
}

/** Reading is quiet: a list that doesn't come behind something just saved must not look as if that had failed. */
const get = <T>(path: string, query?: object) => httpClient.get<T>(`${families.ledger}${path}`, query, quiet)
const search = <T>(path: string, query: object) => httpClient.post<T>(`${families.ledger}${path}`, query, quiet)
const post = <T = unknown>(path: string, body?: object) => httpClient.post<T>(`${families.ledger}${path}`, body)
const withIds = (path: string, ids: Record<string, string>) => `${path}?${new URLSearchParams(ids)}`

export const fetchLedgerBooks = () => get<LedgerList<LedgerBook>>('/book/list')
export const fetchLedgerBook = (id: string) => get<LedgerBook>('/book/getById', { id })
export const fetchLedgerBookByInviteCode = (inviteCode: string) =>
  get<LedgerBook | null>('/book/getByInviteCode', { inviteCode })
export const createLedgerBook = (body: LedgerBookSaveRequest) => post<LedgerBook>('/book/add', body)
export const updateLedgerBook = (body: LedgerBookSaveRequest & { id: string }) => post('/book/update', body)
export const dissolveLedgerBook = (id: string) => post(withIds('/book/dissolve', { id }))
export const fetchLedgerBookSetting = (bookId: string) => get<LedgerBookSetting | null>('/setting/get', { bookId })
export const saveLedgerBookSetting = (body: LedgerBookSetting) => post('/setting/save', body)

export const fetchLedgerMonthlyStatistics = (bookId: string, year: number, month: number) =>
  get<LedgerMonthlySummary>('/book/monthlyStatistics', { bookId, year, month })
export const fetchLedgerCategoryRanking = (bookId: string, year: number, month: number) =>
  get<LedgerCategoryRanking>('/statistics/categoryRanking', { bookId, year, month })

export const fetchLedgerBillPage = (query: LedgerBillQuery) => search<LedgerBillPage>('/bill/findByPage', query)
export const fetchLedgerGroupedBillPage = (query: LedgerGroupedBillQuery) =>
  search<ServerPage<LedgerBillDayGroup>>('/bill/findGroupedByPage', query)
export const fetchLedgerBill = (id: string) => get<LedgerBill>('/bill/getById', { id })
export const createLedgerBill = (body: LedgerBillSaveRequest) => post('/bill/add', body)
export const updateLedgerBill = (body: LedgerBillSaveRequest & { id: string }) => post('/bill/update', body)
export const removeLedgerBill = (id: string) => post(withIds('/bill/delete', { id }))

export const fetchLedgerCategories = (bookId: string, type: LedgerCategoryType, queryType = 1) =>
  get<LedgerCategory[] | null>('/category/list', { bookId, type, queryType })
export const createLedgerCategory = (body: Omit<LedgerCategory, 'id'> & { bookId: string }) =>
  post('/category/add', body)
export const updateLedgerCategorySort = (body: LedgerCategorySortRequest) => post('/category/updateSort', body)
export const removeLedgerCategory = (id: string, bookId: string) => post(withIds('/category/delete', { id, bookId }))
export const fetchLedgerIcons = (type?: LedgerCategoryType) =>
  get<LedgerIcon[] | null>('/icon/list', type === undefined ? undefined : { type })

export const fetchLedgerBudgets = (bookId: string, year: number, month: number) =>
  get<LedgerList<LedgerBudget> | LedgerBudget>('/budget/list', { bookId, year, month })
export const createLedgerBudget = (body: LedgerBudgetSaveRequest) => post('/budget/add', body)
export const updateLedgerBudget = (body: LedgerBudgetSaveRequest & { id: string }) => post('/budget/update', body)
export const removeLedgerBudget = (id: string) => post(withIds('/budget/delete', { id }))

export const joinLedgerBook = (body: { inviteCode: string }) => post<LedgerBook>('/book-member/join', body)
export const leaveLedgerBook = (bookId: string) => post(withIds('/book-member/leave', { bookId }))
export const refreshLedgerInviteCode = (bookId: string) => post(withIds('/book-member/refreshInviteCode', { bookId }))
export const fetchLedgerMembers = (bookId: string) => get<LedgerMember[]>('/book-member/members', { bookId })
export const removeLedgerMember = (bookId: string, userId: string) =>
  post(withIds('/book-member/member/remove', { bookId, userId }))

export const fetchLedgerPermissionOptions = (bookId: string) =>
  get<LedgerPermission[]>('/permission/options', { bookId })
export const fetchLedgerCurrentPermissions = (bookId: string) =>
  get<LedgerPermission[]>('/permission/current', { bookId })
export const fetchLedgerMemberPermissions = (bookId: string, userId: string) =>
  get<LedgerMemberPermission[]>('/permission/list', { bookId, userId })
export const saveLedgerPermissions = (body: { bookId: string; userId: string; permissionIds: string[] }) =>
  post('/permission/save', body)

export const fetchLedgerPendingGroups = () => get<LedgerPendingGroup[]>('/book/groups')
export const fetchLedgerPendingCount = () => get<LedgerPendingCount>('/message/pendingCount')
export const fetchLedgerMessages = (type: LedgerPendingType, bookId: string) =>
  get<LedgerPendingMessage[] | null>('/message/list', { type, bookId })
export const importLedgerMessages = (body: { messageIds: string[]; categoryId: string; bookId: string }) =>
  post('/message/import', body)
