/*
 * Lists the buyer's reviews, page by page, or just those of one sub-order when the page query
 * names it. The query is stored on load and the list renewed whenever the page shows. A tap on a
 * product looks it up first, waiting only briefly, and a review that still allows an addition can
 * open the form for it.
 */
import { computed, ref } from 'vue'
import { waitBriefly } from '@/base/lateAnswers'
import { usePagination } from '@/base/lists/usePagination'
import { openPage } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { showErrorToast } from '@/base/request/showError'
import { log } from '@/host/log'
import { onPageLoad, onPageShow } from '@/host/pages'
import { toast } from '@/host/ui'
import { fetchProductDetail } from '@/shared/product/products'
import { getMyReviewPage, getSubOrderReviews, type BuyerReview } from '@/shared/review/reviews'

/** The buyer's own reviews, or those of one part of an order. */
export function useReviews() {
  const { isOnTop } = useOwnPage()
  const subOrderId = ref('')

  const { list, loading, error, hasMore, refresh, renew, loadMore } = usePagination<BuyerReview>(
    async ({ page, size }) => {
      if (subOrderId.value) {
        const all = await getSubOrderReviews(subOrderId.value)
        // The whole sub-order comes in one answer, so the total is its length and there is no
        // further page to ask for.
        return { list: all, total: all.length }
      }
      return getMyReviewPage({ pageNum: page, pageSize: size, count: true })
    },
    { immediate: false, getItemKey: ({ id }) => id, hasShortPages: true, isOwn: true },
  )

  onPageLoad((query) => (subOrderId.value = query.subOrderId ?? ''))
  onPageShow(() => void renew())

  /** the product being looked up before it is opened */
  const openingProductId = ref('')
  async function handleProductClick({ spuId: id }: Pick<BuyerReview, 'spuId'>): Promise<void> {
    // Further taps are ignored until the first look-up has ended, so one page opens and not
    // several.
    if (!id || openingProductId.value) return
    openingProductId.value = id
    try {
      const detail = await waitBriefly(fetchProductDetail(id, undefined, true)) // the product's page loads it too
      // Only an answer with an empty id means that there is no such product. When the wait ends
      // without an answer, detail is undefined and the page opens all the same, unless the buyer
      // has moved on.
      if (detail?.id === '') toast({ title: '商品信息不存在' })
      else if (isOnTop()) await openPage('/pages/product/detail', { id })
    } catch (failure) {
      log('error', '[Reviews] 获取商品详情失败:', failure)
      // If another page is on top by now, the failure is only logged.
      if (isOnTop()) showErrorToast(failure, '请求失败')
    } finally {
      openingProductId.value = ''
    }
  }

  return {
    reviews: list,
    loading,
    loadFailure: error,
    isOrderReviews: computed(() => subOrderId.value !== ''),
    hasMore,
    fetchReviews: refresh,
    loadMore,
    openingProductId,
    handleProductClick,
    handleAdditionalReview({ canAdditionalReview, orderItemId }: BuyerReview): void {
      if (canAdditionalReview === 1 && orderItemId) void openPage('/pages/review/additional', { orderItemId })
    },
  }
}
