/*
 * Puts the product page together from its parts and hands the template one flat object.
 * `useProductDetail` loads the product and owns it; the purchase and the coupons work on the same
 * refs and call its `refresh` when what they know may be out of date. The facts, favourites and
 * links are computed from that product, so they follow each new answer. What is kept here is only
 * the state of the view: the open sheet and the full screen.
 */
import { computed, ref } from 'vue'
import { openPage } from '@/base/navigation/router'
import { switchTabPage } from '@/base/navigation/tabPages'
import { useSwipeBack } from '@/base/navigation/useSwipeBack'
import { CART_PAGE, HOME_PAGE } from '@/base/pagePath'
import { back, onPageHide, onSystemBack } from '@/host/pages'
import { toast } from '@/host/ui'
import { expectCustomerService, openCustomerService } from '@/shared/chat/customerService'
import { useFavorite } from '@/shared/favorite/useFavorite'
import { getSkuId } from '@/shared/product/productFields'
import { productFacts } from './productFacts'
import { useProductCoupons } from './useProductCoupons'
import { useProductDetail } from './useProductDetail'
import { usePurchase } from './usePurchase'

/** The page of one product: what it says, and every way on from here. */
export function useDetail() {
  const detail = useProductDetail()
  const { product, selectedSku } = detail
  // The purchase writes to the same `selectedSkuId`, so choosing a kind there also changes the
  // price, stock and specification shown here.
  const purchase = usePurchase(product, detail.selectedSkuId, detail.refresh)
  const favorites = useFavorite()
  expectCustomerService()

  const sheet = ref<'coupons' | 'info'>()
  const closeSheet = () => (sheet.value = undefined)
  // A sheet left open would otherwise still be there on the return to the page.
  onPageHide(closeSheet)

  const isFullscreen = ref(false)
  onSystemBack(() => isFullscreen.value)

  // Where going back fails, the home tab is opened instead.
  const leave = () => back().catch(() => void switchTabPage(HOME_PAGE))
  const swipe = useSwipeBack()

  // Both ids are "" until the first answer has arrived.
  const productId = computed(() => product.value?.id ?? '')
  const shopId = computed(() => product.value?.shopId ?? '')

  // Later names replace earlier ones in this object, so the parts must not share a name with each
  // other or with the entries below.
  return {
    ...detail,
    ...purchase,
    ...useProductCoupons(product, detail.refresh),
    facts: computed(() => product.value && productFacts(product.value, selectedSku.value)),
    skuId: computed(() => getSkuId(selectedSku.value)),

    sheet,
    closeSheet,
    isFullscreen,
    leave,
    // In full screen the left side is true, and the touch never reaches the swipe.
    swipeStart: (event: Event) => isFullscreen.value || swipe.handleSwipeBackTouchStart(event),
    swipeEnd: swipe.handleSwipeBackTouchEnd,
    swipeCancel: swipe.handleSwipeBackTouchCancel,

    isFavorited: computed(() => favorites.isProductFavorited(productId.value)),
    isFavoriteBusy: computed(
      () => !favorites.isProductFavoriteKnown(productId.value) || favorites.isProductFavoritePending(productId.value),
    ),
    // This flips the present state, while the shop's button below asks for a definite one.
    toggleFavorite: () => favorites.toggleProductFavorite(productId.value),
    isShopFavorited: computed(() => favorites.isShopFavorited(shopId.value)),
    isShopBusy: computed(() => favorites.isShopFavoritePending(shopId.value)),
    /** What the button offers, also where the server has not told whether he follows the shop. */
    toggleShop: () => favorites.setShopFavorite(shopId.value, !favorites.isShopFavorited(shopId.value)),

    openShop: () => openPage('/pages/supplier/home', { id: shopId.value }),
    contact: () =>
      shopId.value
        ? openCustomerService({ scene: 'merchant-support', shopId: shopId.value, spuId: productId.value })
        : toast({ title: '客服暂不可用' }),
    openCart: () => switchTabPage(CART_PAGE),
  }
}
