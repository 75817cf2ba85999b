/*
 * Runs the cart page: loads the cart, decides on each show whether to load it again, and hands the
 * template its state and handlers. The cart itself lives in the cart store; ticks, deletions and
 * quantities come from their own composables and are joined here with favorites, the address line
 * and the way to the checkout. A visit goes through onPageShow, the refresh gate and loadCartList.
 * A checkout waits until the pending changes have settled and only then reads the ticked ids from
 * the store. While it runs, the handlers wrapped in unlessPricing do nothing.
 */
import { storeToRefs } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { createCheckoutId, trackCommerceEvent } from '@/analytics'
import { newestWins, oneAtATimeForBuyer } from '@/base/lateAnswers'
import { forgetWithLogin } from '@/base/login/buyerMemory'
import { guardPageAccess } from '@/base/login/loginGuard'
import { CART_REFRESH_INTERVAL, createPageRefreshGate, invalidatePageRefresh } from '@/base/navigation/refreshGate'
import { onRenewal } from '@/base/navigation/renewal'
import { openPage } from '@/base/navigation/router'
import { recentTabSwitchTarget, switchTabPage } from '@/base/navigation/tabPages'
import { useKeptPlace } from '@/base/navigation/useKeptPlace'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { useSwipeBack } from '@/base/navigation/useSwipeBack'
import { CART_PAGE, getCurrentPageUrl, HOME_PAGE, toPagePath } from '@/base/pagePath'
import { showFailure } from '@/base/request/showError'
import { useOpenRow } from '@/components/rows/useOpenRow'
import { log } from '@/host/log'
import { onPageScroll, onPageShow } from '@/host/pages'
import { toast } from '@/host/ui'
import { useUserStore } from '@/shared/account/userStore'
import { chooseCurrentAddress, formatAddressPlace } from '@/shared/address/addressChoice'
import { pickFirstValidAddress } from '@/shared/address/savedAddress'
import { missingAddressText, refreshShippingAddresses } from '@/shared/address/shippingAddresses'
import type { CartGroup, CartItem } from '@/shared/cart/cart'
import { cartItemsOf, isCartItemSelected, snapshotTotalCount } from '@/shared/cart/cartLines'
import { useCartStore } from '@/shared/cart/cartStore'
import { loadCartForPage } from '@/shared/cart/loadCart'
import { useFavorite } from '@/shared/favorite/useFavorite'
import { useTabBarBack } from '@/shared/tabBar/useTabBarBack'
import { cartAccessors } from './cartAccessors'
import { useCartChanges } from './cartChanges'
import { lookAtCart } from './sendCartChange'
import { useCartDeletion } from './useCartDeletion'
import { useCartQuantities } from './useCartQuantities'
import { useCartSelection } from './useCartSelection'
import { useCheckoutEntry } from './useCheckoutEntry'

/**
 * When the latest tab switch aims at one of these, the show handler returns before it closes a
 * row, consumes the tab bar entry or loads anything.
 */
const LEDGER_PAGES = ['/pages/assistant/index', '/pages/assistant/record']

// Registered once, when the module loads, and not per page: the refresh mark outlives a single
// page, and one left from an earlier login would keep the next show from loading.
forgetWithLogin(() => invalidatePageRefresh(CART_PAGE))

