import { toast } from '@/host/ui'
import type { CheckoutLine } from './checkout'
import { handOverRepurchaseCheckout } from './checkoutHandOff'
import { useCheckoutPreparation } from './useCheckoutPreparation'

const toCheckoutLines = (items: readonly CheckoutLine[]): CheckoutLine[] =>
  items
    .map(({ skuId, quantity }) => ({ skuId, quantity: Math.floor(quantity) }))
    .filter(({ skuId, quantity }) => skuId && quantity >= 1)

/** Buys goods at once, without the cart: from a product's page, or all of an earlier order again. */
export function useRepurchaseCheckout() {
  const { isPreparing, prepareAndNavigate } = useCheckoutPreparation('RepurchaseCheckout')

  /** True when the order confirmation has opened. */
  async function prepareRepurchaseAndNavigate(wanted: readonly CheckoutLine[], checkoutId: string): Promise<boolean> {
    if (isPreparing.value) return false
    const items = toCheckoutLines(wanted)
    if (!items.length) {
      toast({ title: '订单商品信息缺失，暂时无法再次购买' })
      return false
    }
    return prepareAndNavigate({
      source: { source: 2, items },
      query: { checkoutMode: 'repurchase', checkoutId },
      handOver: (priced) => handOverRepurchaseCheckout(items, { checkoutId, ...priced }),
    })
  }

  return { isPreparingRepurchase: isPreparing, prepareRepurchaseAndNavigate }
}
