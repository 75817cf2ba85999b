/*
 * Drives the ledger's home: decides when to load the current book and month, loads what the open
 * tab needs, and turns failures into messages. Loads of the overview pass through `refresh`, which
 * keeps the refresh gate in step with success and failure. Showing the page, a saved bill, a pull,
 * a change of month and a renewal lead there by different ways. Tabs other than the overview are
 * loaded by `loadTab`, apart from the gate. Data lives in the shared ledger, while the tab, the
 * menu and the failure state belong to the page.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import { redirectToLogin } from '@/base/login/authCoordinator'
import { createPageRefreshGate, invalidatePageRefresh, USER_REFRESH_INTERVAL } from '@/base/navigation/refreshGate'
import { onRenewal } from '@/base/navigation/renewal'
import { openPage } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { showReason } from '@/base/request/showError'
import { log } from '@/host/log'
import { onPageShow, placeHolder } from '@/host/pages'
import { pickDate } from '@/host/ui'
import { useUserStore } from '@/shared/account/userStore'
import { useTabBarBack } from '@/shared/tabBar/useTabBarBack'
import { isTeamBook } from '../ledger/bookRules'
import { useInviteCodeScanner } from '../ledger/inviteScanner'
import { getLedger, LEDGER_HOME } from '../ledger/useLedger'
import { usePinnedTabs } from './usePinnedTabs'

export const ASSISTANT_TABS = [
  { key: 'overview', label: '总览' },
  { key: 'detail', label: '明细' },
  { key: 'statistics', label: '统计' },
] as const
/**
 * Derived from the list above, so a new tab also needs its entry in `TAB_FAILURES` and in the
 * parts of `isTold`.
 */
export type AssistantTab = (typeof ASSISTANT_TABS)[number]['key']

const TAB_FAILURES = {
  overview: ['加载账本', '账本加载失败，请重试'],
  detail: ['加载分组账单', '明细加载失败，请重试'],
  statistics: ['加载统计', '统计加载失败，请重试'],
} as const

export type BookMenuAction = 'settings' | 'scan' | 'invite' | 'createTeam'

