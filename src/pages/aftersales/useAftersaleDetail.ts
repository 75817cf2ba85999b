/*
 * Holds the state and actions of the page for one refund or return. The id comes from the page's
 * query, each show loads the record, and status, guide, amount and pictures are derived from it.
 * Taps go through `handleAction`, which drops them while the page is busy. Cancelling and
 * escalating share `change`: ask, send, tell the other order pages, load again. Since an answer
 * may come after the buyer has moved on, most steps after a wait first check that the page is
 * still on top.
 */
import { computed, ref, watch } from 'vue'
import { copyText } from '@/base/copyText'
import { oneAtATime } from '@/base/lateAnswers'
import { resolveContentMediaUrl } from '@/base/media/cdn'
import { openPage } from '@/base/navigation/router'
import { switchTabPage } from '@/base/navigation/tabPages'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { HOME_PAGE } from '@/base/pagePath'
import { awaited } from '@/base/request/request'
import { isChanging, mayHaveMoved, sendChange } from '@/base/request/sendChange'
import { showError, showFailure } from '@/base/request/showError'
import { useSlowSign } from '@/base/useSlowSign'
import { now, timeSince } from '@/host/clock'
import { previewImage } from '@/host/media'
import { onPageLoad, onPageShow } from '@/host/pages'
import { modal, toast } from '@/host/ui'
import {
  AFTERSALE_REJECT_TITLES,
  aftersaleApi,
  type Aftersale,
  type AftersaleAction,
  type Deadline,
} from '@/shared/aftersale/aftersales'
import { aftersaleAmountText, buildAftersaleStatusView } from '@/shared/aftersale/aftersaleView'
import { expectCustomerService, openCustomerService } from '@/shared/chat/customerService'
import { notifyOrderDataChanged, useOrderAnswer } from '@/shared/order/orderData'
import { orderApi } from '@/shared/order/orders'

const guide = (agreed: string, silent: string) => [
  `若商家同意：${agreed}`,
  '若商家拒绝：可联系商家协商或申请平台介入',
  `若商家超时未处理：系统将默认同意${silent}申请`,
]

/** ms after which a picture that doesn't load is worth another look at the record */
const EVIDENCE_PATIENCE = 60_000
/** ms after which links are renewed before a preview; they are good for five minutes */
const EVIDENCE_LIFE = 270_000

interface Change {
  action: 'CANCEL' | 'ESCALATE'
  question: (record: Aftersale) => string
  confirmText: string
  done: string
  failed: string
  /** what the record says once the server has acted */
  isDone: (status: number) => boolean
}
const changes: Record<'cancel' | 'escalate', Change> = {
  cancel: {
    action: 'CANCEL',
    question: ({ returnInfo }) =>
      returnInfo.shippedTime ? '取消售后不会中止已寄出的物流，确定继续吗？' : '确定取消本次售后申请吗？',
    confirmText: '确定取消',
    done: '已取消申请',
    failed: '取消售后失败',
    isDone: (status) => status === 5,
  },
  escalate: {
    action: 'ESCALATE',
    question: () => '确定申请平台介入本次售后吗？',
    confirmText: '平台介入',
    done: '已申请平台介入',
    failed: '申请平台介入失败',
    // Escalating leads away from the refused statuses, and the status it leads to may vary. So
    // whatever is neither closed (5) nor refused counts as done, such as 2.
    isDone: (status) => status !== 5 && !(status in AFTERSALE_REJECT_TITLES),
  },
}

