import type { PageQuery } from '@/base/lists/paging'
import { list, number, numberOr, oneOf, orNull, record, text, type Read, type Reader } from '@/base/records'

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

// --- how answers are read

/** Flags come as true, 1 or "1". They give rights, so nothing else counts. */
const isSet: Reader<boolean> = (value) => value === true || number(value) === 1

/** For fields that say something as soon as they are there, and be it null. */
const ifSent =
  <T>(read: Reader<T>): Reader<T | undefined> =>
  (value) =>
    value === undefined ? undefined : read(value)

/** The server answers some lists bare and some inside an object. */
function rowsIn(answer: unknown): unknown[] | undefined {
  if (Array.isArray(answer)) return answer
  if (typeof answer !== 'object' || answer === null) return undefined
  const { list: rows, records, data } = answer as Record<string, unknown>
  return [rows, records, data].find(Array.isArray)
}
export const rows =
  <T>(read: Reader<T>): Reader<T[]> =>
  (answer) =>
    list(read)(rowsIn(answer))

/** What has no id can't be opened, changed or told from another. */
const hasId = ({ id }: { id: string }): boolean => id !== ''
export const rowsWithId =
  <T extends { id: string }>(read: Reader<T>): Reader<T[]> =>
  (answer) =>
    rows(read)(answer).filter(hasId)
/** null when the answer holds no such record. `askedId`: what was asked for by its id need not repeat that. */
export const single =
  <T extends { id: string }>(read: Reader<T>, askedId = ''): Reader<T | null> =>
  (answer) => {
    const found = orNull(read)(answer)
    if (found) found.id ||= askedId
    return found && hasId(found) ? found : null
  }

// --- books

export const readPermission = record({
  id: text,
  /** in the list of what a member holds: the permission's id */
  permissionId: text,
  permissionCode: text,
  permissionName: text,
  /** 1 bills, 2 budget */
  permissionType: number,
  description: text,
  /** 1 active, as without one */
  status: ifSent(numberOr(0)),
})
export type LedgerPermission = Read<typeof readPermission>

export const readBook = record({
  id: text,
  bookType: oneOf(1, 2),
  bookName: text,
  /** object keys or addresses */
  bookIcon: text,
  storefrontPhoto: text,
  /** 1 active, as without one */
  status: ifSent(numberOr(0)),
  /** Without it the owner is the admin. */
  isAdmin: ifSent(isSet),
  ownerUserId: text,
  ownerUserName: text,
  memberCount: numberOr(0),
  inviteCode: text,
  permissions: list(readPermission),
})
export type LedgerBook = Read<typeof readBook>
export interface LedgerBookSaveRequest {
  bookType?: LedgerBookType
  bookName: string
  bookIcon?: string
  storefrontPhoto?: string
}
export const readActiveBooks = (answer: unknown): LedgerBook[] =>
  rowsWithId(readBook)(answer).filter(({ status }) => status === undefined || status === 1)

export const readMember = record({
  id: text,
  bookId: text,
  userId: text,
  userName: text,
  userAvatar: text,
  isAdmin: isSet,
  /** 1 active */
  memberStatus: numberOr(1),
  /** 1 own bills, 2 the team's sums, 3 the team's bills */
  visibilityScope: number,
  /** Absent when the server doesn't tell them here: that is not the same as none. */
  permissions: (value) => (Array.isArray(value) ? list(readPermission)(value) : undefined),
})
export type LedgerMember = Read<typeof readMember>

export interface LedgerBookSetting {
  bookId: string
  /** 1: orders become bills by themselves */
  autoOrderBill: 0 | 1
}
export const readBookSetting = record({ autoOrderBill: isSet })

// --- bills

