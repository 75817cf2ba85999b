import { computed, ref, watch } from 'vue'
import { createCheckoutId } from '@/analytics'
import { formatItemPrice } from '@/base/format'
import { sameLogin, waitBriefly } from '@/base/lateAnswers'
import { isHandledAuthError } from '@/base/login/authError'
import { goBack, openPage } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { readStorage, removeStorage } from '@/base/storage'
import { ORDER_CONFIRM_ADDRESS_KEY } from '@/base/storageKeys'
import { decodeText } from '@/host/decodeText'
import { log } from '@/host/log'
import { onPageLoad, onPageShow, onPageUnload } from '@/host/pages'
import { toast } from '@/host/ui'
import { useUserStore } from '@/shared/account/userStore'
import type { Address } from '@/shared/address/address'
import { hasValidAddressId, pickFirstValidAddress } from '@/shared/address/savedAddress'
import { missingAddressText, refreshShippingAddresses } from '@/shared/address/shippingAddresses'
import { reloadCart } from '@/shared/cart/reloadCart'
import { orderConfirmAccessors, type CheckoutGroup, type CheckoutSource } from '@/shared/order/checkout'
import { addressIdOf, takeCartCheckout, takeRepurchaseCheckout } from '@/shared/order/checkoutHandOff'
import {
  findOpenCheckout,
  keepOpenCheckout,
  leaveOpenCheckout,
  takeInterruptedChoices,
  type OpenCheckout,
} from '@/shared/order/openCheckouts'
import { askAboutEarlierOrder } from '@/shared/order/submissions'
import { useCheckoutCoupons } from './useCheckoutCoupons'
import { isSamePlace, useCheckoutPrice } from './useCheckoutPrice'
import { useOrderSubmission } from './useOrderSubmission'

interface InputEvent {
  detail?: { value?: string }
  target?: { value?: string } | null
}

const { getGroupKey } = orderConfirmAccessors
const NOTHING_CHOSEN = '未找到已选商品，请重新结算'
const LEAVE_DELAY = 800

