/*
 * Finds the team behind a typed code and joins it once the buyer has seen it; a scanned code goes
 * to a confirmation page instead. `query` stores the team together with its code, and `join` works
 * from that pair rather than from the field. Typing another code cancels the running query and
 * clears the result, so an answer that comes late is ignored.
 */
import { ref, shallowRef } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { redirectToLogin } from '@/base/login/authCoordinator'
import { openPage } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { UnansweredError } from '@/base/request/request'
import { showReason } from '@/base/request/showError'
import { toPlainNumber } from '@/base/validation'
import { log } from '@/host/log'
import { onPageShow } from '@/host/pages'
import { toast } from '@/host/ui'
import { useUserStore } from '@/shared/account/userStore'
import { useInviteCodeScanner } from '../ledger/inviteScanner'
import type { LedgerBook } from '../ledger/ledgerRecords'
import { getLedger } from '../ledger/useLedger'
import { findInvitingBook, joinTeamBook, showInviteFailure } from './teamBooks'

const PAGE = '/pages/assistant/join-team-book'

/** Joins a team by its code, typed or scanned. */
export function useJoinTeamBook() {
  const ledger = getLedger()
  const user = useUserStore()
  const { closeAfter } = useOwnPage()
  onPageShow(() => void (user.isLoggedIn || redirectToLogin(PAGE)))

  const codeText = ref('')
  /** The team on show with the code that leads to it, whatever the field says by now. */
  const found = shallowRef<{ code: string; book: LedgerBook }>()
  const searched = ref(false)
  const querying = ref(false)
  /** After a success until the page has left. */
  const joining = ref(false)

  const queries = newestWins()

  /** Another code is another team: what was found for the one before goes. */
  function typeCode(text: string): void {
    // The same text again changes nothing, so the team on show survives a field that merely
    // repeats its value.
    if (joining.value || text === codeText.value) return
    queries.cancel()
    codeText.value = text
    found.value = undefined
    // `querying` has to be reset here: the cancelled query is no longer the newest, so its own
    // `finally` leaves the flag alone.
    searched.value = querying.value = false
  }

  async function query(): Promise<void> {
    const code = toPlainNumber(codeText.value).trim()
    if (querying.value || joining.value) return
    if (!code) return toast({ title: '请输入邀请码' })
    const isNewest = queries.start()
    querying.value = true
    searched.value = false
    found.value = undefined
    try {
      const book = await findInvitingBook(code)
      if (!isNewest()) return
      // The field takes the cleaned code that was asked for, e.g. " A1 " becomes "A1".
      codeText.value = code
      found.value = { code, book }
      searched.value = true
    } catch (failure) {
      if (!isNewest()) return
      log('error', '[assistant] 查询团队账本失败:', failure)
      // A refusal is a result too, but without an answer nothing is known about the code, so it
      // doesn't count as searched.
      searched.value = !(failure instanceof UnansweredError)
      showInviteFailure(failure)
    } finally {
      if (isNewest()) querying.value = false
    }
  }

  async function join(): Promise<void> {
    if (joining.value || !found.value) return
    joining.value = true
    try {
      await joinTeamBook(ledger, found.value.code, found.value.book)
      toast({ title: '加入成功', icon: 'success' })
      closeAfter(450)
    } catch (failure) {
      // Reset on failure alone: after a success the flag stays up, which blocks further taps until
      // the page has closed.
      joining.value = false
      log('error', '[assistant] 加入团队账本失败:', failure)
      showReason(failure, '加入失败，请稍后重试')
    }
  }

  const { scan } = useInviteCodeScanner((inviteCode) =>
    openPage('/pages/assistant/confirm-join-team-book', { inviteCode }),
  )
  function scanCode(): void {
    if (!querying.value && !joining.value) void scan()
  }

  return { codeText, typeCode, found, searched, querying, joining, query, join, scanCode }
}
