import { ref } from 'vue'
import type { CheckoutLine } from '@/api/checkout'
import { orderApi } from '@/api/orders'
import { log } from '@/host/log'
import { modal, toast } from '@/host/ui'
import { useUserStore } from '@/stores/user'
import { handOverRepurchaseCheckout } from '@/utils/checkoutHandOff'
import { hasUnavailableCheckoutParts, mergeCheckoutUnavailableMessage } from '@/utils/checkoutUnavailable'
import { openPage } from '@/utils/router'
import { pickFirstValidAddress } from '@/utils/savedAddress'
import { refreshShippingAddresses } from '@/utils/shippingAddresses'
import { showError } from '@/utils/showError'
import { useOwnPage } from './useOwnPage'

/** Lines of an order, or what a product page has chosen. */
type Wanted = { skuId?: unknown; quantity?: unknown }

function toCheckoutLines(items: readonly Wanted[] | null | undefined): CheckoutLine[] {
  return (Array.isArray(items) ? items : []).flatMap(({ skuId, quantity }: Wanted) => {
    const whole = Math.floor(Number(quantity))
    const isMissing = skuId === null || skuId === undefined || skuId === ''
    return isMissing || !Number.isFinite(whole) || whole < 1 ? [] : { skuId: String(skuId), quantity: whole }
  })
}

/** Buys goods at once, without the cart: from a product's page, or all of an earlier order again. */
export function useRepurchaseCheckout() {
  const page = useOwnPage()
  const isPreparingRepurchase = ref(false)

  /** True when the order confirmation has opened. */
  async function prepareRepurchaseAndNavigate(
    wanted: readonly Wanted[] | null | undefined,
    checkoutId?: string,
  ): Promise<boolean> {
    if (isPreparingRepurchase.value) return false
    const items = toCheckoutLines(wanted)
    if (!items.length) {
      toast({ title: '订单商品信息缺失，暂时无法再次购买' })
      return false
    }
    isPreparingRepurchase.value = true
    try {
      const defaultAddress = await refreshShippingAddresses()
      const address = pickFirstValidAddress(useUserStore().currentAddress, defaultAddress)
      const preview = await orderApi.checkoutPreview(
        { source: 2, items, ...(address && { addressId: address.addressId }) },
        { needToast: false },
      )
      if (!page.isOnTop()) return false
      if (address && hasUnavailableCheckoutParts(preview)) {
        const content = mergeCheckoutUnavailableMessage(preview)
        await modal({ title: '无法结算', content, showCancel: false, confirmText: '知道了' })
        return false
      }
      handOverRepurchaseCheckout({ items, address, preview })
      await openPage('/pages/order/confirm', { checkoutMode: 'repurchase', checkoutId })
      return true
    } catch (failure) {
      log('error', '[RepurchaseCheckout] 结算预览失败:', failure)
      if (page.isOnTop()) showError(failure, '结算失败，请稍后重试', '无法结算')
      return false
    } finally {
      isPreparingRepurchase.value = false
    }
  }

  return { isPreparingRepurchase, prepareRepurchaseAndNavigate }
}
