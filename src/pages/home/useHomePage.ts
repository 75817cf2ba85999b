import { nextTick, ref, watch } from 'vue'
import { oneAtATime, waitBriefly } from '@/base/lateAnswers'
import { fetchFinderAhead } from '@/base/place/useLocation'
import { createPageRefreshGate, HOME_REFRESH_INTERVAL } from '@/base/navigation/refreshGate'
import { openPage } from '@/base/navigation/router'
import { useSwipeBack } from '@/base/navigation/useSwipeBack'
import { HOME_PAGE } from '@/base/pagePath'
import { after } from '@/host/clock'
import { firstPicture } from '@/host/firstPicture'
import { whenIdle } from '@/host/idle'
import { onPageEnd, onPageHide, onPageScroll, onPageShow, onPageUnload, onPullDown, stopPullDown } from '@/host/pages'
import { measure, measureAll, scrollIntoView, systemInfo } from '@/host/system'
import { SPLASH_POSITION_HOME } from '@/shared/cms/cms'
import { navigateByJumpTarget, resolveJumpTarget } from '@/shared/cms/jumpTarget'
import { toProductId } from '@/shared/product/productFields'
import type { ProductSummary } from '@/shared/product/products'
import { useCategoryTree } from '@/shared/product/useCategoryTree'
import { useTabBarBack } from '@/shared/tabBar/useTabBarBack'
import { takeFirstLoad } from './firstLoad'
import { useAppLaunchGate } from './useAppLaunchGate'
import { useHomeAddress } from './useHomeAddress'
import { useHomeNotice } from './useHomeNotice'
import { useHomeRecommend } from './useHomeRecommend'
import { useRecommendVideo } from './useRecommendVideo'
import { useSplashScreen, type DisplayImage } from './useSplashScreen'

/** ms between two looks at what has scrolled into view */
const SCROLL_PAUSE = 80

