/*
 * Mounts the cart's choice popup with its opening flag already true and checks that the confirm
 * text still appears.
 */
import { expect, it, onTestFinished } from 'vitest'
import { h, ref, shallowRef } from 'vue'
import { drawn } from '@/host/testing'
import type { ProductDetail } from '@/shared/product/products'
import CartSkuPopup from './CartSkuPopup.vue'

it('shows the choice that a tap has opened before it was there itself', async () => {
  const action = {
    showSkuPopup: ref(true),
    selectedProduct: shallowRef<ProductDetail>(),
    selectedSkuId: ref(''),
    quantity: ref(1),
    addingToCart: ref(false),
    handleCloseSkuPopup() {},
    async handleSkuConfirm() {},
  }
  const { frame, remove } = drawn(() => h(CartSkuPopup, { action }))
  // Registered before the assertion, so the popup is removed even when that fails.
  onTestFinished(remove)
  await expect.poll(() => frame.textContent).toContain('确认加购')
})
