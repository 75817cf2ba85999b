/*
 * Ties a shop's front page together. The page's query gives the id; `load` then asks for content
 * and record side by side, and the record, joined with the known favourite state and the viewer,
 * becomes the context that the decoration is drawn with. Whatever goes wrong on that way ends in
 * `pageError`. Once the record is there, its follow state is synced and a wish kept from before a
 * login is resumed. Taps on the tabs may come earlier and wait for the same request.
 */
import { storeToRefs } from 'pinia'
import { computed, nextTick, ref, shallowRef } from 'vue'
import { newestWins, oneAtATime } from '@/base/lateAnswers'
import { goBack, openPage } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { useSwipeBack } from '@/base/navigation/useSwipeBack'
import { onPageLoad, onPageScroll, onPageShow, onPullDown, onSystemBack, stopPullDown } from '@/host/pages'
import { systemInfo } from '@/host/system'
import { useUserStore } from '@/shared/account/userStore'
import { useProductLocation } from '@/shared/address/useProductLocation'
import { openCustomerService } from '@/shared/chat/customerService'
import { useFavorite } from '@/shared/favorite/useFavorite'
import { readCachedShopDetail } from '@/shared/shop/shopCaches'
import type { RuntimeContext, Viewer } from '@/store-decoration/format/runtimeContext'
import { toastDecorationError, toDecorationUserError, type DecorationUserError } from '../shell/shopFailure'
import { parseShopId, requireSupplierId, requireText } from '../shell/shopIdentity'
import { openShopSearch } from '../shell/shopNavigation'
import type { ShopTabKey } from '../shell/shopTabs'
import { askForContent } from './decorationContent'
import { normalizeShopDetail } from './shopContext'
import { useShopActions } from './useShopActions'
import { useShopDetail } from './useShopDetail'
import { buildViewer } from './viewer'

/** px of scrolling until the bar stands on plain white */
const FADE_LENGTH = 88

