import { computed, ref, watch } from 'vue'
import { goBack, openPage, replacePage } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { sendChange } from '@/base/request/sendChange'
import { showReason } from '@/base/request/showError'
import { log } from '@/host/log'
import { onPageLoad, onPageShow, pages } from '@/host/pages'
import { fetchMarketMembership, setMarketVip } from './market'
import { clearMarketVipStatus } from './marketVip'
import { useMembership } from './membership'

const FORM = 'pages/market/publish'

/** The membership that lifts the limit of free posts. It costs nothing for now: opening it is one request. */
export function useMarketMembership() {
  const page = useOwnPage()
  const { freeCount, isMember, loading, error, load, noticeText } = useMembership('useMarketMembership')
  /** the last count that was known; null: none yet */
  const known = ref<number | null>(null)
  const freePosts = computed(() => known.value ?? 0)
  watch(freeCount, (count) => (known.value = count ?? known.value))
  const updatingVip = ref(false)
  onPageShow(() => void load())

  let type = '1'
  onPageLoad((query) => (type = query.type ?? type))

  /** What the buyer has begun to write lies below: there he goes on. */
  async function writePost(): Promise<void> {
    const below = pages().slice(0, -1).reverse()
    const form = below.findIndex(({ route }) => route === FORM)
    await (form < 0 ? replacePage(`/${FORM}`, { type }) : goBack(form + 1))
  }

  /** Once accepted it is done: the next page reads the status itself. */
  async function unlock(): Promise<void> {
    if (updatingVip.value) return
    updatingVip.value = true
    try {
      await sendChange({
        of: 'market membership',
        to: 'open',
        send: () => setMarketVip(1),
        isDone: async () => (await fetchMarketMembership()).isVip === 1,
      })
    } catch (failure) {
      log('error', '[useMarketMembership] 更新 VIP 状态失败:', failure)
      clearMarketVipStatus()
      updatingVip.value = false
      return showReason(failure, '会员开通失败，请稍后重试')
    }
    page.leaveAfter(0, () => void replacePage('/pages/market/member-info', { type }))
  }

  return {
    freeCount: freePosts,
    isMember,
    /** Without an answer nobody knows that he is none. */
    isKnown: computed(() => isMember.value || freeCount.value !== null),
    loading,
    /** goes while another try runs: the page offers one beside what it shows */
    error: computed(() => (loading.value ? undefined : error.value)),
    updatingVip,
    hasFreeCount: computed(() => freePosts.value > 0),
    statusTitle: computed(() => {
      if (known.value === null) return noticeText.value
      return known.value > 0 ? `免费发布剩余 ${known.value} 次` : '免费发布机会已使用'
    }),
    fetchCurrent: load,
    writePost,
    openUnlock: () => openPage('/pages/market/member-unlock', { type }),
    unlock,
  }
}
