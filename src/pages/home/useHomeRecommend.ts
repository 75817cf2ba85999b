import { computed, type Ref } from 'vue'
import { fetchRecommendedProducts } from '@/api/products'
import { requestProductSearchPage } from '@/api/search'
import { log } from '@/host/log'
import { newestWins, oneAtATimeFor } from '@/utils/lateAnswers'
import { resetPageState, usePageState } from '@/utils/pageState'
import { locationKey, type ProductLocation } from '@/utils/region'
import { addPage, createFeed, setFixedProducts, type ColumnHeights, type RecommendFeed } from './recommendFeed'

const HOME_RECOMMEND_STATE_KEY = 'home:recommendAllLocationStates:v6'
const PAGE_SIZE = 10
const PLACES_KEPT = 2

/** "推荐商品", one feed for each place that products are delivered to. */
export function useHomeRecommend({ productLocation }: { productLocation: Ref<ProductLocation | undefined> }) {
  /** the one used last comes first */
  const feeds = usePageState<RecommendFeed[]>(HOME_RECOMMEND_STATE_KEY, [])
  const key = computed(() => locationKey(productLocation.value))
  const feedHere = computed(() => feeds.value.find((feed) => feed.locationKey === key.value))

  /** Until the products for a new place are there, those for the last one stay on the screen. */
  const recommendFeed = computed(() => feedHere.value ?? feeds.value[0])

  const refreshes = newestWins()

  /** Products on the screen stay until the new ones are there. */
  async function refresh(): Promise<void> {
    const isCurrent = refreshes.start()
    feeds.value = feeds.value.filter(({ nextDisplayOrder }) => nextDisplayOrder > 0)
    const place = productLocation.value
    const fresh = createFeed(key.value)
    const [fixed, page] = await Promise.allSettled([
      fetchRecommendedProducts(place),
      requestProductSearchPage({ pageSize: PAGE_SIZE, ...place }),
    ])
    if (!isCurrent()) return

    if (fixed.status === 'fulfilled') setFixedProducts(fresh, fixed.value)
    else log('error', '[useHomeRecommend] 获取固定推荐商品失败:', fixed.reason)
    if (page.status === 'fulfilled') addPage(fresh, page.value)
    else fail(fresh, page.reason)

    const others = feeds.value.filter((one) => one.locationKey !== fresh.locationKey)
    const before = feeds.value.find((one) => one.locationKey === fresh.locationKey)
    const kept = fresh.error !== undefined && before?.pages.length ? before : fresh
    feeds.value = [kept, ...others].slice(0, PLACES_KEPT)
  }
  const recommendRefresh = oneAtATimeFor(() => key.value, refresh)

  async function recommendLoadMore(): Promise<void> {
    const target = feedHere.value
    if (!target || target.loading || !target.hasMore) return
    target.loading = true
    target.error = undefined
    try {
      const cursor = target.nextCursor
      addPage(target, await requestProductSearchPage({ pageSize: PAGE_SIZE, cursor, ...productLocation.value }))
    } catch (failure) {
      fail(target, failure)
    } finally {
      target.loading = false
    }
  }

  function fail(target: RecommendFeed, failure: unknown): void {
    target.error = failure
    log('error', '[useHomeRecommend] 获取推荐商品失败:', failure)
  }

  return {
    recommendFeed,
    /** a load for this place has finished, well or not */
    recommendInitialized: computed(() => feedHere.value !== undefined),
    recommendRefresh,
    recommendLoadMore,
    /** Measured while the page still stands, for the day it is dropped. */
    updateRecommendPageHeight(page: number, heights: ColumnHeights): void {
      const found = feedHere.value?.pages.find((one) => one.page === page)
      if (found) found.heights = heights
    },
    clearRecommendTopPlaceholder(): void {
      if (feedHere.value) feedHere.value.topPlaceholderHeights = [0, 0]
    },
    clearRecommendState: (): void => resetPageState(HOME_RECOMMEND_STATE_KEY),
  }
}
