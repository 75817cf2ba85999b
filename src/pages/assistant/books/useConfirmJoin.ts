import { computed, ref } from 'vue'
import { redirectToLogin } from '@/base/login/authCoordinator'
import { goBack, relaunchPage } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { UnansweredError } from '@/base/request/request'
import { showReason } from '@/base/request/showError'
import { useAnswer } from '@/base/useAnswer'
import { log } from '@/host/log'
import { back, onPageLoad, onPageShow, pages } from '@/host/pages'
import { toast } from '@/host/ui'
import { useUserStore } from '@/shared/account/userStore'
import { getLedger, LEDGER_HOME } from '../ledger/useLedger'
import { findInvitingBook, joinTeamBook, showInviteFailure } from './teamBooks'

/** The team behind a scanned code, to be joined once the buyer has seen which it is. */
export function useConfirmJoin() {
  const ledger = getLedger()
  const user = useUserStore()
  const { leaveAfter } = useOwnPage()

  let code = ''
  const {
    value: book,
    loading: verifying,
    failure,
    reload,
  } = useAnswer(() => findInvitingBook(code), { logText: '[assistant] 确认页查询团队账本失败:' })
  const isUnanswered = computed(() => failure.value instanceof UnansweredError)
  const joining = ref(false)
  const joined = ref(false)

  async function verify(): Promise<void> {
    if (!code || !user.isLoggedIn || verifying.value) return
    await reload()
    if (failure.value && !isUnanswered.value) showInviteFailure(failure.value) // else the page itself tells
  }
  onPageLoad(({ inviteCode = '' }) => {
    code = inviteCode.trim()
    void verify()
  })
  // the scanned code doesn't outlive the login
  onPageShow(() => void (user.isLoggedIn || redirectToLogin('/pages/assistant/join-team-book')))

  function leave(): void {
    if (!joining.value && !joined.value) void goBack()
  }

  /** The page where the code was scanned has served its purpose too, unless it is the ledger itself. */
  function goOn(): void {
    const below = pages()[pages().length - 2]
    const count = below?.route === 'pages/assistant/join-team-book' ? 2 : 1
    back({ count }).catch(() => relaunchPage(LEDGER_HOME))
  }

  async function join(): Promise<void> {
    if (joining.value || joined.value || !book.value) return
    joining.value = true
    try {
      await joinTeamBook(ledger, code, book.value)
      joined.value = true
      toast({ title: '加入成功', icon: 'success' })
      leaveAfter(450, goOn)
    } catch (failure) {
      log('error', '[assistant] 确认加入团队账本失败:', failure)
      showReason(failure, '加入失败，请稍后重试')
    } finally {
      joining.value = false
    }
  }

  return {
    book,
    verifying,
    /** Without an answer, or a login to ask with, nobody knows whether the code is good. */
    hasFailed: computed(() => isUnanswered.value || !user.isLoggedIn),
    verify,
    joining,
    joined,
    join,
    leave,
  }
}
