/*
 * Lets a promoter see the invitation code, the people who came by it and a poster to save. Opening
 * the page first asks for the buyer's profile; only a confirmed promoter sets off the loading of
 * code and list, and others are sent away with a message. The code then feeds the poster, which is
 * drawn when the buyer invites and shown once its file is ready.
 */
import { computed, ref } from 'vue'
import { usePagination } from '@/base/lists/usePagination'
import { isHandledAuthError } from '@/base/login/authError'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { usePageLoading } from '@/base/navigation/usePageLoading'
import { quiet } from '@/base/request/request'
import { useAnswer } from '@/base/useAnswer'
import { log } from '@/host/log'
import { onPageEnd, onPageLoad, onSystemBack } from '@/host/pages'
import { toast } from '@/host/ui'
import { getBuyerProfileHome, getInvitationQrCode, listInvitedUsers, type InvitedUser } from '@/shared/account/profile'
import { useUserCenter } from '../centre/useUserCenter'
import { invitedUserKey, toImageDataUrl } from './invitationView'
import { useInvitationPoster } from './useInvitationPoster'

/**
 * The delay leaves time to read the message before the page closes.
 */
const LEAVE_AFTER = 900

/** For promoters: their code for new buyers, the poster that carries it, and who has come by it. */
export function useInvitation() {
  const { isOnTop, closeAfter } = useOwnPage()
  const { compare } = useUserCenter()

  // --- the code

  const {
    value: qrCodeDataUrl,
    loading: qrLoading,
    failure: qrFailure,
    reload: loadQrCode,
  } = useAnswer(async () => toImageDataUrl((await getInvitationQrCode()).qrCodeBase64), {
    logText: '[invitation] 获取邀请二维码失败:',
  })

  // --- who has come

  const total = ref<number | null>(null)
  // The first page is not fetched by itself: verifyPromoterAndLoad starts it once the buyer is
  // known to be a promoter.
  const users = usePagination<InvitedUser>(
    async ({ page, size }) => {
      const answer = await listInvitedUsers({ pageNum: page, pageSize: size, count: true })
      // An answer without a total keeps the last known one: after 12 it stays 12, and with none
      // before it becomes 0. The list is given the same number that the page shows.
      total.value = Math.max(0, answer.total ?? total.value ?? 0)
      return { ...answer, total: total.value }
    },
    { immediate: false, getItemKey: invitedUserKey, hasShortPages: true },
  )

  // --- the entry

  const isVerified = ref(false)

  /** The user centre shows the way here to promoters only, but an address can be opened by anybody. */
  async function verifyPromoterAndLoad(): Promise<void> {
    try {
      const profile = await getBuyerProfileHome(quiet)
      compare(profile)
      // Only the number 1 passes; a missing value is refused too.
      if (profile.isPromoter !== 1) return leaveWith('该功能仅对推广员开放')
      isVerified.value = true
      // Neither load is awaited, so the list does not wait for the code, and a code that cannot be
      // loaded does not send the promoter away.
      void loadQrCode()
      void users.refresh()
    } catch (failure) {
      // A login error that has been handled elsewhere gets no second message here, and the page is
      // not closed for it.
      if (!isHandledAuthError(failure)) leaveWith('身份校验失败，请稍后重试')
    }
  }
  function leaveWith(title: string): void {
    // The message is left out when another page lies on top, but the closing is asked for either
    // way.
    if (isOnTop()) toast({ title })
    closeAfter(LEAVE_AFTER)
  }
  onPageLoad(() => void verifyPromoterAndLoad())
  // Reaching the end before the check is through must not load records.
  onPageEnd(() => void (isVerified.value && users.loadMore()))

  // --- the poster

  const { posterPath, generating, saving, generatePoster, savePoster } = useInvitationPoster()
  const isPosterShown = ref(false)
  const loading = usePageLoading()

  async function invite(): Promise<void> {
    // generatePoster throws while another drawing runs, so a second tap has to stop here.
    if (!qrCodeDataUrl.value || generating.value) return
    const hideLoading = loading('生成海报中', { mask: true })
    try {
      await generatePoster(qrCodeDataUrl.value)
      isPosterShown.value = true
    } catch (failure) {
      log('error', '[invitation] 生成海报失败:', failure)
      if (isOnTop()) toast({ title: '海报生成失败，请稍后重试' })
    } finally {
      hideLoading()
    }
  }

  function closePoster(): void {
    // The poster stays open while it is being saved.
    if (!saving.value) isPosterShown.value = false
  }
  // Answers true whenever the poster is shown, even if saving keeps closePoster from hiding it.
  onSystemBack(() => {
    if (!isPosterShown.value) return false
    closePoster()
    return true
  })

  return {
    isVerified,
    qrCodeDataUrl,
    qrLoading,
    qrError: computed(() => (qrFailure.value ? '二维码加载失败，请点击重试' : '')),
    loadQrCode,
    total,
    invitedUsers: users.list,
    isListLoading: users.loading,
    listError: users.error,
    hasMore: users.hasMore,
    loadFirstPage: users.refresh,
    loadMore: users.loadMore,
    posterPath,
    generating,
    saving,
    isPosterShown,
    invite,
    closePoster,
    savePoster,
  }
}