/** A shop's front page. `refreshDecoration` loads what the shop has published anew. */
export function useSupplierHome({ refreshDecoration }: { refreshDecoration: () => Promise<unknown> | undefined }) {
  const user = useUserStore()
  const { userType, currentAddress } = storeToRefs(user)
  const favorites = useFavorite()
  const { isOnTop } = useOwnPage()
  const { shopDetail, loading, error, fetchShopDetail } = useShopDetail()
  // The latest request for the record, which taps on the tabs wait for.
  let asked: ReturnType<typeof fetchShopDetail> | undefined

  const requestedId = ref('')
  // Why the page could not even start, such as a query without an id.
  const ownError = ref('')

  const record = computed(() => normalizeShopDetail(shopDetail.value))
  const shopId = computed(() => record.value.shop?.shopId ?? '')
  const shop = computed(() => {
    const known = record.value.shop
    // Until the favourites know this shop, the record's own follow state is shown. Afterwards
    // theirs wins, in a copy that leaves the record as it was.
    if (!known || !favorites.isShopFavoriteKnown(known.shopId)) return known
    return { ...known, isFollowed: favorites.isShopFavorited(known.shopId) }
  })

  const viewer = computed((): { viewer: Viewer } | { error: DecorationUserError } => {
    try {
      const { isLoggedIn } = user
      return { viewer: buildViewer({ isLoggedIn, userType: userType.value, address: currentAddress.value }) }
    } catch (failure) {
      return { error: toDecorationUserError(failure) }
    }
  })
  const runtimeContext = computed((): RuntimeContext | undefined =>
    shop.value && 'viewer' in viewer.value ? { shop: shop.value, viewer: viewer.value.viewer } : undefined,
  )
  const pageError = computed((): DecorationUserError | undefined => {
    if ('error' in viewer.value) return { ...viewer.value.error, canRetry: false }
    // An old failure is hidden while a new attempt runs.
    if (error.value && !loading.value) return toDecorationUserError(error.value)
    const reason = ownError.value || record.value.error
    // Wrapped in a plain Error, the reason is not shown as it stands: the buyer reads the general
    // text, without a retry.
    return reason ? toDecorationUserError(new Error(reason)) : undefined
  })

  const actions = useShopActions(() => shop.value)

  /** Neither the page's content nor the shop's record waits for a phone that looks for its place. */
  async function load(force = false): Promise<void> {
    const id = requestedId.value
    // A second call during a load returns at once, so pulling down or retrying then sends nothing
    // more.
    if (!id || loading.value) return
    void initCurrentAddressFromLocation()
    // With a cached record the context is there without a wait, so asking ahead would gain
    // nothing.
    if (force || !readCachedShopDetail(id)) askForContent(id)
    // Taken before the request goes out: it has to stand for the moment of asking, not of the
    // answer.
    const token = favorites.captureFavoriteSyncToken()
    asked = fetchShopDetail(id, { force })
    const detail = await asked
    // Either the load failed or was overtaken, or the record could not be adapted; in each case
    // there is no shop to sync.
    if (!detail || !shopId.value) return
    favorites.syncShopFavoriteStatus(shopId.value, detail.isFollowed, token)
    void actions.resumePendingAction()
  }
  // `load` above can use this because it is first called after the setup has passed this line.
  const { initCurrentAddressFromLocation } = useProductLocation()

  onPageLoad((query) => {
    try {
      requestedId.value = requireText(query.id, '缺少店铺 ID')
      void load()
    } catch (failure) {
      ownError.value = failure instanceof Error ? failure.message : ''
    }
  })
  onPageShow(() => {
    void initCurrentAddressFromLocation() // an ended login has taken the place along
    // On a show before the record has come there is nothing to resume yet; `load` does it when the
    // record arrives.
    if (shopId.value && !loading.value) void actions.resumePendingAction()
  })

  const refresh = oneAtATime(async () => {
    await load(true)
    // Lets Vue pass the new record on first, so the content is refreshed with the new context.
    await nextTick()
    await refreshDecoration()
  })
  onPullDown(() => void refresh().finally(stopPullDown))

  const fadeProgress = ref(0)
  // 44 px gives 0.5 and 88 px or more gives 1; a negative offset from overscrolling stays at 0.
  onPageScroll(({ scrollTop }) => (fadeProgress.value = Math.min(1, Math.max(0, scrollTop / FADE_LENGTH))))

  // --- a video over the whole screen: the page around it rests

  const fullscreenId = shallowRef<string>()
  function changeFullscreen({ instanceId, fullscreen }: { instanceId: string; fullscreen: boolean }): void {
    if (fullscreen) fullscreenId.value = instanceId
    else if (fullscreenId.value === instanceId) fullscreenId.value = undefined
  }
  const isFullscreen = computed(() => fullscreenId.value !== undefined)
  onSystemBack(() => isFullscreen.value)

  const leave = () => void (isFullscreen.value || goBack())
  const swipe = useSwipeBack({ onBack: leave })

  // --- ways on

  /** Without its ids the shop leads nowhere, and the buyer reads why. */
  function withFailure(step: () => unknown): void {
    try {
      void step()
    } catch (failure) {
      toastDecorationError(failure)
    }
  }
  const taps = newestWins()
  /** The bar stands there before the shop's record, which knows the way: a tap waits for it. */
  async function openTab(key: ShopTabKey): Promise<void> {
    const isNewest = taps.start()
    if (!shop.value) await asked
    // After the wait only the last tap counts, and only if the buyer has not gone to another page
    // meanwhile.
    if (!isNewest() || !isOnTop()) return
    if (error.value) return toastDecorationError(error.value)
    withFailure(() => {
      // The ids are checked before anything is opened, so a missing one throws right here, where
      // `withFailure` can catch it.
      const id = parseShopId(shopId.value)
      const supplierId = requireSupplierId(shop.value?.supplierId)
      return key === 'phone'
        ? openCustomerService({ scene: 'merchant-support', shopId: id })
        : openPage('/pages/supplier/category', { id: supplierId, shopId: id })
    })
  }

  return {
    ...actions,
    shopId,
    runtimeContext,
    pageError,
    retry: () => load(true),
    fadeProgress,
    isFullscreen,
    changeFullscreen,
    // A getter, so the inset is read at each access and not once at setup.
    get safeAreaTop() {
      return Math.max(0, systemInfo().safeAreaInsets.top)
    },
    leave,
    openSearch: () => withFailure(() => openShopSearch(shopId.value)),
    openTab,
    // During fullscreen a swipe neither starts nor ends, but a cancel still gets through and can
    // drop one begun before.
    swipeStart: (event: Event) => isFullscreen.value || swipe.handleSwipeBackTouchStart(event),
    swipeEnd: (event: Event) => isFullscreen.value || swipe.handleSwipeBackTouchEnd(event),
    swipeCancel: swipe.handleSwipeBackTouchCancel,
  }
}
