/*
 * Brings together what the settings page of the current book needs: its profile, automatic
 * billing, team members, the buyer's own rights and the way out of a team. Each show of the page
 * loads the book first and its team context after it, and only then is that book settled. Managing
 * and ending a book depend on that state, so rights known for one book aren't applied to another.
 * Ending a team drops it from the ledger, closes the page and reloads the list behind it.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { redirectToLogin } from '@/base/login/authCoordinator'
import { invalidatePageRefresh } from '@/base/navigation/refreshGate'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { RefusedError } from '@/base/request/request'
import { sendChange } from '@/base/request/sendChange'
import { showReason } from '@/base/request/showError'
import { toTrimmedText } from '@/base/values'
import { log } from '@/host/log'
import { onPageShow } from '@/host/pages'
import { DANGER, modal } from '@/host/ui'
import { useUserStore } from '@/shared/account/userStore'
import { isTeamBook, permissionName } from '../ledger/bookRules'
import { dissolveLedgerBook, fetchLedgerBooks, leaveLedgerBook } from '../ledger/ledgerApi'
import { getLedger, LEDGER_HOME } from '../ledger/useLedger'
import { useTeamMembers } from '../members/useTeamMembers'
import { useBookProfile } from './useBookProfile'
import { useLedgerBookSetting } from './useLedgerBookSetting'

/** The widest right of each kind first. */
const RIGHTS = {
  1: ['LEDGER_BILL_VIEW_ALL', 'LEDGER_BILL_VIEW_SUMMARY', 'LEDGER_BILL_VIEW_SELF'],
  2: ['LEDGER_BUDGET_EDIT', 'LEDGER_BUDGET_VIEW'],
} as const

const ENDINGS = {
  dissolve: {
    modal: { title: '解散团队账本', content: '解散后账本和数据将无法恢复，确认解散吗？', confirmColor: DANGER },
    send: dissolveLedgerBook,
    failure: ['解散账本', '解散失败，请重试'],
  },
  leave: {
    modal: {
      title: '退出团队账本',
      content: '退出后将无法继续查看团队账本数据，确认退出吗？',
      confirmText: '退出',
      confirmColor: '#f53f3f',
    },
    send: leaveLedgerBook,
    failure: ['退出团队账本', '退出失败，请重试'],
  },
} as const

