import { computed, ref, shallowRef } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { isHandledAuthError } from '@/base/login/authError'
import { goBack } from '@/base/navigation/router'
import type { OwnPage } from '@/base/navigation/useOwnPage'
import { UnansweredError } from '@/base/request/request'
import { log } from '@/host/log'
import { modal, toast } from '@/host/ui'
import type { Address } from '@/shared/address/address'
import { hasValidAddressId, pickFirstValidAddress } from '@/shared/address/savedAddress'
import {
  buildCouponSelectionParams,
  orderConfirmAccessors,
  type CheckoutGroup,
  type CheckoutPreview,
  type CheckoutPreviewRequest,
  type CheckoutSource,
  type CouponSelection,
} from '@/shared/order/checkout'
import { hasUnavailableCheckoutParts, mergeCheckoutUnavailableMessage } from '@/shared/order/checkoutUnavailable'
import { orderApi } from '@/shared/order/orders'

interface PriceOptions {
  /** what the buyer tries out; the held choice without it. Its answer is only returned, not applied. */
  trial?: CouponSelection
  /** the page has nothing to show without this price */
  isFirst?: boolean
  onError?(failure: unknown): void
}

const { getGroupKey, getGroupSupplierName } = orderConfirmAccessors

/** Whether a price made for one address holds for the other: an edited address keeps its id. */
export function isSamePlace(a: Address | null, b: Address | null): boolean {
  const placeOf = (address: Address | null) => JSON.stringify({ ...address, isDefault: undefined })
  return a === b || placeOf(a) === placeOf(b)
}

