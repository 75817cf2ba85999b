import { computed, ref, shallowRef } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { openPage } from '@/base/navigation/router'
import { quiet } from '@/base/request/request'
import { errorMessageOf, showFailure } from '@/base/request/showError'
import { log } from '@/host/log'
import { onPageLoad, onPageShow } from '@/host/pages'
import { useOrderDataAge } from '@/shared/order/orderData'
import { orderApi, type BuyerOrder, type OrderItem } from '@/shared/order/orders'
import {
  getItemReviewEntry,
  toReviewOrderItem,
  type ReviewEntryState,
  type ReviewOrderItem,
} from '@/shared/review/reviewRules'

export interface SelectableProduct extends ReviewOrderItem {
  action: ReviewEntryState
}

/** Everything that was bought with an order, and what each thing offers to review. */
export function useReviewProductSelection() {
  let ids = { orderId: '', subOrderId: '' }
  const orderDetail = shallowRef<BuyerOrder>()
  const loading = ref(false)
  const loadFailure = shallowRef<unknown>()

  const { isOutdated, isStuck, startLoading } = useOrderDataAge(loading, loadFailure)
  const loads = newestWins()
  async function fetchOrder(): Promise<void> {
    if (!ids.orderId) return
    const isNewest = loads.start()
    const setAge = startLoading()
    loading.value = true
    try {
      const answer = await orderApi.getBuyerOrderDetail(ids, quiet)
      if (!isNewest()) return
      orderDetail.value = answer
      setAge()
      loadFailure.value = undefined
    } catch (failure) {
      log('error', '[ReviewSelection] 获取订单商品失败:', failure)
      if (!isNewest()) return
      loadFailure.value = failure
      if (orderDetail.value) showFailure(failure, errorMessageOf(failure, '获取订单商品失败')) // else the page itself tells
    } finally {
      if (isNewest()) loading.value = false
    }
  }

  onPageLoad(({ orderId = '', subOrderId = '' }) => (ids = { orderId, subOrderId }))
  onPageShow(() => void fetchOrder())

  function actionOf({ canReview, reviewStatus }: OrderItem): ReviewEntryState {
    const entry = getItemReviewEntry(canReview, reviewStatus)
    return isOutdated.value ? { ...entry, disabled: true } : entry
  }

  return {
    products: computed(() =>
      (orderDetail.value?.items ?? []).map((item): SelectableProduct => ({
        ...toReviewOrderItem(item),
        action: actionOf(item),
      })),
    ),
    loading,
    loadFailure,
    isStuck,
    fetchOrder,
    handleProductAction({ id, action }: SelectableProduct): void {
      if (!id || !action.visible || action.disabled) return
      const path = action.kind === 'submit' ? '/pages/review/submit' : '/pages/review/additional'
      void openPage(path, { ...ids, orderItemId: id })
    },
  }
}