export const readBill = record({
  id: text,
  bookId: text,
  type: oneOf(1, 2),
  /** always positive */
  amount: numberOr(0),
  /** YYYY-MM-DD */
  billDate: text,
  categoryId: text,
  categoryName: text,
  categoryIcon: text,
  remark: text,
  /** made from an order, and not to be changed by hand */
  isOrderBill: isSet,
  userName: text,
})
export type LedgerBill = Read<typeof readBill>
export interface LedgerBillSaveRequest {
  bookId: string
  type: LedgerBillType
  amount: number
  billDate: string
  categoryId: string
  categoryName?: string
  categoryIcon?: string
  remark?: string
  isOrderBill: 0
}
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
export interface LedgerPage<T> {
  list: T[]
  pageNum: number
  pages: number
  total: number
}
export type LedgerBillPage = LedgerPage<LedgerBill>
export const readPaging = record({ pageNum: number, pages: numberOr(0), total: numberOr(0) })

export const readDay = record({
  billDate: text,
  incomeAmount: numberOr(0),
  expenseAmount: numberOr(0),
  bills: rowsWithId(readBill),
})
export type LedgerBillDayGroup = Read<typeof readDay>

export const readSummary = record({
  incomeAmount: numberOr(0),
  expenseAmount: numberOr(0),
  profitAmount: numberOr(0),
  /** percent */
  profitRate: numberOr(0),
  billCount: number,
})
export type LedgerMonthlySummary = Read<typeof readSummary>

const readRankingEntry = record({
  categoryId: text,
  categoryName: text,
  amount: numberOr(0),
  percentage: numberOr(0),
})
export type LedgerRankingEntry = Read<typeof readRankingEntry>
export const readRanking = record({ income: list(readRankingEntry), expense: list(readRankingEntry) })
export type LedgerCategoryRanking = Read<typeof readRanking>

// --- categories

/** A list holds one type: who doesn't tell his own is of that. */
export const readCategory = (type: LedgerCategoryType) =>
  record({
    id: text,
    name: text,
    image: text,
    type: (value): LedgerCategoryType => oneOf(1, 2)(value) ?? type,
    /** the platform's own, can't be deleted */
    isPlatformType: isSet,
    /** 0 disabled */
    status: numberOr(1),
    /** from 1 */
    sortOrder: number,
  })
export type LedgerCategory = Read<ReturnType<typeof readCategory>>
export interface LedgerCategorySaveRequest {
  bookId: string
  name: string
  image: string
  type: LedgerCategoryType
  isPlatformType: 0
  status: 1
  sortOrder: number
}
export interface LedgerCategorySortRequest {
  bookId: string
  categoryId: string
  /** the neighbours after the move */
  previousCategoryId?: string
  nextCategoryId?: string
}
export const readIcon = record({ id: text, iconUrl: text })
export type LedgerIcon = Read<typeof readIcon>

// --- budgets

export const readBudget = record({
  id: text,
  /** 1 the month's total, 2 one category */
  budgetType: (value): 1 | 2 => (number(value) === 1 ? 1 : 2),
  categoryId: text,
  amount: number,
  usedAmount: numberOr(0),
  remainingAmount: number,
  usedPercent: number,
})
export type LedgerBudget = Read<typeof readBudget>
export interface LedgerBudgetSaveRequest {
  bookId: string
  budgetYear: number
  budgetMonth: number
  budgetType: 1 | 2
  categoryId?: string
  amount: number
}
/** A month's only budget may come alone. */
export const readBudgets = (answer: unknown): LedgerBudget[] => rowsWithId(readBudget)(rowsIn(answer) ?? [answer])

// --- what waits to be noted

export const readPendingGroup = record({ type: oneOf(1, 2), pendingCount: numberOr(0), totalAmount: numberOr(0) })
export type LedgerPendingGroup = Read<typeof readPendingGroup>
export const readPendingCount = record({ orderCount: numberOr(0), refundCount: numberOr(0) })
export type LedgerPendingCount = Read<typeof readPendingCount>

export const readMessage = (type: LedgerPendingType) =>
  record({
    id: text,
    type: (value): LedgerPendingType => oneOf(1, 2)(value) ?? type,
    itemTitle: text,
    itemCount: numberOr(1),
    subOrderNo: text,
    orderAmount: numberOr(0),
    orderTime: text,
  })
export type LedgerPendingMessage = Read<ReturnType<typeof readMessage>>
