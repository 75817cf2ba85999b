/*
 * Takes a buyer from a tap on the cart or buy button to a cart line or the checkout. `start` notes
 * the purpose and either opens the choice or goes straight to `confirm`, which checks the kind,
 * fits the quantity and sends it. `isSubmitting` is shared by all steps and lets one submission
 * run at a time. The product and the chosen kind belong to the caller; a submission that fails
 * asks the caller to load the product anew.
 */
import { computed, ref, type Ref } from 'vue'
import { createCheckoutId, trackCommerceEvent } from '@/analytics'
import { showError } from '@/base/request/showError'
import { isSameId } from '@/base/values'
import { log } from '@/host/log'
import { onPageShow } from '@/host/pages'
import { toast } from '@/host/ui'
import { useUserStore } from '@/shared/account/userStore'
import { cartItemsOf } from '@/shared/cart/cartLines'
import { useCartStore } from '@/shared/cart/cartStore'
import { loadCartForPage } from '@/shared/cart/loadCart'
import { putIntoCart } from '@/shared/cart/putIntoCart'
import { useRepurchaseCheckout } from '@/shared/order/useRepurchaseCheckout'
import {
  getProductQuantityRule,
  getProductSkuCount,
  getSkuId,
  getSkuPrice,
  getSkuStock,
} from '@/shared/product/productFields'
import { isProductOnSale, type ProductDetail, type ProductSku } from '@/shared/product/products'
import { maxPurchasableQuantity, normalizeQuantity } from '@/shared/product/quantityRules'

type Purpose = 'cart' | 'buy'

/** From the choice of a kind and quantity into the cart, or straight to the order. `refresh` loads the product anew. */
export function usePurchase(
  product: Ref<ProductDetail | undefined>,
  selectedSkuId: Ref<string>,
  refresh: () => Promise<unknown>,
) {
  const user = useUserStore()
  const cart = useCartStore()
  const { prepareRepurchaseAndNavigate } = useRepurchaseCheckout()

  const purpose = ref<Purpose>('cart')
  const isChoosing = ref(false)
  const isSubmitting = ref(false)
  const quantity = ref(1)
  const rule = computed(() => getProductQuantityRule(product.value))

  // 0 means that this kind cannot be bought at all; both `start` and `confirm` turn it away then.
  const mostOf = (sku: ProductSku | undefined) => maxPurchasableQuantity(getSkuStock(sku), rule.value)

  async function refreshCart() {
    // A visitor has no cart on the server, so the count of an earlier login is cleared.
    if (!user.isLoggedIn) return cart.clearCart()
    try {
      await loadCartForPage()
    } catch (failure) {
      // Only logged: the count is a side matter and should not disturb the page with a message.
      log('error', '[商品详情] 获取购物车角标失败:', failure)
    }
  }
  onPageShow(() => refreshCart())

  function selectSku(skuId: string) {
    const sku = product.value?.skus.find((one) => getSkuId(one) === skuId)
    if (!sku) return
    selectedSkuId.value = skuId
    // The quantity already entered is fitted to the new kind. If nothing can be bought of it, the
    // minimum is shown instead of 0.
    quantity.value = normalizeQuantity(quantity.value, rule.value, getSkuStock(sku)).quantity || rule.value.minQuantity
  }

  /** A product of one kind that is sold by the piece needs no choice to be bought at once. */
  function start(wanted: Purpose) {
    if (isSubmitting.value) return
    if (!isProductOnSale(product.value?.status)) return toast({ title: '商品已下架' })
    // Has to be set before `confirm` is called below, which reads it to decide between cart and
    // order.
    purpose.value = wanted
    const [sku] = product.value?.skus ?? []
    // The count comes from the product and not from the length of its list. Without a kind in the
    // list the choice opens.
    if (wanted === 'buy' && sku && getProductSkuCount(product.value) === 1) {
      if (!mostOf(sku)) return toast({ title: '库存不足起批量' })
      const { minQuantity, stepQuantity } = rule.value
      quantity.value = minQuantity
      selectedSkuId.value = getSkuId(sku)
      // Not awaited, yet a second tap is stopped: `confirm` sets `isSubmitting` before it first
      // waits.
      if (minQuantity === 1 && stepQuantity === 1) return void confirm({ skuId: getSkuId(sku), quantity: 1 })
    }
    isChoosing.value = true
  }

  async function confirm(chosen: { skuId: string; quantity: number }) {
    if (isSubmitting.value) return
    // Kept for the whole call, since a refresh may put another product into the ref meanwhile.
    const of = product.value
    const sku = of?.skus.find((one) => getSkuId(one) === chosen.skuId)
    // Checked again because the choice may come without a kind, or the stock may have changed
    // since it opened.
    if (!of || !sku || !mostOf(sku)) return toast({ title: '请选择库存满足起批量的规格' })
    selectedSkuId.value = chosen.skuId
    // With a minimum of 5 and steps of 2, 6 becomes 7. This has to precede the line below and
    // `addChosen`, which both take their quantity from the ref.
    quantity.value = normalizeQuantity(chosen.quantity, rule.value, getSkuStock(sku)).quantity
    isSubmitting.value = true
    const line = { skuId: chosen.skuId, quantity: quantity.value }
    const isDone = await (purpose.value === 'cart'
      ? addChosen(of, sku)
      : prepareRepurchaseAndNavigate([line], createCheckoutId()))
    // Not awaited, so the choice closes without waiting for the new product.
    if (!isDone) void refresh() // it may be off sale by now, or sold out
    isChoosing.value = false
    isSubmitting.value = false
  }

  // A failure is shown here and returned as false, not thrown, so that `confirm` goes on to clear
  // `isSubmitting`.
  async function addChosen(of: ProductDetail, sku: ProductSku): Promise<boolean> {
    const line = { skuId: getSkuId(sku), quantity: quantity.value }
    try {
      const result = await putIntoCart(line)
      // The new line is looked up only for its id in the tracking; without a snapshot the id is
      // undefined and adding still counts as done.
      const added = cartItemsOf(result?.cartSnapshot?.groups ?? []).find(
        (item) => isSameId(item.skuId, line.skuId) && isSameId(item.spuId, of.id),
      )
      trackCommerceEvent('add_to_cart', {
        product_id: of.id,
        sku_id: line.skuId,
        cart_item_id: added?.id,
        quantity: line.quantity,
        price: getSkuPrice(sku),
      })
      toast({ title: '已加入购物车' })
      return true
    } catch (failure) {
      showError(failure, '加入购物车失败')
      return false
    }
  }

  return {
    purpose,
    isChoosing,
    isSubmitting,
    quantity,
    rule,
    cartCount: computed(() => cart.itemCount),
    selectSku,
    start,
    confirm,
    stopChoosing() {
      // While a submission runs the choice stays open; `confirm` closes it at the end.
      if (!isSubmitting.value) isChoosing.value = false
    },
  }
}
