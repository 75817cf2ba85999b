import { LEDGER_PERMISSIONS } from './bookRules'
import { fetchLedgerCurrentPermissions, fetchLedgerMembers } from './ledgerApi'
import type { LedgerBill } from './ledgerRecords'
import { ownUserId } from './session'

const { BILL_VIEW_SELF, BILL_VIEW_SUMMARY, BILL_VIEW_ALL } = LEDGER_PERMISSIONS
const VIEWS: string[] = [BILL_VIEW_SELF, BILL_VIEW_SUMMARY, BILL_VIEW_ALL]

/**
 * Tells which bills of a team's book another member has written. It fails where the buyer may write and not read: there
 * a list without his bill says nothing.
 */
export async function readOthersBills(bookId: string): Promise<(bill: LedgerBill) => boolean> {
  const members = await fetchLedgerMembers(bookId)
  const own = members.find(({ userId }) => userId === ownUserId())
  if (!own?.isAdmin) {
    const granted = own?.permissions ?? (await fetchLedgerCurrentPermissions(bookId))
    if (!granted.some(({ permissionCode }) => VIEWS.includes(permissionCode))) throw new Error('账单不可见')
  }
  const others = members.filter((member) => member !== own).map(({ userName }) => userName)
  return ({ userName }) => userName !== '' && userName !== own?.userName && others.includes(userName)
}
