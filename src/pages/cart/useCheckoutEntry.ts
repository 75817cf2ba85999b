import { toast } from '@/host/ui'
import { handOverCartCheckout } from '@/shared/order/checkoutHandOff'
import { useCheckoutPreparation } from '@/shared/order/useCheckoutPreparation'

/** From the ticked lines of the cart to the order confirmation, with a price that it need not ask for again. */
export function useCheckoutEntry() {
  const { isPreparing, prepareAndNavigate } = useCheckoutPreparation('CheckoutEntry')

  async function prepareCheckoutAndNavigate(lineIds: readonly string[], checkoutId?: string): Promise<boolean> {
    if (isPreparing.value) return false
    const cartItemIds = [...new Set(lineIds)].filter(Boolean)
    if (!cartItemIds.length) {
      toast({ title: '请选择结算商品' })
      return false
    }
    return prepareAndNavigate({
      source: { source: 1, cartItemIds },
      query: { cartItemIds: cartItemIds.join(), checkoutId },
      handOver: (priced) => handOverCartCheckout({ cartItemIds, ...priced }),
    })
  }

  return { isPreparingCheckout: isPreparing, prepareCheckoutAndNavigate }
}
