import { ref } from 'vue'
import { openPage } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import type { PageQuery } from '@/base/pagePath'
import { showError, showNotice } from '@/base/request/showError'
import { log } from '@/host/log'
import { useUserStore } from '@/shared/account/userStore'
import type { Address } from '@/shared/address/address'
import { pickFirstValidAddress } from '@/shared/address/savedAddress'
import { refreshShippingAddresses } from '@/shared/address/shippingAddresses'
import type { CheckoutPreview, CheckoutSource } from './checkout'
import { addressIdOf } from './checkoutHandOff'
import { hasUnavailableCheckoutParts, mergeCheckoutUnavailableMessage } from './checkoutUnavailable'
import { orderApi } from './orders'

interface Preparation {
  source: CheckoutSource
  /** of the order confirmation */
  query: PageQuery
  /** `address` is the saved one it was priced for */
  handOver: (priced: { address: Address | null; preview: CheckoutPreview }) => void
}

/** The step before the order confirmation: lets the server price the lines for the address they would go to. */
export function useCheckoutPreparation(logTag: string) {
  const page = useOwnPage()
  const isPreparing = ref(false)

  /** True when the confirmation was opened. What comes after the buyer has left the page or logged out is dropped. */
  async function prepareAndNavigate({ source, query, handOver }: Preparation): Promise<boolean> {
    isPreparing.value = true
    try {
      const defaultAddress = await refreshShippingAddresses()
      if (!page.isOnTop()) return false
      const address = pickFirstValidAddress(useUserStore().currentAddress, defaultAddress)
      const request = address ? { ...source, addressId: addressIdOf(address) } : source
      const preview = await orderApi.checkoutPreview(request, { needToast: false })
      if (!page.isOnTop()) return false
      // without an address the confirmation asks for one, and only then can say what is deliverable
      if (address && hasUnavailableCheckoutParts(preview)) {
        showNotice('无法结算', mergeCheckoutUnavailableMessage(preview))
        return false
      }
      handOver({ address, preview })
      await openPage('/pages/order/confirm', query)
      return true
    } catch (failure) {
      log('error', `[${logTag}] 结算预览失败:`, failure)
      if (page.isOnTop()) showError(failure, '结算失败，请稍后重试', '无法结算')
      return false
    } finally {
      isPreparing.value = false
    }
  }

  return { isPreparing, prepareAndNavigate }
}