/** One priced checkout on its way to an order. */
export function useOrderConfirm() {
  const page = useOwnPage()
  const user = useUserStore()
  const price = useCheckoutPrice(page)
  const { currentAddress, orderGroups, hasGoods, source } = price

  let checkoutId = ''
  const submission = useOrderSubmission(page, price, () => checkoutId)
  const { isSubmitting, isRedirectingToPayment, forgetRequest } = submission
  const isFree = () => !isSubmitting.value && !isRedirectingToPayment.value
  const coupons = useCheckoutCoupons(page, price, { isFree, onApplied: forgetRequest })

  const isLoading = ref(false)
  /** the buyer has come back to a page whose order is made */
  const isDone = ref(false)
  /** from the tap to the return: an order sent meanwhile would go to the address that the buyer is about to change */
  let isChoosingAddress = false
  /** the store's list is the server's, so an address that it lacks is gone; a login that ends empties it */
  let isAddressListLoaded = () => false

  /** where the goods went before the page was opened anew, until the address book tells the address */
  let earlierAddress: Address | null = null
  const isAddressPicked = ref(false)

  /** A reload or an ended login has taken the page away, and the same buyer is back. */
  function resumeCheckout(earlier: OpenCheckout): void {
    source.value = earlier.source
    price.shopRemarks.value = earlier.remarks ?? {}
    price.coupon.value = earlier.coupon ?? {}
    submission.submitRequestId.value = earlier.requestId ?? ''
    earlierAddress = earlier.address ?? null
    isAddressPicked.value = earlier.isAddressPicked ?? false
  }

  const chosen = computed((): OpenCheckout => ({
    source: source.value,
    address: currentAddress.value ?? earlierAddress,
    isAddressPicked: isAddressPicked.value,
    remarks: price.shopRemarks.value,
    coupon: price.coupon.value,
    requestId: submission.submitRequestId.value,
    isOrdered: isRedirectingToPayment.value,
  }))
  watch(chosen, (now) => hasGoods.value && keepOpenCheckout(checkoutId, now))

  onPageLoad((query) => {
    checkoutId = query.checkoutId || createCheckoutId()
    const earlier = findOpenCheckout(checkoutId)
    if (earlier?.isOrdered) leave('订单已提交，请在“我的订单”中查看')
    else if (earlier) resumeCheckout(earlier)
    else if (query.checkoutMode === 'repurchase') leave('结算信息已失效，请重新操作')
    else {
      // encoded twice by some links
      const ids = decodeText(query.cartItemIds ?? '')
        .split(',')
        .map((id) => id.trim())
      const fromCart: CheckoutSource = { source: 1, cartItemIds: [...new Set(ids.filter(Boolean))] }
      resumeCheckout({ ...takeInterruptedChoices(fromCart), source: fromCart })
      if (!hasGoods.value) leave(NOTHING_CHOSEN)
    }
  })
  onPageUnload(() => leaveOpenCheckout(checkoutId))

  function leave(reason: string): void {
    toast({ title: reason })
    page.later(LEAVE_DELAY, () => void goBack())
  }

  /** The goods have left the cart: ordered already, perhaps by a request whose answer was lost, or removed elsewhere. */
  const isEmpty = computed(() => price.preview.value !== undefined && !orderGroups.value.length)
  watch(isEmpty, async (empty) => {
    if (!empty) return
    void reloadCart() // it may still show them, and would only lead back here
    const goods = source.value.source === 1 ? source.value.cartItemIds : []
    const choice = await askAboutEarlierOrder({ goods }, '返回')
    if (choice === 'none') leave(NOTHING_CHOSEN)
    else if (choice !== 'orders' && page.isOnTop()) void goBack()
  })

  function chooseAddress(address: Address | null): boolean {
    if (!address || !hasValidAddressId(address)) return false
    currentAddress.value = address
    isAddressPicked.value = true
    earlierAddress = null
    forgetRequest()
    return true
  }

  /** The address book may have changed the address, or lost it. */
  function followAddressBook(): void {
    const address = currentAddress.value ?? earlierAddress
    const id = addressIdOf(address)
    const listed = user.addressList.find((one) => one.addressId === id)
    if (earlierAddress && !listed && !isAddressListLoaded()) return
    earlierAddress = null
    const isGone = isAddressListLoaded() && user.isAddressGone(id)
    currentAddress.value = pickFirstValidAddress(
      listed ?? (isGone ? null : address),
      user.currentAddress,
      user.defaultAddress,
    )
    isAddressPicked.value &&= addressIdOf(currentAddress.value) === id
    if (!isSamePlace(address, currentAddress.value)) forgetRequest() // what was sent before went elsewhere
  }

  onPageShow(() => {
    isChoosingAddress = false
    isDone.value = isRedirectingToPayment.value && !submission.takeNextStep()
    const chosen = readStorage<Address>(ORDER_CONFIRM_ADDRESS_KEY)
    removeStorage(ORDER_CONFIRM_ADDRESS_KEY)
    if (!isFree()) return
    followAddressBook()
    const isChosen = chooseAddress(chosen)
    if (!orderGroups.value.length) {
      if (hasGoods.value) void loadCheckout()
    } else if (isChosen || !price.isPricedForAddress()) {
      forgetRequest()
      void price.previewCheckout()
    }
  })

  /** The page before has just priced the same goods for the same address, but knows of no coupon that was chosen here. */
  function takeCachedPreview() {
    if (price.coupon.value.couponSelectionMode) return undefined
    return source.value.source === 1
      ? takeCartCheckout(source.value.cartItemIds, currentAddress.value)
      : takeRepurchaseCheckout(checkoutId, currentAddress.value)
  }

  function takeOverPrice(): boolean {
    const cached = takeCachedPreview()
    if (cached) price.takeOver(cached)
    return cached !== undefined
  }

  async function loadCheckout(): Promise<void> {
    if (isLoading.value) return
    isLoading.value = true
    const before = currentAddress.value
    const isSameLogin = sameLogin()
    try {
      // the goods stand there while the address book is asked whether they still go to the same place
      const isShown = hasValidAddressId(before) && takeOverPrice()
      await refreshShippingAddresses()
      isAddressListLoaded = isSameLogin
      // one chosen meanwhile may be newer than the list
      if (currentAddress.value === before) followAddressBook()
      const isPriced = isShown ? price.isPricedForAddress() : takeOverPrice()
      if (!isPriced) await price.previewCheckout({ isFirst: !isShown })
    } catch (failure) {
      log('error', '[OrderConfirm] 加载订单数据失败:', failure)
      price.priceFailure.value = failure
    } finally {
      isLoading.value = false
    }
  }

  async function handleSelectAddress(): Promise<void> {
    if (!isFree() || isChoosingAddress) return
    isChoosingAddress = true
    await openPage('/pages/user/address', { select: 1, from: 'orderConfirm' }, { selectAddress: chooseAddress })
    if (page.isOnTop()) isChoosingAddress = false // it did not open
  }

  /** Remarks cost nothing: the next price and the order carry them. */
  function handleGroupRemarkInput(group: CheckoutGroup, event: InputEvent): void {
    if (!isFree()) return
    const remark = event.detail?.value ?? event.target?.value ?? ''
    price.shopRemarks.value = { ...price.shopRemarks.value, [getGroupKey(group)]: remark }
    forgetRequest()
  }

  /**
   * Another phone may have edited the address, or deleted it. Then the buyer sees where the goods would go now, and for
   * what price, before he taps again.
   */
  async function isAddressAsShown(): Promise<boolean> {
    try {
      await waitBriefly(refreshShippingAddresses())
    } catch (failure) {
      if (isHandledAuthError(failure)) return false
    }
    if (!page.isOnTop()) return false
    followAddressBook()
    if (price.isPricedForAddress()) return true
    forgetRequest()
    toast({ title: '收货地址有变化，请核对后再支付' })
    void price.previewCheckout()
    return false
  }

  async function handleSubmit(): Promise<void> {
    if (submission.isHeldUp.value) return void submission.takeNextStep()
    if (isLoading.value || !isFree() || coupons.isCouponPreviewing.value || isChoosingAddress) return
    if (!hasValidAddressId(currentAddress.value)) return toast({ title: '请选择收货地址' })
    if (!price.previewReady.value || !orderGroups.value.length) return
    if (!hasGoods.value) return toast({ title: NOTHING_CHOSEN })
    await submission.submitOrder(isAddressAsShown)
  }

  return {
    isLoading,
    isSubmitting,
    isRedirectingToPayment,
    isDone,
    /** false: the page only says goodbye */
    hasGoods,
    isEmpty,
    isPricing: price.isPricing,
    priceFailure: price.priceFailure,
    isUnavailable: price.isUnavailable,
    currentAddress,
    missingAddress: computed(() => missingAddressText('选择您的收货物地址')),
    orderGroups,
    productTotal: price.productTotal,
    activityDiscount: price.activityDiscount,
    shippingFee: price.shippingFee,
    payAmount: price.payAmount,
    canSubmit: computed(
      () =>
        submission.isHeldUp.value ||
        (!isLoading.value &&
          isFree() &&
          !coupons.isCouponPreviewing.value &&
          price.previewReady.value &&
          hasValidAddressId(currentAddress.value) &&
          orderGroups.value.length > 0),
    ),
    canSelectAddress: computed(isFree),
    canEditRemark: computed(isFree),
    ...coupons,
    ...orderConfirmAccessors,
    getGroupRemark: price.getGroupRemark,
    formatItemPrice,
    loadCheckout,
    handleSelectAddress,
    handleGroupRemarkInput,
    handleSubmit,
  }
}