/** What the current book is called and looks like, who shares it, and the way out of it. */
export function useBookSettings() {
  const ledger = getLedger()
  const { currentBook, bookId } = ledger.books
  const { isTeamAdmin, currentPermissionCodes } = ledger.team
  const user = useUserStore()
  const { isInSight, closeAfter } = useOwnPage()

  const isTeam = computed(() => isTeamBook(currentBook.value))
  /** The book whose rights are known. */
  const settledId = ref('')
  // Compares ids instead of keeping a flag: with '2' settled and the current book now '3', this is
  // false at once, before any reload starts.
  const isSettled = computed(() => settledId.value !== '' && settledId.value === bookId.value)
  // A book that is no team needs no admin right, but it too must be settled first.
  const manageable = computed(() => isSettled.value && (!isTeam.value || isTeamAdmin.value))
  const loadFailure = shallowRef<unknown>()

  const setting = useLedgerBookSetting(ledger.books)
  const profile = useBookProfile(ledger.books, () => manageable.value)
  const loads = newestWins()

  async function loadBookSettings(): Promise<void> {
    const isNewest = loads.start()
    loadFailure.value = undefined
    try {
      await ledger.books.ensureBook()
      const id = bookId.value
      await ledger.team.loadTeamContext()
      // Given up when a newer load has started or the book has changed during the wait; the team
      // context would be judged for the wrong book.
      if (!isNewest() || id !== bookId.value) return
      const warn = (text: string) => (failure: unknown) => log('warn', `[assistant] ${text}:`, failure)
      // Not awaited, and its failure is only logged: the page settles without the automatic
      // billing setting.
      void setting.load().catch(warn('账本自动记账设置加载失败'))
      // Awaited, so an admin's page settles with the options at hand, yet a failure here doesn't
      // keep it from settling.
      if (isTeamAdmin.value) await ledger.team.loadPermissionOptions().catch(warn('团队权限选项加载失败'))
      if (isNewest() && id === bookId.value) settledId.value = id
    } catch (failure) {
      if (!isNewest()) return
      // Before the book is settled the failure is kept for the page to show. After that the
      // settings stay usable, and a message appears only while the page is in sight.
      if (!isSettled.value) loadFailure.value = failure
      log('error', '[assistant] 账本设置加载失败:', failure)
      if (isSettled.value && isInSight()) showReason(failure, '账本设置加载失败，请重试')
    }
  }
  onPageShow(() => {
    if (user.isLoggedIn) void loadBookSettings()
    else redirectToLogin('/pages/assistant/book-settings')
  })

  /** The buyer was put out of the team, say. */
  watch(bookId, (id, before) => void (id && before && !isEnding.value && loadBookSettings()))

  const team = useTeamMembers(ledger, { isManageable: () => manageable.value, reload: loadBookSettings })

  /** How the buyer is called here; his own row knows best. */
  const ownName = computed(() => {
    // Texts are trimmed before the first filled one is taken, so a name of spaces only falls
    // through to the next.
    const { nickname, displayName } = user.userInfo ?? {}
    return (
      [ledger.team.currentMember.value?.userName, nickname, displayName].map(toTrimmedText).find(Boolean) ?? '我的账号'
    )
  })
  const ownPermission = (type: 1 | 2): string => {
    // The first match wins because each list runs from wide to narrow: someone with both the ALL
    // and the SELF bill code is shown as having ALL.
    const code = RIGHTS[type].find((one) => currentPermissionCodes.value.includes(one))
    if (code) return permissionName({ permissionCode: code, permissionName: '' })
    return ledger.team.hasTeamContextFailed.value ? '加载失败' : '无权限'
  }

  async function switchAutoOrderBill(on: boolean): Promise<void> {
    if (!manageable.value || !setting.available.value || setting.loading.value) return
    try {
      await setting.save(on ? 1 : 0)
    } catch (failure) {
      log('error', '[assistant] 保存自动记账设置失败:', failure)
      showReason(failure, '保存失败，请重试')
    }
  }

  /** From the tap on; after a success until the page has left. */
  const isEnding = ref(false)
  // While `isEnding` is true the watcher on `bookId` doesn't load, so a change of book in that
  // time is caught up on here.
  function stay(): void {
    isEnding.value = false
    if (!isSettled.value) void loadBookSettings() // the book has changed meanwhile
  }
  async function dissolveOrLeaveBook(): Promise<void> {
    // Kept from the start, since the current book may change while the dialog is open; sending,
    // checking and dropping must all mean this one.
    const id = bookId.value
    if (isEnding.value || !isSettled.value || !isTeam.value) return
    const ending = ENDINGS[manageable.value ? 'dissolve' : 'leave']
    const [what, title] = ending.failure
    // Asks the server's list instead of the local one, which still contains the book at this
    // point.
    const isGone = async () => !(await fetchLedgerBooks()).some((one) => one.id === id)
    isEnding.value = true
    try {
      const { confirm } = await modal(ending.modal)
      if (!confirm) return stay()
      // A failure that the inner catch lets pass goes on below like a success. One that it throws
      // again reaches the outer catch, which keeps the page open. If the check itself fails, the
      // book counts as still there.
      await sendChange({
        of: `ledger book ${id}`,
        to: 'ended',
        send: () => ending.send(id),
        isDone: isGone,
      }).catch(async (failure: unknown) => {
        // It had ended before. The page leaves then too: it would go on with another book, and offer to end that one.
        if (!(failure instanceof RefusedError) || !(await isGone().catch(() => false))) throw failure
        if (ending === ENDINGS.dissolve) showReason(failure, title) // perhaps he was put out, and it goes on
      })
      // Dropped before the list is loaded, so the book is gone locally even if that load fails.
      // `isEnding` is still true, which keeps the watcher from loading settings for the next book.
      ledger.books.dropBook(id)
      invalidatePageRefresh(LEDGER_HOME)
      closeAfter(0)
      ledger.books
        .loadBooks(true, { selectPersonalBook: true })
        .catch((failure: unknown) => log('error', '[assistant] 账本列表加载失败:', failure))
    } catch (failure) {
      stay()
      log('error', `[assistant] ${what}失败:`, failure)
      showReason(failure, title)
    }
  }

  return {
    ledger,
    isTeam,
    isSettled,
    manageable,
    loadFailure,
    loadBookSettings,
    ownName,
    ownPermission,
    setting,
    profile,
    team,
    switchAutoOrderBill,
    isEnding,
    dissolveOrLeaveBook,
  }
}