/** One case of a refund or a return, loaded anew on every show. */
export function useAftersaleDetail() {
  const page = useOwnPage()
  const signWhenSlow = useSlowSign()
  expectCustomerService()
  const aftersaleId = ref('')
  let loadedAt = 0
  const {
    value: detail,
    loading,
    failure: error,
    isOutdated,
    isStuck,
    reload,
  } = useOrderAnswer(() => aftersaleApi.getAftersaleDetail(aftersaleId.value), {
    logText: '[AftersaleDetail] 获取售后详情失败:',
    // Both limits for the evidence links count from here, so each load that succeeds starts them
    // afresh.
    taken: () => (loadedAt = now()),
    tell: (failure) => page.isOnTop() && showError(failure, '获取售后详情失败'),
  })
  async function fetchDetail(): Promise<void> {
    if (aftersaleId.value) await reload()
  }

  /** from the tap on: the question may not be asked twice */
  const operating = ref(false)

  // The name under which a change is registered. It depends on the case alone, so a second page
  // for the same case finds a change that the first one sent.
  const recordOf = (id: string) => `aftersale ${id}`
  /** from this page, or from one that he has left */
  const isSending = computed(() => isChanging(recordOf(aftersaleId.value)))
  // For a change begun on a page that is gone. One begun here reloads by itself while `operating`
  // is still set, and a covered page loads on its next show.
  watch(isSending, () => {
    if (!isSending.value && !operating.value && page.isOnTop()) void fetchDetail()
  })

  const isBusy = computed(() => operating.value || isSending.value || isOutdated.value)

  onPageLoad((query) => {
    aftersaleId.value = (query.aftersaleId ?? '').trim()
    if (aftersaleId.value) return
    error.value = new Error('售后单信息缺失')
    toast({ title: '售后单信息缺失' })
  })
  onPageShow(() => void fetchDetail())

  const statusView = computed(() => buildAftersaleStatusView(detail.value))
  const evidenceImages = computed(() => (detail.value?.evidenceImages ?? []).map(resolveContentMediaUrl))

  let finishedDeadline: Deadline = ''
  /** The server may go on sending a deadline that has passed: it is asked once for each. */
  function handleDeadlineFinish(): void {
    // With a deadline of 09:00 that has passed, the first call loads the record; if the answer
    // brings 09:00 again, later calls stop here.
    const { deadline } = statusView.value
    if (!deadline || deadline === finishedDeadline) return
    finishedDeadline = deadline
    void fetchDetail()
  }

  async function change({ action, question, confirmText, done, failed, isDone }: Change): Promise<void> {
    const record = detail.value
    if (!record?.id) return
    const { id } = record
    // Set before the first `await`, so a second tap in the same moment already finds the page
    // busy.
    operating.value = true
    try {
      // A dialog that fails counts as a no.
      const answer = await modal({ title: '提示', content: question(record), confirmText }).catch(() => undefined)
      if (!answer?.confirm || !page.isOnTop()) return // an ended login takes the page away, and not its question
      await sendChange({
        of: recordOf(id),
        to: action,
        send: () => aftersaleApi.handleAftersale({ aftersaleId: id, action }),
        // Looks at the record itself to learn whether the change took effect, for when the answer
        // doesn't tell. The inner `isDone` is the one from `changes`, not this method; a record
        // without a status counts as not done.
        async isDone() {
          const { status } = await aftersaleApi.getAftersaleDetail(id)
          return status !== undefined && isDone(status)
        },
      })
      notifyOrderDataChanged()
      toast({ title: done, icon: 'success' })
      // Awaited before `operating` is cleared, so that the buttons don't come back beside the old
      // record.
      await fetchDetail()
    } catch (failure) {
      showError(failure, failed)
      // If the server can't have acted, the record on the screen still holds and needs no reload.
      if (!mayHaveMoved(failure)) return
      notifyOrderDataChanged()
      await fetchDetail()
    } finally {
      operating.value = false
    }
  }

  const contact = oneAtATime(async () => {
    const { id, orderId, subOrderId } = detail.value ?? {}
    if (!id || !orderId || !subOrderId) return toast({ title: '订单信息缺失，暂无法联系客服' })
    // Ended in `finally`, so the sign goes whether the shop is found, missing or the request
    // fails.
    const endSign = signWhenSlow()
    try {
      const { shopId } = await orderApi.getBuyerOrderDetail({ orderId, subOrderId }, awaited)
      if (!shopId) throw new Error('no shop')
      if (page.isOnTop()) await openCustomerService({ scene: 'merchant-support', shopId, aftersaleId: id })
    } catch (failure) {
      if (page.isOnTop()) showFailure(failure, '店铺信息缺失，暂无法联系客服')
    } finally {
      endSign()
    }
  })

  const actions: Record<AftersaleAction, () => unknown> = {
    cancel: () => change(changes.cancel),
    escalate: () => change(changes.escalate),
    return: () => openPage('/pages/aftersales/return-shipment', { aftersaleId: detail.value?.id }),
    contact,
    home: () => switchTabPage(HOME_PAGE),
  }

  return {
    aftersaleId,
    detail,
    loading,
    error,
    isBusy,
    isStuck,
    fetchDetail,
    statusView,
    deadline: computed(() => statusView.value.deadline),
    handleDeadlineFinish,
    guideItems: computed(() =>
      detail.value?.aftersaleType === 2
        ? guide('请按退货地址寄回商品，并填写快递单号', '退货')
        : guide('系统将发起原路退款', '退款'),
    ),
    evidenceImages,
    displayAmount: computed(() => (detail.value ? aftersaleAmountText(detail.value) : '')),
    copyText: (text: string) => void (text && copyText(text)),
    renewEvidence(): void {
      // The wait keeps a picture that is broken for good from loading the record over and over:
      // each load resets the count.
      if (!loading.value && timeSince(loadedAt) > EVIDENCE_PATIENCE) void fetchDetail()
    },
    async previewEvidence(index: number): Promise<void> {
      if (timeSince(loadedAt) > EVIDENCE_LIFE) await fetchDetail()
      // Read after the reload, to get the new links. The new record may hold fewer pictures, hence
      // the check of `index` below.
      const urls = evidenceImages.value
      if (urls[index] && page.isOnTop()) await previewImage({ urls, current: index })
    },
    handleAction(key: AftersaleAction): void {
      if (!isBusy.value) void actions[key]()
    },
  }
}
