/*
 * Settles who administers a book, words its tag, access and permissions, and works out how far a
 * budget is used. Only a book with bookType 1 has administrators and members; any other, an
 * undefined one included, is described as personal. The describing functions take isAdmin as
 * given, so the caller has to settle it first.
 */
import { resolveCatalogImageUrl } from '@/base/media/cdn'
import type { LedgerBook, LedgerBudget, LedgerMember, LedgerPermission } from './ledgerRecords'
import { toCents } from './money'
import { ownUserId } from './session'

// --- rights

export const LEDGER_PERMISSIONS = {
  BILL_VIEW_SELF: 'LEDGER_BILL_VIEW_SELF',
  BILL_VIEW_SUMMARY: 'LEDGER_BILL_VIEW_SUMMARY',
  BILL_VIEW_ALL: 'LEDGER_BILL_VIEW_ALL',
  BUDGET_VIEW: 'LEDGER_BUDGET_VIEW',
  BUDGET_EDIT: 'LEDGER_BUDGET_EDIT',
} as const
/**
 * Derived from the object above, so a code added there does not compile until permissionTexts has
 * its words.
 */
export type LedgerPermissionCode = (typeof LEDGER_PERMISSIONS)[keyof typeof LEDGER_PERMISSIONS]

export const allLedgerPermissionCodes: readonly LedgerPermissionCode[] = Object.values(LEDGER_PERMISSIONS)

/**
 * Narrows a plain string so that permissionTexts can be indexed with it; codes it does not know
 * fall back to the server's words.
 */
export function isLedgerPermissionCode(text: string): text is LedgerPermissionCode {
  return allLedgerPermissionCodes.some((code) => code === text)
}

const permissionTexts: Record<LedgerPermissionCode, [name: string, description: string]> = {
  LEDGER_BILL_VIEW_SELF: ['仅看自己', '仅查看自己录入的账目'],
  LEDGER_BILL_VIEW_SUMMARY: ['团队汇总', '可查看团队收支汇总，不显示成员明细'],
  LEDGER_BILL_VIEW_ALL: ['全部明细', '可查看团队全部账目明细'],
  LEDGER_BUDGET_VIEW: ['查看', '可查看月度预算使用情况'],
  LEDGER_BUDGET_EDIT: ['管理', '可查看并调整月度预算'],
}

type NamedPermission = Pick<LedgerPermission, 'permissionCode' | 'permissionName'>

/** In the app's own words where it knows the permission, else in the server's. */
export function permissionName({ permissionCode, permissionName: name }: NamedPermission): string {
  return isLedgerPermissionCode(permissionCode) ? permissionTexts[permissionCode][0] : name
}
export function permissionDescription({ permissionCode, description }: LedgerPermission): string {
  return isLedgerPermissionCode(permissionCode) ? permissionTexts[permissionCode][1] : description || permissionCode
}

// --- books

export const isTeamBook = (book: LedgerBook | undefined): boolean => book?.bookType === 1

/** Whether the buyer administers the book: his own row among its members knows best, then the book, then its owner. */
export function isBookAdmin(book: LedgerBook | undefined, ownRow?: LedgerMember): boolean {
  // Outside a team book nobody is an administrator, even where the book itself says isAdmin.
  if (!book || !isTeamBook(book)) return false
  // A row of another book is ignored. One of this book decides, even when it says false.
  if (ownRow?.bookId === book.id) return ownRow.isAdmin
  // The comparison binds tighter than ??, so the owner counts only where isAdmin is absent; an
  // explicit false stands even for the owner.
  return book.isAdmin ?? book.ownerUserId === ownUserId()
}

export function describeBookTag(book: LedgerBook | undefined, isAdmin: boolean): string {
  return isTeamBook(book) ? `团队 · ${isAdmin ? '管理员' : '成员'}` : '个人'
}

/** What the buyer may see in the book. */
export function describeBookAccess(book: LedgerBook | undefined, isAdmin: boolean): string {
  if (!book || !isTeamBook(book)) return '仅自己可查看和管理'
  if (isAdmin) return '团队全部数据'
  const named = new Map<string, string>()
  for (const { id, permissionCode, permissionName: name, status = 1 } of book.permissions) {
    // The first usable entry of a key wins, so a permission sent twice is named once. A missing
    // status counts as 1, and other values leave the entry out.
    const key = id || permissionCode || name
    if (status === 1 && !named.has(key)) named.set(key, name || permissionCode)
  }
  // Entries with neither name nor code are dropped; if nothing remains, the text says there is no
  // access.
  return [...named.values()].filter(Boolean).join('、') || '暂无权限'
}

/**
 * An empty result counts as no image, hence || and not ??.
 */
export const resolveLedgerImage = (image = '', fallback = ''): string => resolveCatalogImageUrl(image) || fallback

export const totalBudgetOf = (budgets: readonly LedgerBudget[]): LedgerBudget | undefined =>
  budgets.find(({ budgetType }) => budgetType === 1)

/** Percent used, and what is left or, below 0, overspent. The server may leave them out, and neither is 0 then. */
export function budgetUse({ usedPercent, usedAmount, amount, remainingAmount }: LedgerBudget) {
  // ?? keeps a 0 sent by the server. An amount of 0 gives 0 percent instead of a division by zero.
  const percent = usedPercent ?? (amount ? (usedAmount / amount) * 100 : 0)
  return {
    percent: Math.round(percent * 100) / 100,
    left: remainingAmount ?? (toCents(amount) - toCents(usedAmount)) / 100,
  }
}
