/*
 * Turns a tap on a product card into pieces in the cart. `handleCartAction` loads the product and
 * the cart side by side, then either adds the next amount directly or fills the popup's state,
 * which `handleSkuConfirm` later reads. Both ways meet in `add`, which changes the cart first and
 * then tells `onAdded`. `addingToCart` is shared by them as a lock: while it is set, further taps
 * and confirmations are dropped and the popup can't be closed by hand.
 */
import { storeToRefs } from 'pinia'
import { ref, shallowRef } from 'vue'
import { DroppedError } from '@/base/request/droppedError'
import { showError } from '@/base/request/showError'
import { useSlowSign } from '@/base/useSlowSign'
import { now, timeSince } from '@/host/clock'
import { fetchForTap } from '@/host/fetchedLater'
import { fetchQuietly } from '@/host/fetchQuietly'
import { firstScreen } from '@/host/firstPicture'
import { log } from '@/host/log'
import { onPageHide } from '@/host/pages'
import { toast } from '@/host/ui'
import {
  getProductQuantityRule,
  getProductUnit,
  getSkuId,
  getSkuStock,
  toProductId,
} from '@/shared/product/productFields'
import { fetchProductDetail, type ProductDetail, type ProductSku, type ProductSummary } from '@/shared/product/products'
import { maxPurchasableQuantity, normalizeQuantity } from '@/shared/product/quantityRules'
import { useCartStore } from './cartStore'

export interface AddedToCart {
  /** as the card had it */
  product: ProductSummary
  skuId: string
  /**
   * Pieces added by this one action, not the number the cart holds afterwards.
   */
  quantity: number
  source: 'direct' | 'selector'
  event: Event
}

/** Needed for a tap: by then it has come after the first page. */
const wayIntoCart = () => fetchForTap(() => import('./putIntoCart'))

/** Taps that follow each other faster are one wish, however soon the cart answers. */
const ONE_WISH = 400

/**
 * The cart control of a page's product cards. It asks for the product anew at every tap: the list may be old. A
 * product of one kind goes straight into the cart, for the others the page's `SkuSelectorPopup` opens.
 */