/** What is bought, where it goes, and what the server asks for it. */
export function useCheckoutPrice(page: OwnPage) {
  const source = shallowRef<CheckoutSource>({ source: 1, cartItemIds: [] })
  const currentAddress = shallowRef<Address | null>(null)
  const shopRemarks = ref<Record<string, string>>({})
  const preview = shallowRef<CheckoutPreview>()
  /** the preview is what an order would cost now */
  const previewReady = ref(false)
  const isPricing = ref(false)
  /** why there is no price */
  const priceFailure = shallowRef<unknown>()
  /** the goods can't be sent to the current address */
  const isUnavailable = ref(false)

  const hasGoods = computed(
    () => (source.value.source === 1 ? source.value.cartItemIds : source.value.items).length > 0,
  )
  const orderGroups = computed(() => preview.value?.groups ?? [])
  const selectedCouponId = computed(() => preview.value?.userCouponId ?? '')
  const amount = (key: 'itemAmount' | 'activityAmount' | 'freightAmount' | 'payableAmount') =>
    computed(() => preview.value?.[key] ?? 0)

  const getGroupRemark = (group: CheckoutGroup) => shopRemarks.value[getGroupKey(group)] ?? ''

  function joinShopRemarks(): string | undefined {
    const remarks = orderGroups.value.map((group) => {
      const remark = getGroupRemark(group).trim()
      return remark && `${getGroupSupplierName(group)}：${remark}`
    })
    return remarks.filter(Boolean).join('；') || undefined
  }

  /** What a preview and an order both ask for. */
  function checkoutRequest(coupon: CouponSelection): CheckoutPreviewRequest {
    const address = pickFirstValidAddress(currentAddress.value)
    const remark = joinShopRemarks()
    return { ...source.value, ...(address && { addressId: address.addressId }), ...coupon, ...(remark && { remark }) }
  }

  /** What the buyer has chosen. It lies beside the price, as the remarks do: a price that fails takes no choice along. */
  const coupon = shallowRef<CouponSelection>({})
  /** the server would not price the coupon that the buyer has picked */
  let isCouponDropped = false

  function applyPreview(answer: CheckoutPreview): void {
    preview.value = answer
    previewReady.value = true
    isUnavailable.value = false
    coupon.value = buildCouponSelectionParams(answer.couponSelectionMode, answer.userCouponId)
    if (isCouponDropped && page.isOnTop()) toast({ title: '优惠券已改为“未使用”，可重新选择' })
    isCouponDropped = false
  }

  /** The picked coupon may be the reason, and without a price there is no sheet to choose another one. */
  function dropRefusedCoupon(failure: unknown): void {
    const isRefused = !(failure instanceof UnansweredError) && !isHandledAuthError(failure)
    if (!isRefused || coupon.value.couponSelectionMode !== 2) return
    coupon.value = { couponSelectionMode: 3 }
    isCouponDropped = true
  }

  const prices = newestWins()
  let pricedFor: Address | null = null
  /** the newest answer to a trial */
  let offer: CheckoutPreview | undefined

  /** False when another price has been asked for since. */
  function acceptTrial(trial: CheckoutPreview): boolean {
    const stands = trial === offer
    if (stands) applyPreview(trial)
    return stands
  }

  /** An answer to what was only tried out counts no more, and the order need not wait for it. */
  function dropTrial(): void {
    prices.start()
    offer = undefined
    isPricing.value = false
  }

  /** Asks for the price. Only the newest question's answer counts, and only for the address that is then the current one. */
  async function previewCheckout({ trial, isFirst, onError }: PriceOptions = {}): Promise<CheckoutPreview | undefined> {
    if (!hasGoods.value) {
      preview.value = undefined
      previewReady.value = false
      return undefined
    }
    const isNewest = prices.start()
    isPricing.value = true
    offer = undefined
    if (!trial) {
      previewReady.value = false
      isUnavailable.value = false
    }
    try {
      let answer: CheckoutPreview
      do {
        pricedFor = currentAddress.value
        answer = await orderApi.checkoutPreview(checkoutRequest(trial ?? coupon.value), { needToast: false })
        if (!isNewest()) return undefined
      } while (!isSamePlace(pricedFor, currentAddress.value))

      if (hasValidAddressId(pricedFor) && hasUnavailableCheckoutParts(answer)) {
        if (!trial) isUnavailable.value = true // a coupon that is only tried out says nothing of the order itself
        await tellUnavailable(answer, isFirst)
        return undefined
      }
      if (trial) offer = answer
      else applyPreview(answer)
      return answer
    } catch (failure) {
      if (!isNewest()) return undefined
      log('error', '[OrderConfirm] 结算预览失败:', failure)
      if (!trial) {
        preview.value = undefined
        priceFailure.value = failure
        dropRefusedCoupon(failure)
      }
      if (page.isOnTop()) onError?.(failure)
      return undefined
    } finally {
      if (isNewest()) isPricing.value = false
    }
  }

  async function tellUnavailable(answer: CheckoutPreview, leaves = false): Promise<void> {
    if (!page.isOnTop()) return
    const content = mergeCheckoutUnavailableMessage(answer)
    await modal({ title: '无法结算', content, showCancel: false, confirmText: '知道了' }).catch(() => {})
    if (leaves && page.isOnTop()) await goBack()
  }

  return {
    source,
    currentAddress,
    shopRemarks,
    coupon,
    preview,
    previewReady,
    isPricing,
    priceFailure,
    isUnavailable,
    hasGoods,
    orderGroups,
    selectedCouponId,
    productTotal: amount('itemAmount'),
    activityDiscount: amount('activityAmount'),
    shippingFee: amount('freightAmount'),
    payAmount: amount('payableAmount'),
    getGroupRemark,
    checkoutRequest,
    previewCheckout,
    /** Takes a price that another page has just asked for, for the same address. */
    takeOver(priced: CheckoutPreview): void {
      pricedFor = currentAddress.value
      applyPreview(priced)
    },
    acceptTrial,
    dropTrial,
    /** False when the newest price was asked for another address than the current one. */
    isPricedForAddress: () => isSamePlace(pricedFor, currentAddress.value),
  }
}
export type CheckoutPrice = ReturnType<typeof useCheckoutPrice>
