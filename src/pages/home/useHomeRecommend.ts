import { computed, type Ref } from 'vue'
import { newestWins, waitBriefly } from '@/base/lateAnswers'
import { usePageState } from '@/base/navigation/pageState'
import { locationKey, type ProductLocation } from '@/base/place/region'
import { showFailure } from '@/base/request/showError'
import { firstPicture } from '@/host/firstPicture'
import { log } from '@/host/log'
import { fetchRecommendedProducts } from '@/shared/product/products'
import { requestProductSearchPage } from '@/shared/product/search'
import { addPage, createFeed, setFixedProducts, type ColumnHeights, type RecommendFeed } from './recommendFeed'

const HOME_RECOMMEND_STATE_KEY = 'home:recommendAllLocationStates:v6'
const PAGE_SIZE = 10
const PLACES_KEPT = 2

type Place = ProductLocation | undefined

/** One feed for each place; the one used last comes first. */
export const keptFeeds = () => usePageState<RecommendFeed[]>(HOME_RECOMMEND_STATE_KEY, [])

const refreshes = newestWins()

interface Refresh {
  place: Place
  /** The buyer has not asked for other products: he gets as many anew as he has in hand. */
  isRenewal: boolean
}

const NOWHERE = locationKey(undefined)

/** Products on the screen stay until the new ones are there, but not for another address: they tell that one's delivery. */
async function refresh({ place, isRenewal }: Refresh): Promise<void> {
  const isCurrent = refreshes.start()
  const feeds = keptFeeds()
  feeds.value = feeds.value.filter(({ nextDisplayOrder }) => nextDisplayOrder > 0)
  const fresh = createFeed(locationKey(place))
  fresh.loading = true
  const shown = feeds.value.find((one) => one.locationKey === fresh.locationKey) ?? feeds.value[0]
  const held = isRenewal ? shown : undefined
  if (held) held.error = undefined
  const isOtherAddress = place && shown && ![fresh.locationKey, NOWHERE].includes(shown.locationKey)
  if (isOtherAddress && !isRenewal) feeds.value = [fresh, ...feeds.value]
  const fixedProducts = fetchRecommendedProducts(place)
  const searched = firstPicture().then(() => requestProductSearchPage({ pageSize: PAGE_SIZE, ...place }))
  const firstPage = Promise.allSettled([searched])

  // products that are there don't wait a minute for an answer that has got lost
  const inTime = searched.then(
    () => waitBriefly(fixedProducts),
    () => fixedProducts,
  )
  const [fixed] = await Promise.allSettled([Promise.race([fixedProducts, inTime])])
  if (!isCurrent()) return
  if (fixed.status === 'fulfilled') setFixedProducts(fresh, fixed.value ?? [])
  else log('error', '[useHomeRecommend] 获取固定推荐商品失败:', fixed.reason)
  // an empty screen takes what comes first
  if (fresh.nextDisplayOrder && !feeds.value.length) feeds.value = [fresh]

  const [page] = await firstPage
  if (!isCurrent()) return
  if (page.status === 'fulfilled') addPage(fresh, page.value)
  else fail(fresh, page.reason)
  if (held) {
    await catchUp(fresh, held, place)
    if (!isCurrent()) return
  }
  fresh.loading = false

  const before = feeds.value.find((one) => one.locationKey === fresh.locationKey && one.pages.length)
  const kept = (fresh.error !== undefined && (held ?? before)) || fresh
  if (kept === held) held.error = fresh.error
  else if (kept !== fresh) showFailure(fresh.error, '加载失败，请重试') // the old products look like new ones
  const others = feeds.value.filter((one) => one !== kept && one.locationKey !== fresh.locationKey)
  feeds.value = [kept, ...others].slice(0, PLACES_KEPT)
}

/** Pages that were dropped above the held ones leave the same room. The one that the buyer waits for comes with them. */
async function catchUp(fresh: RecommendFeed, held: RecommendFeed, place: Place): Promise<void> {
  try {
    while (!fresh.error && fresh.hasMore && fresh.lastPage < held.lastPage + Number(held.loading)) {
      addPage(fresh, await requestProductSearchPage({ pageSize: PAGE_SIZE, cursor: fresh.nextCursor, ...place }))
    }
    fresh.topPlaceholderHeights = held.topPlaceholderHeights
  } catch (failure) {
    fail(fresh, failure)
  }
}

function fail(target: RecommendFeed, failure: unknown): void {
  target.error = failure
  log('error', '[useHomeRecommend] 获取推荐商品失败:', failure)
}

let running: (Refresh & { end: Promise<void> }) | undefined

/** The page itself need not be there yet. One at a time for a place, but whoever asks for other products waits for no renewal. */
export function refreshProducts(place: Place, isRenewal = false): Promise<void> {
  const isShared = running && locationKey(running.place) === locationKey(place) && (isRenewal || !running.isRenewal)
  if (running && isShared) return running.end
  const end = refresh({ place, isRenewal }).finally(() => {
    if (running?.end === end) running = undefined
  })
  running = { place, isRenewal, end }
  return end
}

const isAwaited = ({ loading, nextDisplayOrder }: RecommendFeed) => loading && nextDisplayOrder === 0

/** "推荐商品", one feed for each place that products are delivered to. */
export function useHomeRecommend({ productLocation }: { productLocation: Ref<Place> }) {
  const feeds = keptFeeds()
  const key = computed(() => locationKey(productLocation.value))
  const feedHere = computed(() => feeds.value.find((feed) => feed.locationKey === key.value && !isAwaited(feed)))

  /** Until the products for a place that was found late are there, the last ones stay on the screen. */
  const recommendFeed = computed(() => feedHere.value ?? feeds.value.slice(0, 1).find((feed) => !isAwaited(feed)))

  /** For a place that was found late, and for products that have grown old while the buyer looked elsewhere. */
  const recommendRenew = () => refreshProducts(productLocation.value, true)

  async function recommendLoadMore(): Promise<void> {
    const target = feedHere.value
    if (!target?.hasMore && recommendFeed.value?.error) return recommendRenew()
    if (!target || target.loading || !target.hasMore) return
    target.loading = true
    target.error = undefined
    const known = target.nextDisplayOrder
    const place = productLocation.value
    try {
      let cursor: string | null
      do {
        cursor = target.nextCursor
        addPage(target, await requestProductSearchPage({ pageSize: PAGE_SIZE, cursor, ...place }))
        // nothing but fixed products: the buyer has nothing new to scroll through, and so no end to reach again
      } while (target.hasMore && target.nextDisplayOrder === known && target.nextCursor !== cursor)
    } catch (failure) {
      fail(target, failure)
    } finally {
      target.loading = false
    }
  }

  return {
    recommendFeed,
    /** a load for this place has finished, well or not */
    recommendInitialized: computed(() => feedHere.value !== undefined),
    recommendRefresh: () => refreshProducts(productLocation.value),
    recommendRenew,
    recommendLoadMore,
    /** Measured while the page still stands, for the day it is dropped. */
    updateRecommendPageHeight(page: number, heights: ColumnHeights): void {
      const found = feedHere.value?.pages.find((one) => one.page === page)
      if (found) found.heights = heights
    },
    clearRecommendTopPlaceholder(): void {
      if (feedHere.value) feedHere.value.topPlaceholderHeights = [0, 0]
    },
    /** The state itself stays: a home page below this one shows it too, and the next one takes over a running load. */
    clearRecommendState(): void {
      feeds.value = []
    },
  }
}