export function useProductCartAction({ onAdded }: { onAdded?(added: AddedToCart): unknown } = {}) {
  const cart = useCartStore()
  const signWhenSlow = useSlowSign()
  // Fetches the cart code ahead, once the first screen is done, so that a tap rarely has to wait
  // for it.
  void firstScreen().then(() => fetchQuietly(() => import('./putIntoCart')))

  const selectedProduct = shallowRef<ProductDetail>()
  const selectedSkuId = ref('')
  const quantity = ref(1)
  const showSkuPopup = ref(false)
  const addingToCart = ref(false)
  // The card and tap that opened the popup, kept for `onAdded`; without them a confirmation does
  // nothing.
  let card: { product: ProductSummary; event: Event } | undefined

  let lastTap = { id: '', at: -Infinity }
  function repeatsTap(id: string): boolean {
    const isRepeated = lastTap.id === id && timeSince(lastTap.at) < ONE_WISH
    // Repeated taps renew the time too, so a steady burst stays one wish however long it lasts.
    lastTap = { id, at: now() }
    return isRepeated
  }

  let isPageLeft = false
  onPageHide(() => (isPageLeft = true))

  /** `event` is the tap, where there was one just now. */
  async function handleCartAction(product: ProductSummary, event = new Event('click')): Promise<void> {
    const id = toProductId(product)
    // `repeatsTap` stands before the lock on purpose: a tap that comes while pieces are being
    // added still renews the time, and the next one right after the answer doesn't add again.
    if (!id || repeatsTap(id) || addingToCart.value) return
    addingToCart.value = true
    isPageLeft = false
    const endSign = signWhenSlow()
    let detail: ProductDetail | undefined
    try {
      // Started before the product is asked for, so the two waits overlap. It gives `false` when
      // the cart code didn't come, and the tap then ends without a message of its own.
      const known = wayIntoCart().then(async (way) => {
        await way?.ensureCart()
        return way !== undefined
      })
      detail = await fetchProductDetail(id, null, true)
      if (!(await known)) return
      const [only, ...others] = detail.skus
      if (!only) toast({ title: '商品暂无可售规格' })
      else if (others.length === 0) await addNext(detail, only, { product, event })
      else if (!isPageLeft) openSelector(detail, { product, event })
    } catch (failure) {
      // With `detail` set the product has come, so the failure belongs to the adding; otherwise
      // loading the product failed.
      if (detail) return showError(failure, '加入购物车失败')
      log('error', '[ProductCart] 获取商品详情失败:', failure)
      showError(failure, '获取商品信息失败', '获取商品失败')
    } finally {
      endSign()
      addingToCart.value = false
    }
  }

  function openSelector(detail: ProductDetail, tapped: NonNullable<typeof card>) {
    const rule = getProductQuantityRule(detail)
    // The first SKU with stock for the minimum, else simply the first, so that the popup has
    // something to show.
    const sku = detail.skus.find((one) => getSkuStock(one) >= rule.minQuantity) ?? detail.skus[0]
    card = tapped
    selectedProduct.value = detail
    selectedSkuId.value = getSkuId(sku)
    quantity.value = normalizeQuantity(rule.minQuantity, rule, getSkuStock(sku)).quantity
    showSkuPopup.value = true
  }

  /** The minimum, or one step more than the cart holds already. */
  async function addNext(detail: ProductDetail, sku: ProductSku, tapped: NonNullable<typeof card>) {
    const rule = getProductQuantityRule(detail)
    const stock = getSkuStock(sku)
    const held = cart.getSkuQuantity(sku.id)
    const wanted = held > 0 ? held + rule.stepQuantity : rule.minQuantity
    // With a minimum of 5 and steps of 2, an empty cart gives 5 and one with 5 gives 7 - 5 = 2. A
    // cart that already holds more than the stock allows would give a negative number, hence the
    // 0.
    const amount = Math.max(0, normalizeQuantity(wanted, rule, stock).quantity - held)
    if (amount === 0) {
      return toast({ title: stock < rule.minQuantity ? '库存不足起批量' : '已达到可购买库存上限' })
    }
    await add({ ...tapped, skuId: sku.id, quantity: amount, source: 'direct' })
    const unit = getProductUnit(detail)
    // Read again after the change, for the store may now show more than `held + amount`, when
    // another phone has added as well. From 5 held and 2 added the message names 7 in all.
    const holds = cart.getSkuQuantity(sku.id)
    const isMore = holds > amount && holds !== held // else it held none before, or nobody has seen it since
    toast({ title: isMore ? `已增加${amount}${unit}，购物车共${holds}${unit}` : `已加入${amount}${unit}` })
  }

  async function add(added: AddedToCart): Promise<void> {
    const way = await wayIntoCart()
    if (!way) throw new DroppedError()
    // A failure here goes to the caller, who shows it, and `onAdded` isn't called; one in
    // `onAdded` is merely logged, so the success message still follows.
    await way.putIntoCart(added)
    try {
      await onAdded?.(added)
    } catch (failure) {
      log('error', '[ProductCart] 加购动画失败:', failure) // it is in the cart all the same
    }
  }

  function closeSelector() {
    showSkuPopup.value = false
    card = undefined
    selectedProduct.value = undefined
    selectedSkuId.value = ''
    quantity.value = 1
  }

  function handleCloseSkuPopup(): void {
    // While pieces are on their way the popup stays, so that the choice is still there if the cart
    // refuses.
    if (!addingToCart.value) closeSelector()
  }

  async function handleSkuConfirm(chosen: { skuId: string; quantity: number }): Promise<void> {
    const detail = selectedProduct.value
    if (!detail || !card || addingToCart.value) return
    if (!chosen.skuId) return toast({ title: '请选择规格' })
    const rule = getProductQuantityRule(detail)
    const sku = detail.skus.find((one) => one.id === chosen.skuId)
    // 0 when the stock doesn't reach the minimum: 4 pieces with a minimum of 5 can't be bought at
    // all.
    const cap = maxPurchasableQuantity(getSkuStock(sku), rule)
    if (cap === 0) return toast({ title: '请选择库存满足起批量的规格' })

    addingToCart.value = true
    selectedSkuId.value = chosen.skuId
    try {
      // The popup's number is brought in line once more: 6 becomes 7 with a minimum of 5 and steps
      // of 2. Only success closes the popup; after a failure the choice stands for another try.
      const { quantity } = normalizeQuantity(chosen.quantity, rule, cap)
      await add({ ...card, skuId: chosen.skuId, quantity, source: 'selector' })
      closeSelector()
      toast({ title: '已加入购物车' })
    } catch (failure) {
      showError(failure, '加入购物车失败')
    } finally {
      addingToCart.value = false
    }
  }

  return {
    selectedProduct,
    selectedSkuId,
    quantity,
    cartProductQuantities: storeToRefs(cart).productQuantityMap,
    showSkuPopup,
    addingToCart,
    handleCartAction,
    handleCloseSkuPopup,
    handleSkuConfirm,
  }
}
