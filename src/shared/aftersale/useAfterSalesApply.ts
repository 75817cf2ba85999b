/*
 * Takes a buyer through three steps of asking for after-sales service on one sub-order. Control
 * starts with initialize, which clears the state, picks the eligible items and resumes a draft;
 * goToReasonStep settles the type, goToConfirmStep gets a trial amount, and submit sends the case.
 * What the buyer chose sits in the draft's form, while the selection, permitted types and request
 * are derived from it and from eligibleItems. Changes to goods, quantity or type set the refund
 * amount back to 0, so an amount on screen belongs to the current choice.
 */
import { computed, ref, shallowRef } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { usePrivateImageUploads } from '@/base/media/usePrivateImageUploads'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { RefusedError } from '@/base/request/request'
import { showError } from '@/base/request/showError'
import { useAnswer } from '@/base/useAnswer'
import { useDraft } from '@/components/forms/useDraft'
import { useSubmit } from '@/components/forms/useSubmit'
import { toast } from '@/host/ui'
import { notifyOrderDataChanged } from '@/shared/order/orderData'
import type { OrderItem } from '@/shared/order/orders'
import {
  aftersaleApi,
  aftersaleItemId,
  availableAftersaleQuantity,
  supportedAftersaleTypesOf,
  type AftersaleApplyResult,
  type AftersaleReason,
  type AftersalesOrderSnapshot,
  type AftersaleType,
} from './aftersales'
import { useCaseWish, type WantedCase } from './caseWish'

export const MAX_EVIDENCE = 5

/** What the buyer decides. */
const nothingAsked = {
  selectedItemIds: [] as string[],
  /** by item id; those of unselected items count once they are selected */
  selectedItemQuantities: {} as Record<string, number>,
  aftersaleType: 'REFUND_ONLY' as AftersaleType,
  selectedReason: undefined as AftersaleReason | undefined,
  reasonDesc: '',
}

/**
 * Said in two places: when a refused trial turns up an earlier case, and when submit gets a case
 * that this try did not make.
 */
const ASKED_BEFORE = '该商品已提交过售后申请，请核对'

/**
 * Its type is the literal false, so a check can show its message and fail in a single return.
 */
const refuse = (title: string): false => {
  toast({ title })
  return false
}

/** What can be asked for of an order. */
const eligibleIn = ({ subOrderId, items }: AftersalesOrderSnapshot): OrderItem[] =>
  items.filter(
    (item) =>
      item.canAftersale === 1 &&
      availableAftersaleQuantity(item) > 0 &&
      aftersaleItemId(item) !== '' &&
      (item.subOrderId || subOrderId) === subOrderId,
  )

/** Goods can be sent together only if all of them allow the same. */
function isSelectable(items: readonly OrderItem[]): boolean {
  // Each entry is a bit mask of permitted types. Undefined is tested first, so unreadable data is
  // reported as such and not as a type mismatch.
  const types = items.map(supportedAftersaleTypesOf)
  if (types.includes(undefined)) return refuse('商品售后信息异常，暂时无法选择')
  if (types.includes(0)) return refuse('该商品不支持售后')
  // The masks must be equal, not merely overlap: 3 and 3 pass, but 3 and 1 are refused although
  // both contain 1. An empty list passes.
  return new Set(types).size < 2 || refuse('所选商品支持的售后类型不一致，请分开申请')
}

