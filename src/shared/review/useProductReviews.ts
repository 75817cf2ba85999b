/*
 * Holds the review state of one product and drives its loading: the summary through useAnswer, the
 * list page by page. initialize names the product and clears the state, after which the caller
 * asks for the summary and the first page itself; loadMore then appends, and changeTag starts over
 * with another tag. The list requests all run through loadPage, where one newest-wins guard
 * decides whether an answer may still touch the refs.
 */
import { computed, ref, shallowRef } from 'vue'
import { askedTwice, newestWins } from '@/base/lateAnswers'
import type { ServerPage } from '@/base/lists/paging'
import { useAnswer } from '@/base/useAnswer'
import { log } from '@/host/log'
import { fetchProductReviewPage, fetchProductReviewSummary, type ProductReview } from './reviews'

/** What buyers say about one product: the summary, and the reviews page by page, all of them or those of one tag. */
export function useProductReviews({ pageSize = 10 } = {}) {
  const spuId = ref('')
  /** "" for all */
  const tagType = ref('')
  const {
    value: summary,
    loading: summaryLoading,
    reload: loadSummary,
    reset: resetSummary,
  } = useAnswer(() => askedTwice(() => fetchProductReviewSummary(spuId.value)), {
    logText: '[ProductReviews] 获取评价摘要失败:',
  })
  const reviews = shallowRef<readonly ProductReview[]>([])
  const reviewsLoading = ref(false)
  const reviewsFailure = shallowRef<unknown>()
  const loadingMore = ref(false)
  const loadMoreFailed = ref(false)
  const hasMore = ref(false)
  // The page loaded last. It moves only once an answer has been taken in, so after a failed
  // loadMore the next try asks for the same page again.
  let page = 1
  /** rows of the loaded pages, with the empty ones that are not shown */
  let received = 0

  const reviewLoads = newestWins()

  function emptyList() {
    reviews.value = []
    hasMore.value = false
    page = 1
  }

  /** Requests nothing; answers for the product shown before no longer count. */
  function initialize(id: string, tag = '') {
    resetSummary()
    reviewLoads.cancel()
    spuId.value = id
    tagType.value = tag
    emptyList()
    reviewsFailure.value = undefined
    for (const flag of [reviewsLoading, loadingMore, loadMoreFailed]) flag.value = false
  }

  async function fetchSummary() {
    if (spuId.value && !summaryLoading.value) await loadSummary()
  }

  // Also updates received, so it must run once for each accepted answer. A page count from the
  // server decides first, then the total, and without both a full page counts as a sign of more:
  // at pageSize 10, 9 rows with 1 left out make 10, so paging goes on.
  function isMoreAfter(pageNum: number, { list, leftOut = 0, pages = 0, total }: ServerPage<ProductReview>): boolean {
    const rows = list.length + leftOut
    received = pageNum === 1 ? rows : received + rows
    if (pages > 0) return pageNum < pages
    return total === undefined ? rows >= pageSize : received < total
  }

  async function loadPage(pageNum: number) {
    if (!spuId.value) return
    const isFirst = pageNum === 1
    const isNewest = reviewLoads.start()
    // Both flags are written, since a first page may overtake a running loadMore, whose own
    // finally then no longer clears loadingMore.
    reviewsLoading.value = isFirst
    loadingMore.value = !isFirst
    if (isFirst) reviewsFailure.value = undefined
    loadMoreFailed.value = false
    try {
      const answer = await fetchProductReviewPage({ pageNum, pageSize, spuId: spuId.value, tagType: tagType.value })
      if (!isNewest()) return
      // A shallowRef notices a new array but not a push into the old one.
      reviews.value = isFirst ? answer.list : [...reviews.value, ...answer.list]
      hasMore.value = isMoreAfter(pageNum, answer)
      page = pageNum
    } catch (failure) {
      log('error', '[ProductReviews] 获取商品评价失败:', failure)
      if (!isNewest()) return
      if (isFirst) reviewsFailure.value = failure
      else loadMoreFailed.value = true
    } finally {
      if (isNewest()) reviewsLoading.value = loadingMore.value = false
    }
  }

  const fetchReviews = () => loadPage(1)

  async function loadMore() {
    if (hasMore.value && !reviewsLoading.value && !loadingMore.value) await loadPage(page + 1)
  }

  async function changeTag(tag = '') {
    // The same tag again does nothing while rows are shown; with an empty list it loads once more,
    // which serves as a retry.
    if (tag === tagType.value && reviews.value.length) return
    tagType.value = tag
    emptyList()
    await fetchReviews()
  }

  return {
    spuId,
    tagType,
    summary,
    reviews,
    summaryLoading,
    reviewsLoading,
    reviewsFailure,
    loadingMore,
    loadMoreFailed,
    hasMore,
    loadMoreStatus: computed(() => (loadMoreFailed.value ? 'error' : hasMore.value ? 'loading' : 'nomore')),
    initialize,
    fetchSummary,
    fetchReviews,
    loadMore,
    changeTag,
  }
}
