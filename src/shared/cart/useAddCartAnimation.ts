/*
 * Runs the page's cart action with an animation on top: pieces added straight from a card fly as a
 * picture from the finger to the cart icon, then the icon bounces. `onAdded` measures both ends,
 * fills `cartFlyBall`, from which the computed style follows, and sets the timer that hides the
 * picture. Flight and bounce have one cancel function each, so a new one replaces the one under
 * way, and both end with the scope. Call it in a component's setup, because the instance is needed
 * to measure the icon.
 */
import { computed, getCurrentInstance, nextTick, onScopeDispose, ref, toValue, type MaybeRefOrGetter } from 'vue'
import { after } from '@/host/clock'
import { measure, rpxToPx, systemInfo, touchPoint } from '@/host/system'
import { getProductThumbnail, toProductId } from '@/shared/product/productFields'
import { useProductCartAction, type AddedToCart } from './useProductCartAction'

const clamp = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value))

/**
 * The cart control of a page with the tab bar: the product flies into the bar's cart. See `CartFlyBall`. `fallbackImage` is
 * the address of the picture that flies for a product without one.
 */
export function useAddCartAnimation(fallbackImage: MaybeRefOrGetter<string>) {
  const page = getCurrentInstance() ?? undefined

  const cartIconBouncing = ref(false)
  const cartFlyBall = ref({
    visible: false,
    image: '',
    left: 0,
    top: 0,
    endX: 0,
    peakY: 0,
    midY: 0,
    endY: 0,
    duration: 780,
  })
  const cartFlyBallStyle = computed(() => {
    const { left, top, endX, peakY, midY, endY, duration } = cartFlyBall.value
    return {
      left: `${left}px`,
      top: `${top}px`,
      '--fly-end-x': `${endX}px`,
      '--fly-peak-y': `${peakY}px`,
      '--fly-mid-y': `${midY}px`,
      '--fly-end-y': `${endY}px`,
      '--fly-duration': `${duration}ms`,
    }
  })

  let cancelLanding = () => {}
  let cancelBounce = () => {}
  onScopeDispose(() => {
    cancelLanding()
    cancelBounce()
  })

  function bounce() {
    cancelBounce()
    cartIconBouncing.value = false // a bounce under way starts anew
    // The 20 ms let the page render `false` first; without them a second bounce would change
    // nothing on the screen.
    cancelBounce = after(20, () => {
      cartIconBouncing.value = true
      cancelBounce = after(460, () => (cartIconBouncing.value = false))
    })
  }

  async function findCart() {
    const anchor = await measure('#custom-tab-bar-cart-icon-anchor', page)
    if (anchor) return { x: anchor.left + anchor.width / 2, y: anchor.top + anchor.height / 2 }
    // Without an anchor the icon's place is reckoned from the window: one 375 wide gives x =
    // 234.375, with y 73rpx above the bottom inset.
    const { windowWidth, windowHeight, safeAreaInsets } = systemInfo()
    return { x: windowWidth * 0.625, y: windowHeight - safeAreaInsets.bottom - rpxToPx(110 - 37) }
  }

  async function onAdded({ product, source, event }: AddedToCart) {
    const from = source === 'direct' ? touchPoint(event) : undefined
    // Pieces from the popup, or a tap without a point, have nowhere to fly from, so the icon just
    // bounces.
    if (!from) return bounce()
    const to = await findCart()
    const endX = to.x - from.x
    const endY = to.y - from.y
    // Negative is upwards. With `endX` 200 and `endY` 500 the height is 56 + 80 = 136, held
    // between 132rpx and 250rpx; the duration is 700 + 0.34 × 538.5, about 883 ms.
    const peakY = -clamp(0.28 * Math.abs(endX) + 0.16 * Math.max(0, endY), rpxToPx(132), rpxToPx(250))
    const duration = clamp(700 + 0.34 * Math.hypot(endX, endY), 760, 980)
    cancelLanding()
    cartFlyBall.value = {
      visible: true,
      image: getProductThumbnail(product) || toValue(fallbackImage), // the card has loaded it
      left: from.x - rpxToPx(36),
      top: from.y - rpxToPx(36),
      endX,
      peakY,
      midY: peakY + 0.58 * (endY - peakY),
      endY,
      duration,
    }
    await nextTick()
    cancelLanding = after(duration + 40, () => {
      cartFlyBall.value = { ...cartFlyBall.value, visible: false }
      bounce()
    })
  }

  const { handleCartAction, ...action } = useProductCartAction({ onAdded })
  return {
    ...action,
    cartIconBouncing,
    cartFlyBall,
    cartFlyBallStyle,
    getProductId: toProductId,
    handleAddCartClick: handleCartAction,
  }
}