/** Asks for a refund or a return: 1 the goods, 2 how and why, 3 what comes back, with a word and pictures. */
export function useAfterSalesApply({
  onFound = () => {},
  onRefused = () => {},
}: {
  /** An earlier try, whose answer was lost, has made a case: there is nothing more to ask. */
  onFound?: (result: AftersaleApplyResult) => void
  /** The order stands elsewhere than its page shows. */
  onRefused?: () => void
} = {}) {
  const evidence = usePrivateImageUploads({ maxCount: MAX_EVIDENCE, scene: 'aftersales', noun: '凭证' })
  const page = useOwnPage()
  // initialize puts another wish here for each order, so the draft hooks below call it through
  // arrow functions; passing its methods directly would tie the draft to the first one.
  let wish = useCaseWish(page)
  /** By order: a sheet that was closed without an answer and is opened anew is still the same wish. */
  const wishes = new Map<string, typeof wish>()
  const draft = useDraft(nothingAsked, {
    pictures: [evidence],
    wish: { held: () => wish.held(), handOn: () => wish.handOn(), resume: (held) => wish.resume(held) },
  })
  const { form, takeAnswer, resumeDraft, endDraft } = draft
  const { submitting, submitOnce } = useSubmit(draft, (failure) => {
    tellRefusal(failure)
    showError(failure, '提交售后申请失败')
  })

  const step = ref<1 | 2 | 3>(1)
  const subOrderId = ref('')
  const eligibleItems = shallowRef<OrderItem[]>([])

  const {
    value: reasons,
    loading: reasonsLoading,
    /** Why there are none to choose from. */
    failure: reasonsError,
    reload: reloadReasons,
    reset: resetReasons,
  } = useAnswer(
    async () => {
      // Reads the type when the call is made, so the form must hold the new type before a reload
      // starts.
      const answer = await aftersaleApi.getAftersaleReasons(form.value.aftersaleType)
      // An empty list counts as a failure, so it comes out through reasonsError and not as an
      // answer with nothing in it.
      if (!answer.length) throw new Error()
      return answer
    },
    { logText: '[AfterSalesApply] 获取售后原因失败:' },
  )

  /** yuan; 0 until the server has said */
  const refundAmount = ref(0)
  const calculatingRefundAmount = ref(false)
  // Each trial gets its own check from start(). After cancel() that check fails, and an amount for
  // goods no longer chosen is dropped.
  const trials = newestWins()

  const isBusy = computed(() => calculatingRefundAmount.value || evidence.isBusy.value || submitting.value)

  // --- the goods

  const isSelected = (item: OrderItem) => form.value.selectedItemIds.includes(aftersaleItemId(item))
  // Built from eligibleItems, so an id left in the form by a draft or an older order state has no
  // effect once its item is not eligible.
  const selectedItems = computed(() => eligibleItems.value.filter(isSelected))
  const isAllSelected = computed(
    () => eligibleItems.value.length > 0 && selectedItems.value.length === eligibleItems.value.length,
  )
  // Masks 3 and 3 give 3, 3 and 1 give 0. With nothing selected, first is undefined and the result
  // is 0 too.
  const supportedTypes = computed(() => {
    const [first, ...others] = selectedItems.value.map(supportedAftersaleTypesOf)
    return first && others.every((types) => types === first) ? first : 0
  })
  // Bit 1 permits a refund alone, bit 2 a return with refund: mask 2 makes this false and the next
  // one true.
  const canApplyRefundOnly = computed(() => (supportedTypes.value & 1) > 0)
  const canApplyReturnRefund = computed(() => (supportedTypes.value & 2) > 0)

  function select(items: readonly OrderItem[]): void {
    form.value.selectedItemIds = items.map(aftersaleItemId)
    refundAmount.value = 0
  }
  function toggleItem(item: OrderItem): void {
    if (!aftersaleItemId(item) || isBusy.value) return
    // Removal compares objects, not ids, so the item passed in has to be the entry of
    // eligibleItems itself. It needs no type check, because taking an item away brings in no new
    // mask.
    if (isSelected(item)) return select(selectedItems.value.filter((one) => one !== item))
    const wanted = [...selectedItems.value, item]
    if (isSelectable(wanted)) select(wanted)
  }
  function toggleAll(): void {
    if (isBusy.value) return
    if (isAllSelected.value) select([])
    else if (isSelectable(eligibleItems.value)) select(eligibleItems.value)
  }

  function getSelectedItemQuantity(item: OrderItem): number {
    const most = availableAftersaleQuantity(item)
    // Without a choice the whole available quantity is meant. The clamp also fits an old choice to
    // a renewed order: 5 chosen with 3 left gives 3.
    const chosen = form.value.selectedItemQuantities[aftersaleItemId(item)] ?? most
    return Math.min(Math.max(chosen, 1), most)
  }
  function changeQuantity(item: OrderItem, by: 1 | -1): void {
    const id = aftersaleItemId(item)
    const quantity = getSelectedItemQuantity(item) + by
    if (!id || isBusy.value || quantity < 1 || quantity > availableAftersaleQuantity(item)) return
    // Replaces the record instead of writing into it: reset copies nothingAsked only one level
    // deep, so a write in place would change the defaults for the next order as well.
    form.value.selectedItemQuantities = { ...form.value.selectedItemQuantities, [id]: quantity }
    refundAmount.value = 0
  }

  // The trial, the final request and the comparison in renewItems share this list, so they agree
  // on clamped quantities.
  const requestedItems = () =>
    selectedItems.value.map((item) => ({ orderItemId: item.id, quantity: getSelectedItemQuantity(item) }))

  // --- how and why

  async function loadReasons(): Promise<void> {
    resetReasons()
    await reloadReasons()
  }

  // Drops the reason because reasons are fetched per type. The same type returns early and keeps
  // the reason, as when the buyer goes back to the goods and forward again. Loading the new
  // reasons is left to the caller.
  function changeType(type: AftersaleType): void {
    if (type === form.value.aftersaleType) return
    form.value.aftersaleType = type
    form.value.selectedReason = undefined
    refundAmount.value = 0
  }
  function setAftersaleType(type: AftersaleType): void {
    const isAllowed = type === 'REFUND_ONLY' ? canApplyRefundOnly.value : canApplyReturnRefund.value
    if (!isAllowed || type === form.value.aftersaleType || isBusy.value) return
    changeType(type)
    void loadReasons()
  }

  // True means that a valid amount for the current goods is stored; false keeps goToConfirmStep
  // from moving on. A second call during a running trial returns false without asking again.
  async function calculateRefundAmount(): Promise<boolean> {
    if (!subOrderId.value || !selectedItems.value.length || calculatingRefundAmount.value) return false
    const isNewest = trials.start()
    calculatingRefundAmount.value = true
    try {
      const asked = { subOrderId: subOrderId.value, items: requestedItems() }
      // A missing amount becomes -1 and fails the check below, while 0 is accepted as a real
      // answer.
      const { refundAmount: amount = -1 } = await aftersaleApi.calculateAftersaleRefundAmount(asked)
      if (!isNewest()) return false
      if (amount < 0) throw new Error('退款金额试算结果无效')
      // Rounds to two decimals: 12.346 becomes 1234.6, then 1235, then 12.35.
      refundAmount.value = Math.round(amount * 100) / 100
      return true
    } catch (failure) {
      // refused: the goods may be in the case of an earlier try
      const found = failure instanceof RefusedError ? await wish.find(toWanted()) : undefined
      // Checked a second time because looking for the earlier case was another wait, during which
      // the sheet may have been reset.
      if (!isNewest()) return false
      refundAmount.value = 0
      if (found) {
        endDraft()
        toast({ title: ASKED_BEFORE })
        onFound(found)
        return false
      }
      tellRefusal(failure)
      showError(failure, '退款金额试算失败')
      return false
    } finally {
      // A cancelled trial must leave the flag alone: whoever cancelled it has cleared it already,
      // and a newer trial may have set it again.
      if (isNewest()) calculatingRefundAmount.value = false
    }
  }

  // --- the way through

  function goToReasonStep(): boolean {
    if (!selectedItems.value.length) return refuse('请选择售后商品')
    if (!supportedTypes.value) return refuse('所选商品暂无可用售后方式')
    // Mask 1 forces the refund, mask 2 the return, and mask 3 leaves the buyer's type as it is.
    if (!canApplyReturnRefund.value) changeType('REFUND_ONLY')
    if (!canApplyRefundOnly.value) changeType('RETURN_REFUND')
    step.value = 2
    // Has to follow the type change, since toWanted reads the form. The reason is still sent as
    // empty here.
    wish.prepare(toWanted())
    void loadReasons()
    return true
  }

  async function goToConfirmStep(): Promise<boolean> {
    if (!form.value.selectedReason) return refuse('请选择售后原因')
    // Runs on every entry to step 3, because goBack sets the amount to 0 on leaving it.
    if (!(await calculateRefundAmount())) return false
    step.value = 3
    return true
  }

  function goBack(): void {
    if (isBusy.value || step.value === 1) return
    if (step.value === 3) refundAmount.value = 0
    step.value = step.value === 3 ? 2 : 1
  }

  /** Answers on their way are void from here on. */
  function reset(): void {
    // Cancelling comes before the flags are cleared, so that a late answer finds its check failed
    // and can't write into the emptied state.
    resetReasons()
    trials.cancel()
    step.value = 1
    subOrderId.value = ''
    eligibleItems.value = []
    form.value = { ...nothingAsked }
    takeAnswer(nothingAsked)
    refundAmount.value = 0
    for (const flag of [calculatingRefundAmount, submitting]) flag.value = false
    evidence.resetImages()
  }

  /** False when the order has nothing to ask for; the buyer has been told. */
  function initialize(order: AftersalesOrderSnapshot | undefined, initialType: AftersaleType): boolean {
    // Runs before the checks, so a refused order leaves an empty subOrderId, with which neither a
    // trial nor a submit goes out.
    reset()
    if (!order?.subOrderId) return refuse('子订单信息缺失，无法申请售后')
    const items = eligibleIn(order)
    if (!items.length) return refuse('当前订单暂无可售后商品')
    subOrderId.value = order.subOrderId
    eligibleItems.value = items
    const earlier = wishes.get(order.subOrderId)
    // An earlier wish is used again only while it still holds something; otherwise the order gets
    // a fresh one. This is settled before resumeDraft, whose hooks reach whatever wish is current.
    wish = earlier?.held() ? earlier : useCaseWish(page)
    if (wish === earlier) wish.reopen()
    wishes.set(order.subOrderId, wish)
    takeAnswer({ aftersaleType: initialType })
    // The key holds type and order, so a refund and a return begun for the same order keep
    // separate drafts.
    resumeDraft(`${initialType} of ${order.subOrderId}`)
    return true
  }

  /** The order as it is now: when less is left than was asked for, the buyer chooses again. */
  function renewItems(order: AftersalesOrderSnapshot): void {
    // Compares what would be requested before and after the new items arrive. With 3 chosen and 2
    // left the clamp changes the list and the buyer starts over; with 4 left nothing changes, and
    // step and amount stay.
    const asked = JSON.stringify(requestedItems())
    eligibleItems.value = eligibleIn(order)
    if (asked === JSON.stringify(requestedItems())) return
    trials.cancel()
    calculatingRefundAmount.value = false
    step.value = 1
    refundAmount.value = 0
  }

  function tellRefusal(failure: unknown): void {
    // Other failures, such as a lost connection, don't say that the order has changed, so they
    // trigger no refresh.
    if (!(failure instanceof RefusedError)) return
    notifyOrderDataChanged()
    onRefused()
  }

  function toWanted({ val, label }: AftersaleReason = { val: '', label: '' }): WantedCase {
    const { aftersaleType, reasonDesc } = form.value
    const request = {
      subOrderId: subOrderId.value,
      items: requestedItems(),
      aftersaleType,
      reason: val,
      reasonDesc: reasonDesc.trim(),
      evidenceUrls: evidence.objectKeys.value,
    }
    return { request, reasonLabel: label }
  }

  /** The buyer has been told what came of it. */
  async function submit(): Promise<AftersaleApplyResult | undefined> {
    // A running trial blocks submitting as well, since its amount isn't known yet.
    if (submitting.value || calculatingRefundAmount.value) return undefined
    const { selectedReason } = form.value
    if (!subOrderId.value || !selectedItems.value.length || !selectedReason) {
      toast({ title: '售后申请信息不完整' })
      return undefined
    }
    if (evidence.hasUnreadyImages.value) {
      toast({ title: '请重试或删除加载失败的凭证' })
      return undefined
    }
    return submitOnce(async () => {
      // isMine is false when the case was there already. The caller gets the result either way;
      // only the message differs.
      const { result, isMine } = await wish.make(toWanted(selectedReason))
      if (isMine) toast({ title: '申请成功', icon: 'success' })
      else toast({ title: ASKED_BEFORE })
      return result
    })
  }

  return {
    form,
    step,
    eligibleItems,
    selectedItems,
    isAllSelected,
    canApplyRefundOnly,
    canApplyReturnRefund,
    reasons,
    reasonsLoading,
    reasonsError,
    refundAmount,
    calculatingRefundAmount,
    submitting,
    isBusy,
    evidence,
    initialize,
    renewItems,
    reset,
    endDraft,
    isSelected,
    toggleItem,
    toggleAll,
    getSelectedItemQuantity,
    decreaseSelectedItemQuantity: (item: OrderItem) => changeQuantity(item, -1),
    increaseSelectedItemQuantity: (item: OrderItem) => changeQuantity(item, 1),
    loadReasons,
    setAftersaleType,
    // Ignored while busy, so the reason can't change under a running trial or submit. The amount
    // stays, because the trial request carries no reason.
    selectReason(reason: AftersaleReason): void {
      if (!isBusy.value) form.value.selectedReason = reason
    },
    goToReasonStep,
    calculateRefundAmount,
    goToConfirmStep,
    goBack,
    submit,
  }
}
