import { isSessionValid } from '@/base/login/session'
import { invalidatePageRefresh } from '@/base/navigation/refreshGate'
import { CART_PAGE } from '@/base/pagePath'
import { sendOnce } from '@/base/request/sendOnce'
import { addToCart, type CartOperationResult } from './cart'
import { useCartStore } from './cartStore'
import { loadCart } from './loadCart'

/** What the next addition starts from: a page of product cards may be the first that needs the cart. */
export async function ensureCart(): Promise<void> {
  if (isSessionValid() && !useCartStore().isLoaded) await loadCart().catch(() => {}) // adding tells what is wrong
}

/**
 * The one way into the cart. After a lost answer the cart tells whether the pieces have arrived, now and before the same
 * tap is made again: it would buy them twice. `undefined` stands for an answer that was lost like that.
 */
export async function putIntoCart(line: { skuId: string; quantity: number }): Promise<CartOperationResult | undefined> {
  const { skuId, quantity } = line
  await ensureCart()
  const cart = useCartStore()
  const held = cart.getSkuQuantity(skuId)
  const added = await sendOnce<{ answer?: CartOperationResult }>(`cart ${skuId}: ${held} + ${quantity}`, {
    async send() {
      const request = cart.startRequest()
      try {
        const answer = await addToCart(line)
        if (!cart.setCartOperationResult(answer, request)) await loadCart().catch(() => {}) // the count is there at least
        return { answer }
      } finally {
        invalidatePageRefresh(CART_PAGE)
      }
    },
    async find() {
      await loadCart()
      return cart.getSkuQuantity(skuId) === held + quantity ? {} : undefined
    },
  })
  return added.answer
}