/** `refreshParts` is for what the parts of the page hold themselves, such as the advertisements. */
export function useHomePage({ refreshParts }: { refreshParts: () => Promise<unknown> }) {
  const isPageVisible = ref(true) // it is made to be shown, and would be drawn again for the change
  const isDataReady = ref(false)
  const isShowing = () => isPageVisible.value

  const { isReleased, waitForHomeReady, mayLeadAway, initializeAppLaunchSplash, ...launch } = useAppLaunchGate({
    isPageVisible: isShowing,
    onRelease: () => void showHomeSplashWhenReady(),
  })
  const mayShowHomeSplash = () => isReleased.value && isDataReady.value && isPageVisible.value
  const homeSplash = useSplashScreen(SPLASH_POSITION_HOME, { mayShow: mayShowHomeSplash })
  const { refreshNotice, ...notice } = useHomeNotice()
  const { categories, loadCategories, areCategoriesOld } = useCategoryTree()
  const areCategoriesAwaited = ref(true)
  const areCategoriesLost = ref(false)
  async function askForCategories(): Promise<boolean> {
    const isLoaded = await loadCategories()
    areCategoriesAwaited.value = false
    areCategoriesLost.value = !isLoaded
    return isLoaded
  }
  const address = useHomeAddress({
    onChange: () => void recommend.recommendRefresh(),
    onLatePlace: () => void recommend.recommendRenew(),
  })
  const recommend = useHomeRecommend(address)
  const videos = useRecommendVideo({ isPageVisible: isShowing })
  const { shouldRefreshPage, markPageRefreshed } = createPageRefreshGate(HOME_PAGE, HOME_REFRESH_INTERVAL)

  /** Whoever comes back finds as many as he had in hand, and stands where he stood. */
  const askForProducts = () =>
    recommend.recommendInitialized.value ? recommend.recommendRenew() : recommend.recommendRefresh()

  /**
   * The products come first: neither a splash over the page nor a phone that looks for its position holds them up. A
   * place that is found then changes what is shown.
   */
  const loadHomeData = oneAtATime(async () => {
    const products = takeFirstLoad() ?? (mayLeadAway() ? undefined : askForProducts())
    const isTreeLoaded = firstPicture().then(() => {
      if (!address.productLocation.value) fetchFinderAhead()
      return categories.value.length > 0 && !areCategoriesOld() ? true : askForCategories()
    })
    await waitForHomeReady()
    await products
    if (!isPageVisible.value) return // the next show goes on; whoever looks at something else is not asked for a position
    await address.initCurrentAddressFromLocation()
    if (!recommend.recommendInitialized.value) await recommend.recommendRenew()
    if ((await isTreeLoaded) && !recommend.recommendFeed.value?.error) markPageRefreshed()
    void markHomeDataReady()
  })

  /** What the buyer asks for does not wait for a phone that still looks for its position. */
  function reload(): Promise<unknown> {
    const goods = [recommend.recommendRefresh(), askForCategories()]
    const asked = Promise.all([...goods, waitBriefly(Promise.all([refreshParts(), refreshNotice()]))])
    void loadHomeData()
    return asked
  }

  async function markHomeDataReady(): Promise<void> {
    await nextTick()
    isDataReady.value = true
    await showHomeSplashWhenReady()
  }

  const showHomeSplashWhenReady = oneAtATime(async () => {
    await nextTick()
    if (!mayShowHomeSplash()) return
    homeSplash.resume()
    await homeSplash.initialize()
    if (!isPageVisible.value) homeSplash.pause()
  })

  function handleSplashImageClick(image: DisplayImage): void {
    const target = resolveJumpTarget(image)
    if (target.type === 'none') return
    homeSplash.finish()
    navigateByJumpTarget(target)
  }

  // --- the life of the page

  const { showBack, consumeTabBarEntry, handleTabBarBack } = useTabBarBack(HOME_PAGE)
  const swipeBack = useSwipeBack({ onBack: () => void (showBack.value && handleTabBarBack()) })

  const isLoaded = () => categories.value.length > 0 && recommend.recommendInitialized.value
  if (!isLoaded() || shouldRefreshPage()) void loadHomeData() // before the parts of the page send their requests

  onPageShow(() => {
    isPageVisible.value = true
    consumeTabBarEntry()
    void initializeAppLaunchSplash() // at once: a late one would cover what the buyer has begun to read
    void (!isLoaded() || shouldRefreshPage() ? loadHomeData() : markHomeDataReady())
    whenIdle(() => {
      if (!isPageVisible.value) return
      void refreshNotice()
      void videos.measureVideoCards()
    })
  })

  let cancelScrollPause: (() => void) | undefined
  function rest(): void {
    isPageVisible.value = false
    cancelScrollPause?.()
    cancelScrollPause = undefined
    videos.stopVideos()
    launch.launchSplash.pause()
    homeSplash.pause()
  }
  onPageHide(rest)
  onPageUnload(() => {
    rest()
    recommend.clearRecommendState()
  })

  onPullDown(async () => {
    await reload()
    stopPullDown()
  })

  // --- scrolling

  onPageScroll(() => {
    cancelScrollPause ??= after(SCROLL_PAUSE, () => {
      cancelScrollPause = undefined
      void videos.measureVideoCards()
      void closeGapInView()
    })
  })
  onPageEnd(() => void loadMore())

  async function loadMore(): Promise<void> {
    for (const { page } of recommend.recommendFeed.value?.pages ?? []) {
      const [left, right] = await measureAll(`.recommend-page-${page}`)
      recommend.updateRecommendPageHeight(page, [left?.height ?? 0, right?.height ?? 0])
    }
    await recommend.recommendLoadMore()
  }

  /** Pages that were dropped don't come back: once the buyer reaches their room, it closes. */
  async function closeGapInView(): Promise<void> {
    const gaps = await measureAll('.recommend-gap')
    const { windowHeight } = systemInfo()
    if (!gaps.some(({ top, bottom }) => bottom >= 0 && top <= windowHeight)) return
    const below = `.recommend-page-${recommend.recommendFeed.value?.pages[0]?.page}`
    const before = await measure(below)
    recommend.clearRecommendTopPlaceholder()
    const after = await measure(below)
    // most engines keep what the buyer looks at in its place by themselves, but not all
    if (before && after && before.top - after.top > windowHeight) scrollIntoView(below)
  }

  watch(
    () => recommend.recommendFeed.value?.pages,
    () => whenIdle(() => void (isPageVisible.value && videos.measureVideoCards())),
  )

  function openProduct(product: ProductSummary): void {
    const id = toProductId(product)
    if (id) void openPage('/pages/product/detail', { id, media: product.videoUrl ? 'video' : '' })
  }

  return {
    isPageVisible,
    ...launch,
    homeSplash,
    handleSplashImageClick,
    ...notice,
    categories,
    areCategoriesAwaited,
    areCategoriesLost,
    retryCategories(): void {
      areCategoriesAwaited.value = true
      void askForCategories()
    },
    ...address,
    ...recommend,
    ...videos,
    ...swipeBack,
    loadMore,
    retry: () => void reload(),
    openProduct,
  }
}