/** The ledger's home: one book, one month, three tabs. */
export function useAssistantHome({ onMove = () => {} }: { onMove?: () => void } = {}) {
  const ledger = getLedger()
  const { month, statistics } = ledger
  const user = useUserStore()
  const { isInSight } = useOwnPage()
  const { showBack, consumeTabBarEntry, handleTabBarBack } = useTabBarBack(LEDGER_HOME)
  const gate = createPageRefreshGate(LEDGER_HOME, USER_REFRESH_INTERVAL)
  const pinned = usePinnedTabs()
  const holdPlace = placeHolder()

  const swipeBack = () => void (showBack.value && handleTabBarBack())

  const activeTab = ref<AssistantTab>('overview')
  const areAmountsVisible = ref(false)
  /** There is no book to show, and asking for one failed. */
  const hasNoBook = ref(false)
  /** Why. */
  const bookFailure = shallowRef<unknown>()

  /** The page itself says what is missing, beside its "重试". */
  function isTold(): boolean {
    const parts = {
      overview: [month.summary, month.budget, month.bills],
      detail: [month.groupedBills],
      statistics: [statistics.summary, statistics.latestDays, statistics.categoryRanking],
    }
    // Only parts of the open tab count: a failed budget is no reason to keep quiet on the
    // statistics tab.
    return hasNoBook.value || parts[activeTab.value].some(({ status }) => status === 'failed')
  }
  function fail(what: string, title: string, failure: unknown): void {
    log('error', `[assistant] ${what}失败:`, failure)
    // The log gets each failure passed here, but a toast appears only if the page is in sight and
    // doesn't already show the failure.
    if (isInSight() && !isTold()) showReason(failure, title)
  }

  /**
   * Runs a load of all that the home shows. What is saved meanwhile makes the page stale again, so it counts as fresh
   * from the start of the load on; parts that failed are asked for on the next show.
   */
  async function refresh(load: () => Promise<void>): Promise<void> {
    // Must come before the load. Marked afterwards, it would wipe out a stale mark set by a bill
    // saved during the load.
    gate.markPageRefreshed()
    try {
      await load()
      // Parts of the overview can fail without `load` rejecting. Throwing here sends them the same
      // way as a rejected load.
      if (month.isOverviewStale.value) throw new Error('部分数据未加载')
      holdPlace()
    } catch (failure) {
      bookFailure.value = failure
      invalidatePageRefresh(LEDGER_HOME)
      // Passed on, since the callers differ in what they do with it: some show a message, `reload`
      // only logs.
      throw failure
    } finally {
      hasNoBook.value = !ledger.books.currentBook.value
    }
  }

  /** When a list has no bills left, the buyer's right to read them may have been taken away meanwhile. */
  async function loadBills(load: Promise<void>, bills: { value: readonly unknown[] }): Promise<void> {
    // The load has already been started by the caller; the list is looked at only once it is done.
    await load
    if (!bills.value.length) await ledger.team.loadTeamContext()
  }

  async function loadTab(): Promise<void> {
    // The overview has no branch here, as its parts come with `refresh`.
    if (activeTab.value === 'detail') await loadBills(month.loadGroupedBills(), month.groupedBills)
    if (activeTab.value === 'statistics') await statistics.loadStatistics()
  }

  async function open(): Promise<void> {
    hasNoBook.value = false
    // Presumes a truthy answer means that the month has moved on, so the gate must let a load
    // through even if the page was fresh.
    if (month.followCalendar()) invalidatePageRefresh(LEDGER_HOME)
    try {
      try {
        if (gate.shouldRefreshPage()) await refresh(ledger.initialize)
      } finally {
        // The open tab is loaded even if the refresh failed or wasn't due. If both fail, the tab's
        // failure replaces the other and is the one reported.
        await loadTab()
      }
    } catch (failure) {
      fail('加载账本', '账本加载失败，请重试', failure)
    }
  }

  onPageShow(() => {
    consumeTabBarEntry()
    if (user.isLoggedIn) return void open()
    redirectToLogin(LEDGER_HOME)
    // Without a login the ledger is reset, so the former data doesn't wait for the next one to log
    // in.
    ledger.reset()
  })

  /** A bill may be saved after its page was left. */
  watch(ledger.changes, () => void (isInSight() && user.isLoggedIn && open()))

  const refreshing = ref(false)
  async function pullDown(): Promise<void> {
    // A second pull during the first is ignored.
    if (refreshing.value) return
    refreshing.value = true
    try {
      await refresh(ledger.refreshAll)
    } catch (failure) {
      fail('刷新账本', '刷新失败，请重试', failure)
    } finally {
      refreshing.value = false
    }
  }

  /** After the buyer has changed the book here: its sums, its bills and the open tab. */
  async function reload(): Promise<void> {
    // Overview and open tab load side by side. A failure of either is logged and goes no further,
    // so callers can await this without a catch.
    await Promise.all([refresh(() => loadBills(month.loadOverview(), month.bills)), loadTab()]).catch(
      (failure: unknown) => log('error', '[assistant] 刷新账本失败:', failure),
    )
  }

  onRenewal(() => user.isLoggedIn && reload())

  async function reloadTab(): Promise<void> {
    try {
      await loadTab()
    } catch (failure) {
      // The wording follows the tab, as in 明细加载失败 for the detail tab.
      const [what, title] = TAB_FAILURES[activeTab.value]
      fail(what, title, failure)
    }
  }
  const loadMore = () =>
    month.loadGroupedBills(false).catch((failure: unknown) => fail(...TAB_FAILURES.detail, failure))

  async function switchAssistantTab(key: AssistantTab): Promise<void> {
    onMove()
    void pinned.keepPlace(() => (activeTab.value = key))
    await reloadTab()
  }

  const monthValue = computed(() => {
    const { year, month: number } = month.month.value
    // Padded to two digits, so March 2025 reads 2025-03, the form that `changeLedgerMonth` takes
    // apart again.
    return `${year}-${String(number).padStart(2, '0')}`
  })
  async function changeLedgerMonth(value: string): Promise<void> {
    const [year, number] = value.split('-').map(Number)
    // An empty value, as `pickMonth` passes when no date was picked, splits into a single 0 and
    // ends here with the month unchanged.
    if (!year || !number) return
    onMove()
    try {
      const change = () =>
        Promise.all([
          loadBills(month.setMonth(year, number), month.bills),
          activeTab.value === 'statistics' && statistics.loadStatistics(),
        ])
      await refresh(async () => void (await change()))
    } catch (failure) {
      fail('切换账本月份', '月份数据加载失败，请重试', failure)
    }
  }
  const pickMonth = async () => changeLedgerMonth((await pickDate({ value: monthValue.value, mode: 'month' })) ?? '')

  // --- the book and its menu

  const isTeam = computed(() => isTeamBook(ledger.books.currentBook.value))
  const isCertified = computed(() => user.userInfo?.certStatus === 2)
  const mayInvite = computed(() => isTeam.value && ledger.team.isTeamAdmin.value)

  const isMenuOpen = ref(false)
  const { scan } = useInviteCodeScanner((inviteCode) =>
    openPage('/pages/assistant/confirm-join-team-book', { inviteCode }),
  )

  // Inviting is offered to admins of a team book, creating a book to users whose `certStatus` is
  // 2.
  const bookMenu = computed(() => [
    { action: 'settings' as const, label: '账本设置' },
    { action: 'scan' as const, label: '扫一扫' },
    ...(mayInvite.value ? [{ action: 'invite' as const, label: '邀请成员' }] : []),
    ...(isCertified.value ? [{ action: 'createTeam' as const, label: '创建账本' }] : []),
  ])

  function handleBookMenuAction(action: BookMenuAction): void {
    isMenuOpen.value = false
    if (action === 'settings') void openPage('/pages/assistant/book-settings')
    // Tested again at the tap, since the right may have gone after the menu was drawn.
    if (action === 'invite' && mayInvite.value) void openPage('/pages/assistant/invite-team-members')
    if (action === 'createTeam' && isCertified.value) void openPage('/pages/assistant/create-team-book')
    if (action === 'scan') void scan()
  }

  return {
    ledger,
    activeTab,
    areAmountsVisible,
    hasNoBook,
    bookFailure,
    isTeam,
    open,
    reload,
    reloadTab,
    loadMore,
    refreshing,
    pullDown,
    pinned,
    switchAssistantTab,
    changeLedgerMonth,
    pickMonth,
    showBack,
    handleTabBarBack,
    swipeBack,
    isMenuOpen,
    bookMenu,
    handleBookMenuAction,
  }
}
export type AssistantHome = ReturnType<typeof useAssistantHome>