/** The buyer's cart. A change shows at once; the server follows, and has the last word. */
export function useCartPage() {
  const cart = useCartStore()
  const user = useUserStore()
  const page = useOwnPage()
  const isManageMode = ref(false)
  const { openRowId, closeRow, setRowOpen, followScroll } = useOpenRow()
  onPageScroll(followScroll)

  const isLoading = ref(false)
  const loadFailure = shallowRef<unknown>()
  // Each start() answers a check whether that load is still the newest. An older load that ends
  // late must not clear isLoading while a newer one is on its way.
  const loads = newestWins()
  const gate = createPageRefreshGate(CART_PAGE, CART_REFRESH_INTERVAL)
  const favorites = useFavorite()

  const loadCartList = oneAtATimeForBuyer(async (): Promise<boolean> => {
    const isNewest = loads.start()
    // Taken before the request goes out and handed back with the answer, so the statuses are tied
    // to the moment the load began and not to the moment it ended.
    const favoritesToken = favorites.captureFavoriteSyncToken()
    isLoading.value = true
    try {
      await loadCartForPage()
      const snapshot = cart.cartList
      for (const { spuId, isFavorite } of cartItemsOf(snapshot.groups)) {
        favorites.syncProductFavoriteStatus(spuId, isFavorite, favoritesToken)
      }
      trackCommerceEvent('cart_view', {
        item_count: snapshotTotalCount(snapshot),
        total_amount: snapshot.payableAmount ?? snapshot.totalAmount ?? 0,
      })
      // Cleared only by a load that succeeds, so an earlier failure stays known while a retry is
      // still running.
      loadFailure.value = undefined
      return true
    } catch (failure) {
      log('error', '[Cart] 获取购物车列表失败:', failure)
      loadFailure.value = failure
      // With lines on the screen the buyer is told by a message and keeps the old cart; with none,
      // loadFailure alone carries the failure to the page.
      if (cart.cartGroups.length) showFailure(failure, '购物车加载失败')
      return false
    } finally {
      if (isNewest()) isLoading.value = false
    }
  })

  /** The checkout sends the goods to this one: the server knows no place that the phone has found. */
  const shippingAddress = computed(() => pickFirstValidAddress(user.currentAddress, user.getDefaultAddress()))

  function loadAddresses(): void {
    if (user.isLoggedIn) refreshShippingAddresses().catch(() => {}) // the checkout asks again, and tells
  }

  async function refresh(): Promise<void> {
    loadAddresses()
    // A failed load answers false instead of throwing, so the gate stays unmarked and the next
    // show can try again. The addresses are not waited for: a slow address list doesn't hold the
    // cart back.
    if (await loadCartList()) gate.markPageRefreshed()
  }

  onRenewal(lookAtCart)
  useKeptPlace('cart:place', () => cart.cartGroups.length > 0)
  const { showBack, consumeTabBarEntry, handleTabBarBack } = useTabBarBack(CART_PAGE)
  onPageShow(() => {
    const isPassing = LEDGER_PAGES.includes(recentTabSwitchTarget())
    // Both checks come before the gate is asked, so a show that is not really the cart's own
    // leaves the open row, the tab bar entry and the refresh mark as they were.
    if (isPassing || toPagePath(getCurrentPageUrl()) !== CART_PAGE) return
    closeRow()
    consumeTabBarEntry()
    if (gate.shouldRefreshPage()) void refresh()
    else if (!user.areAddressesKnown) loadAddresses()
  })

  // The same store that quantities and ticks put their changes into, so settle() in handleCheckout
  // waits for those too.
  const changes = useCartChanges()
  const selection = useCartSelection()
  const deletion = useCartDeletion({
    onStart: closeRow,
    // With nothing left to delete the page leaves manage mode, or the footer would go on offering
    // 删除.
    onEmpty: () => (isManageMode.value = false),
  })
  // Needs the deletion made above: a step below the minimum becomes a question whether to remove
  // the line, and a line being deleted takes no new quantity.
  const quantities = useCartQuantities({
    isDeleting: deletion.isDeleting,
    confirmRemove: deletion.confirmRemoveCartItem,
  })

  const { prepareCheckoutAndNavigate } = useCheckoutEntry()
  const isPreparingCheckout = ref(false)

  async function handleCheckout(): Promise<void> {
    if (!cart.canCheckout || isPreparingCheckout.value) return
    // Asked before the flag is set: a buyer stopped here leaves no checkout marked as running.
    if (guardPageAccess(CART_PAGE)) return
    isPreparingCheckout.value = true
    try {
      const hasServerFollowed = await changes.settle()
      // canCheckout is asked a second time because the server's answers may have changed the cart
      // during the wait. The buyer may also have left the page, and must not be pulled to the
      // checkout from elsewhere.
      if (!hasServerFollowed || !cart.canCheckout || !page.isOnTop()) return
      // Read after settling, not at the tap. A line without an id yields an empty array, which
      // flatMap drops: lines 'a', none and 'b' give ['a', 'b'].
      const ids = cartItemsOf(cart.cartGroups)
        .filter(isCartItemSelected)
        .flatMap(({ id }) => id || [])
      // One id goes into both the click event and the checkout, so the two can be matched.
      const checkoutId = createCheckoutId()
      trackCommerceEvent('cart_checkout_click', {
        checkout_id: checkoutId,
        item_count: ids.length,
        total_amount: cart.totalPrice,
      })
      await prepareCheckoutAndNavigate(ids, checkoutId)
    } finally {
      // Runs after the early return and after a failure as well; otherwise the wrapped handlers
      // would stay blocked.
      isPreparingCheckout.value = false
    }
  }

  /** What is being priced must not change meanwhile. */
  const unlessPricing =
    <A extends unknown[]>(change: (...args: A) => void) =>
    (...args: A): void => {
      // The call is dropped, not put off: a tick tapped during pricing has to be tapped again.
      if (!isPreparingCheckout.value) change(...args)
    }

  // A status known to the favorites wins over the one loaded with the cart, which may be older
  // than the buyer's last tap. A line without a status counts as not favorited.
  const isFavorite = ({ spuId, isFavorite: asLoaded }: CartItem) =>
    favorites.isProductFavoriteKnown(spuId) ? favorites.isProductFavorited(spuId) : asLoaded === true

  async function handleFavoriteItem(item: CartItem): Promise<void> {
    const { spuId } = item
    if (!spuId) return toast({ title: '商品信息异常' })
    if (favorites.isProductFavoritePending(spuId)) return
    // The toggle needs a status to start from, so the line's own is put in first, but only where
    // none is known.
    if (!favorites.isProductFavoriteKnown(spuId)) favorites.syncProductFavoriteStatus(spuId, item.isFavorite)
    // The row stays open when the toggle doesn't succeed, so the buyer can tap again.
    if (await favorites.toggleProductFavorite(spuId)) closeRow()
  }

  function openShop(id: string, path: string, query: Record<string, string>): void {
    if (id) void openPage(path, query)
    else toast({ title: '店铺信息异常' })
  }

  // storeToRefs keeps these live; plain destructuring of the store would freeze their values at
  // setup.
  const { isLoaded, cartGroups, selectedCount, totalPrice, isAllSelected, canCheckout } = storeToRefs(cart)
  return {
    ...cartAccessors,
    ...useSwipeBack({ onBack: () => showBack.value && void handleTabBarBack() }),
    showBack,
    handleTabBarBack,

    isLoading,
    /** false: nobody has said that there is nothing in the cart */
    isLoaded,
    loadFailure,
    handleRetry: refresh,
    cartGroups,
    selectedCount,
    totalPrice,
    isAllSelected,
    canCheckout,
    isPreparingCheckout,

    isManageMode,
    handleManageToggle: unlessPricing(() => {
      closeRow()
      isManageMode.value = !isManageMode.value
    }),
    canDeleteSelected: deletion.canDeleteSelected,
    footerActionText: computed(() => {
      if (isManageMode.value) return '删除'
      return isPreparingCheckout.value ? '结算中...' : `结算(${selectedCount.value})`
    }),
    // Works without unlessPricing: a checkout starts only outside manage mode, the toggle is
    // blocked while it runs, and handleCheckout itself turns a second tap away.
    handleFooterAction: () => (isManageMode.value ? deletion.deleteSelectedCartItems() : handleCheckout()),

    handleItemCheck: unlessPricing(selection.handleItemCheck),
    handleSupplierCheck: unlessPricing(selection.handleSupplierCheck),
    handleSelectAll: unlessPricing(selection.handleSelectAll),

    ...quantities,
    handleQuantityChange: unlessPricing(quantities.handleQuantityChange),
    handleQuantityInputFocus: unlessPricing(quantities.handleQuantityInputFocus),

    deletingItemIds: deletion.deletingItemIds,
    handleSwipeDelete: unlessPricing((item: CartItem) => deletion.removeCartItem(item, '已删除')),
    openRowId,
    setRowOpen,

    isItemFavorited: isFavorite,
    isItemFavoriting: ({ spuId }: CartItem) => favorites.isProductFavoritePending(spuId),
    handleFavoriteItem,

    addressText: computed(() => {
      const nowhere = formatAddressPlace(null)
      return shippingAddress.value ? formatAddressPlace(shippingAddress.value) : missingAddressText(nowhere)
    }),
    // The arrow drops the tap event, which would otherwise arrive as the first argument.
    handleAddressClick: () => chooseCurrentAddress(),
    handleGoShop: ({ shopId }: CartGroup) => openShop(shopId, '/pages/supplier/home', { id: shopId }),
    handleGoAddMore({ supplierId, shopId }: CartGroup) {
      // A group without a supplier falls back to its shop: with only shopId '7', both id and
      // shopId in the query are '7'.
      const id = supplierId || shopId
      openShop(id, '/pages/supplier/products', { id, shopId })
    },
    handleProductClick(item: CartItem): void {
      // An unavailable line ignores the tap without a message; only an available one that lacks
      // its spuId gets the toast.
      if (!item.available) return
      if (item.spuId) void openPage('/pages/product/detail', { id: item.spuId })
      else toast({ title: '商品信息异常' })
    },
    handleGoShopping: () => switchTabPage(HOME_PAGE),
  }
}
