import { listOf } from '@/base/lists/paging'
import { readSession } from '@/base/login/session'
import { resolveCatalogImageUrl } from '@/base/media/cdn'
import { isSameId, toText } from '@/base/values'
import type { LedgerBook, LedgerBudget, LedgerCategory, LedgerList, LedgerMember, LedgerPermission } from './ledgerApi'

// --- rights

export const LEDGER_PERMISSIONS = {
  BILL_VIEW_SELF: 'LEDGER_BILL_VIEW_SELF',
  BILL_VIEW_SUMMARY: 'LEDGER_BILL_VIEW_SUMMARY',
  BILL_VIEW_ALL: 'LEDGER_BILL_VIEW_ALL',
  BUDGET_VIEW: 'LEDGER_BUDGET_VIEW',
  BUDGET_EDIT: 'LEDGER_BUDGET_EDIT',
} as const
export type LedgerPermissionCode = (typeof LEDGER_PERMISSIONS)[keyof typeof LEDGER_PERMISSIONS]

export const allLedgerPermissionCodes: readonly LedgerPermissionCode[] = Object.values(LEDGER_PERMISSIONS)

export function isLedgerPermissionCode(text: string | null | undefined): text is LedgerPermissionCode {
  return allLedgerPermissionCodes.some((code) => code === text)
}

const permissionTexts: Record<LedgerPermissionCode, [name: string, description: string]> = {
  LEDGER_BILL_VIEW_SELF: ['仅看自己', '仅查看自己录入的账目'],
  LEDGER_BILL_VIEW_SUMMARY: ['团队汇总', '可查看团队收支汇总，不显示成员明细'],
  LEDGER_BILL_VIEW_ALL: ['全部明细', '可查看团队全部账目明细'],
  LEDGER_BUDGET_VIEW: ['查看', '可查看月度预算使用情况'],
  LEDGER_BUDGET_EDIT: ['管理', '可查看并调整月度预算'],
}

/** In the app's own words where it knows the permission, else in the server's. */
export function permissionName({ permissionCode, permissionName: name }: LedgerPermission): string {
  return isLedgerPermissionCode(permissionCode) ? permissionTexts[permissionCode][0] : toText(name)
}
export function permissionDescription({ permissionCode, description }: LedgerPermission): string {
  return isLedgerPermissionCode(permissionCode)
    ? permissionTexts[permissionCode][1]
    : toText(description, toText(permissionCode))
}

// --- books

/** Flags come as true, 1 or "1". */
const isSet = (flag: unknown): boolean => flag === true || Number(flag) === 1

export const isTeamBook = (book: Pick<LedgerBook, 'bookType'> | undefined): boolean => Number(book?.bookType) === 1

/** Whether the buyer administers the book: his own row among its members knows best, then the book, then its owner. */
export function isBookAdmin(book: LedgerBook | undefined, ownRow?: LedgerMember): boolean {
  if (!book || !isTeamBook(book)) return false
  if (ownRow && isSameId(ownRow.bookId, book.id)) return isSet(ownRow.isAdmin)
  if (book.isAdmin !== undefined) return isSet(book.isAdmin)
  return toText(book.ownerUserId) === toText(readSession().userInfo?.userId)
}

export function describeBookTag(book: LedgerBook | undefined, isAdmin: boolean): string {
  return isTeamBook(book) ? `团队 · ${isAdmin ? '管理员' : '成员'}` : '个人'
}

/** What the buyer may see in the book. */
export function describeBookAccess(book: LedgerBook | undefined, isAdmin: boolean): string {
  if (!isTeamBook(book)) return '仅自己可查看和管理'
  if (isAdmin) return '团队全部数据'
  const named = new Map<string, string>()
  for (const { id, permissionCode, permissionName: name, status } of listOf(book?.permissions)) {
    const key = toText(id) || toText(permissionCode) || toText(name)
    const text = toText(name) || toText(permissionCode)
    if ((status === undefined || Number(status) === 1) && !named.has(key)) named.set(key, text)
  }
  return [...named.values()].filter(Boolean).join('、') || '暂无权限'
}

export const resolveLedgerImage = (image: string | null | undefined, fallback = ''): string =>
  resolveCatalogImageUrl(image) || fallback

/** The platform's own categories can't be deleted. */
export const isPlatformCategory = ({ isPlatformType }: LedgerCategory): boolean => Number(isPlatformType) === 1

// --- answers that come in several forms

function listWithin<T>(answer: unknown): T[] | undefined {
  if (Array.isArray(answer)) return answer
  if (typeof answer !== 'object' || answer === null) return undefined
  const { list, records, data } = answer as Record<string, unknown>
  return [list, records, data].find(Array.isArray)
}

/** A book is dropped when it says that it isn't active. */
export const readBooks = (answer: LedgerList<LedgerBook>): LedgerBook[] =>
  (listWithin<LedgerBook>(answer) ?? []).filter(({ status }) => status === undefined || Number(status) === 1)

/** A list, an object that carries one, or a single budget. */
export function readBudgets(answer: LedgerList<LedgerBudget> | LedgerBudget | null): LedgerBudget[] {
  const list = listWithin<LedgerBudget>(answer)
  if (list) return list
  return answer && 'budgetType' in answer ? [answer] : []
}
export const isTotalBudget = ({ budgetType }: LedgerBudget): boolean => Number(budgetType) === 1
