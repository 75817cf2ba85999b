import { toast } from '@/host/ui'
import type { CheckoutLine } from './checkout'
import { handOverRepurchaseCheckout } from './checkoutHandOff'
import { useCheckoutPreparation } from './useCheckoutPreparation'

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
  const { isPreparing, prepareAndNavigate } = useCheckoutPreparation('RepurchaseCheckout')

  /** True when the order confirmation has opened. */
  async function prepareRepurchaseAndNavigate(
    wanted: readonly Wanted[] | null | undefined,
    checkoutId?: string,
  ): Promise<boolean> {
    if (isPreparing.value) return false
    const items = toCheckoutLines(wanted)
    if (!items.length) {
      toast({ title: '订单商品信息缺失，暂时无法再次购买' })
      return false
    }
    return prepareAndNavigate({
      source: { source: 2, items },
      query: { checkoutMode: 'repurchase', checkoutId },
      handOver: (priced) => handOverRepurchaseCheckout({ items, ...priced }),
    })
  }

  return { isPreparingRepurchase: isPreparing, prepareRepurchaseAndNavigate }
}
