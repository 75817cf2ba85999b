import { computed, ref, shallowRef, watch } from 'vue'
import { copyText } from '@/base/copyText'
import { newestWins } from '@/base/lateAnswers'
import { redirectToLogin } from '@/base/login/authCoordinator'
import { UnansweredError } from '@/base/request/request'
import { showReason } from '@/base/request/showError'
import { log } from '@/host/log'
import { onPageReady, onPageShow } from '@/host/pages'
import { modal, toast } from '@/host/ui'
import { useUserStore } from '@/shared/account/userStore'
import { isTeamBook } from '../ledger/bookRules'
import { refreshLedgerInviteCode } from '../ledger/ledgerApi'
import { getLedger } from '../ledger/useLedger'
import { useQrCanvas } from './useQrCanvas'

const PAGE = '/pages/assistant/invite-team-members'
export const QR_CANVAS = 'teamInviteQr'

/** The way into the team: a code to tell, and to scan. Only its admins see it. */
export function useTeamInvite() {
  const ledger = getLedger()
  const { currentBook, bookId } = ledger.books
  const { isTeamAdmin } = ledger.team
  const user = useUserStore()
  const { generate } = useQrCanvas({ canvasId: QR_CANVAS, sizeRpx: 248, quietZoneModules: 4 })

  const shown = shallowRef({ bookId: '', code: '' })
  /** Of this book, and only as long as the buyer administers it. */
  const code = computed(() => (isTeamAdmin.value && shown.value.bookId === bookId.value ? shown.value.code : ''))
  const loading = ref(false)
  /** Why there is no code to show: the page itself tells. */
  const loadFailure = shallowRef<unknown>()
  const reads = newestWins()

  /** Reads the code of the current book; a code that may be void is never left on show. */
  async function readCode(id: string): Promise<void> {
    const isNewest = reads.start()
    const book = await ledger.books.rereadBook(id)
    if (isNewest() && book) shown.value = { bookId: id, code: book.inviteCode }
  }

  function tell(failure: unknown, title: string): void {
    if (code.value) showReason(failure, title)
    else loadFailure.value = failure
  }

  async function load(): Promise<void> {
    if (loading.value) return
    loading.value = true
    loadFailure.value = undefined
    try {
      if (!isTeamBook(await ledger.books.ensureBook())) return
      await ledger.team.loadTeamContext()
      if (isTeamAdmin.value) await readCode(bookId.value)
    } catch (failure) {
      log('error', '[assistant] 邀请团队成员信息加载失败:', failure)
      tell(failure, '邀请信息加载失败，请重试')
    } finally {
      loading.value = false
    }
  }
  onPageShow(() => {
    if (user.isLoggedIn) void load()
    else redirectToLogin(PAGE)
  })

  const drawable = ref(false)
  onPageReady(() => (drawable.value = true))
  watch([code, drawable, loading], () => {
    if (!drawable.value || loading.value) return
    generate(code.value).catch((failure: unknown) => log('error', '[assistant] 邀请二维码绘制失败:', failure))
  })

  async function copyCode(): Promise<void> {
    if (code.value) await copyText(code.value, '邀请码已复制')
  }

  /** Locked from the tap on. */
  let isAsking = false
  async function regenerate(): Promise<void> {
    const id = bookId.value
    if (!id || loading.value || isAsking) return
    isAsking = true
    const { confirm } = await modal({
      title: '重新生成邀请码',
      content: '重新生成后，原邀请码和二维码将失效，确认继续吗？',
    }).finally(() => (isAsking = false))
    if (!confirm) return
    const before = code.value
    loading.value = true
    try {
      // without an answer nobody knows which code holds: the one that is read next does
      const problem = await refreshLedgerInviteCode(id).then(
        () => undefined,
        (failure: unknown) => {
          if (!(failure instanceof UnansweredError)) throw failure
          return failure
        },
      )
      shown.value = { bookId: '', code: '' }
      await readCode(id)
      if (problem && code.value === before) throw problem
      toast({ title: '邀请码已更新', icon: 'success' })
    } catch (failure) {
      log('error', '[assistant] 重新生成邀请码失败:', failure)
      tell(failure, '邀请码更新失败，请重试')
    } finally {
      loading.value = false
    }
  }

  return {
    currentBook,
    code,
    loading: computed(() => loading.value || !user.isLoggedIn),
    loadFailure,
    load,
    copyCode,
    regenerate,
  }
}
