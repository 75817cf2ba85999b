/*
 * Turns ledger members into what a list of them shows: a name, a one-line summary of their rights,
 * and an order.
 */
import { permissionName } from '../ledger/bookRules'
import type { LedgerMember, LedgerPermission } from '../ledger/ledgerRecords'
import { ownUserId } from '../ledger/session'

export const isOwnRow = ({ userId }: LedgerMember): boolean => userId === ownUserId()
export const memberName = ({ userName, userId }: LedgerMember): string => userName || `成员 #${userId}`

const scopes: Record<number, string> = { 1: '仅自己可见', 2: '团队汇总', 3: '团队明细' }

/**
 * Joining no names gives an empty string, which is why the fallback also covers a list without
 * this type.
 */
const namesOf = (permissions: readonly LedgerPermission[], type: number) =>
  permissions
    .filter((one) => one.permissionType === type)
    .map(permissionName)
    .join('、') || '无权限'

/** What a member may see, in one line. */
export function describeMemberPermissions(member: LedgerMember): string {
  const { isAdmin, permissions, visibilityScope = 0 } = member
  if (isAdmin) return '管理员：团队全部数据'
  // Without a permission list the scope alone speaks; a missing scope becomes 0, which has no text
  // and so reads 按权限.
  if (!permissions) return `成员：账单${scopes[visibilityScope] ?? '按权限'}、月度预算按权限`
  return `成员：账单${namesOf(permissions, 1)}、月度预算${namesOf(permissions, 2)}`
}

/** Admins first, then the buyer, then the others, each as the server has them. */
export function inMemberOrder(members: readonly LedgerMember[]): LedgerMember[] {
  // The admin test comes first, so a buyer who is an admin stays among the admins.
  const rank = (member: LedgerMember) => (member.isAdmin ? 0 : isOwnRow(member) ? 1 : 2)
  return [0, 1, 2].flatMap((wanted) => members.filter((member) => rank(member) === wanted))
}
