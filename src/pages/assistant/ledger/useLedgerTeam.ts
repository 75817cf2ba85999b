/*
 * Loads the members of the current team book and the buyer's grants, and derives from them what he
 * may do there. Members are asked for first, since they tell whether he is an admin; a second
 * request goes out only for a non-admin whose own row brings no permissions. What is held is keyed
 * by book id, and each load checks after waiting that it still counts, so an answer for a book he
 * has left is dropped. The permission checks are computed, so they follow later changes to members
 * and grants.
 */
import { computed, ref } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { readSession } from '@/base/login/session'
import { toTrimmedText } from '@/base/values'
import { log } from '@/host/log'
import { allLedgerPermissionCodes, isBookAdmin, isLedgerPermissionCode, isTeamBook } from './bookRules'
import { heldFor } from './heldFor'
import { fetchLedgerCurrentPermissions, fetchLedgerMembers, fetchLedgerPermissionOptions } from './ledgerApi'
import type { LedgerMember, LedgerPermission } from './ledgerRecords'
import { ownUserId, type LedgerSession } from './session'
import type { LedgerBooks } from './useLedgerBooks'

/** Who shares the current book, and what the buyer may do there. */
export function useLedgerTeam(
  { takeGuard }: LedgerSession,
  { currentBook, bookId }: LedgerBooks,
  { judge }: { judge: (failure: unknown) => void },
) {
  const members = heldFor<LedgerMember[]>(() => bookId.value, [])
  const grants = heldFor<LedgerPermission[]>(() => bookId.value, [])
  const options = heldFor<LedgerPermission[]>(() => bookId.value, [])

  const isTeam = computed(() => isTeamBook(currentBook.value))
  const isOwnRow = ({ userId }: LedgerMember) => userId === ownUserId()
  // Book id and status 1 must both match. Otherwise there is no current member, and isTeamAdmin is
  // judged without one.
  const currentMember = computed(() =>
    members.value.find((row) => isOwnRow(row) && row.bookId === bookId.value && row.memberStatus === 1),
  )
  const isTeamAdmin = computed(() => isBookAdmin(currentBook.value, currentMember.value))

  const memberPermissions = computed(() =>
    grants.value.map(({ id, permissionCode }) => ({ id, bookId: bookId.value, userId: ownUserId(), permissionCode })),
  )
  // An admin gets the full set without any grants held. For others, duplicates and codes that
  // isLedgerPermissionCode rejects fall out: two grants of one known code and one of an unknown
  // code leave a single entry.
  const currentPermissionCodes = computed(() =>
    isTeamAdmin.value
      ? allLedgerPermissionCodes
      : [...new Set(grants.value.map((grant) => grant.permissionCode).filter(isLedgerPermissionCode))],
  )
  // Outside a team's book every code passes, whatever the grants hold.
  const hasPermission = (code: string): boolean =>
    !isTeam.value || currentPermissionCodes.value.some((one) => one === code)
  const canEditMonthlyBudget = computed(() => hasPermission('LEDGER_BUDGET_EDIT'))
  // The right to edit brings the right to view, so a member with LEDGER_BUDGET_EDIT alone sees the
  // budget too.
  const canViewMonthlyBudget = computed(
    () => !!currentBook.value && (hasPermission('LEDGER_BUDGET_VIEW') || canEditMonthlyBudget.value),
  )

  /** The buyer knows himself by the name and face of his profile. */
  function withOwnProfile(row: LedgerMember): LedgerMember {
    if (!isOwnRow(row)) return row
    const { nickname, displayName, avatar } = readSession().userInfo ?? {}
    const userName = toTrimmedText(nickname) || toTrimmedText(displayName) || row.userName
    return { ...row, userName, userAvatar: avatar || row.userAvatar }
  }

  /** The rights are unknown, not refused. */
  const hasTeamContextFailed = ref(false)

  const contextLoads = newestWins()
  const optionLoads = newestWins()

  /** Never fails: without an answer the buyer counts as a member, and without grants he may do nothing. */
  async function loadTeamContext(): Promise<void> {
    const holds = takeGuard()
    const isNewest = contextLoads.start()
    optionLoads.cancel()
    const id = bookId.value
    // Asked again after each wait. In a book that is no team's it is false from the start, so the
    // load ends before a request goes out.
    const isCurrent = () => holds() && isNewest() && id === bookId.value && isTeam.value
    hasTeamContextFailed.value = false
    grants.begin()
    if (!isCurrent()) return

    // Undefined means no usable answer, which keeps a failure apart from an empty list. A failure
    // that comes after the load stopped counting is neither judged nor logged.
    async function ask<T>(answer: Promise<T[]>, warning: string): Promise<T[] | undefined> {
      try {
        return await answer
      } catch (failure) {
        if (!isCurrent()) return undefined
        hasTeamContextFailed.value = true
        judge(failure)
        log('warn', `[assistant] ${warning}:`, failure)
        return undefined
      }
    }

    const rows = (await ask(fetchLedgerMembers(id), '团队账本成员加载失败，按普通成员权限处理')) ?? []
    if (!isCurrent()) return
    members.take(id, rows.map(withOwnProfile))
    // isTeamAdmin reads the members, so this test has to come after they were taken.
    if (isTeamAdmin.value) return grants.take(id, []) // an admin needs no list
    const own = rows.find(isOwnRow)?.permissions
    // An empty list in the own row is an answer and means no rights; only a missing one leads to
    // the second request.
    const granted = own ?? (await ask(fetchLedgerCurrentPermissions(id), '当前用户团队账本权限加载失败，按无权限处理'))
    if (!isCurrent()) return
    if (granted) return grants.take(id, granted)
    // Forgotten before the failure is noted, so that rights from an earlier load do not outlast
    // it.
    grants.forget()
    grants.fail(id, undefined)
  }

  /** What an admin can grant. */
  async function loadPermissionOptions(): Promise<LedgerPermission[]> {
    const holds = takeGuard()
    const isNewest = optionLoads.start()
    const id = bookId.value
    if (!isTeamAdmin.value) options.take(id, [])
    else {
      // Unlike in the context load, a failure here reaches the caller.
      const answer = await fetchLedgerPermissionOptions(id)
      if (holds() && isNewest() && isTeamAdmin.value) options.take(id, answer)
    }
    return options.value
  }

  /** What the buyer has just changed counts, whether or not the next load comes. */
  const changeMembers = (change: (rows: LedgerMember[]) => LedgerMember[]) =>
    members.take(bookId.value, change(members.value))
  // Replaces the row with the same user id; someone who is not in the list is not added.
  const keepMember = (row: LedgerMember) =>
    changeMembers((rows) => rows.map((one) => (one.userId === row.userId ? row : one)))
  const dropMember = (userId: string) => changeMembers((rows) => rows.filter((one) => one.userId !== userId))

  function stop(): void {
    contextLoads.cancel()
    optionLoads.cancel()
  }

  function reset(): void {
    stop()
    for (const held of [members, grants, options]) held.forget()
  }

  return {
    members,
    permissionOptions: options,
    /** What he may do in a team's book; until it is known he may do nothing. */
    currentPermissions: grants,
    memberPermissions,
    currentMember,
    isTeamAdmin,
    currentPermissionCodes,
    hasTeamContextFailed,
    hasPermission,
    canViewMonthlyBudget,
    canEditMonthlyBudget,
    loadTeamContext,
    loadPermissionOptions,
    keepMember,
    dropMember,
    stop,
    reset,
  }
}
