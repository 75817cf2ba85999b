/*
 * Lists the items of one order with the review step that each offers. Loading the page just stores
 * the ids, and showing it fetches the order, so a return from a review form brings fresh states. A
 * tap opens the form for a first or a later review and passes the same ids on.
 */
import { computed } from 'vue'
import { openPage } from '@/base/navigation/router'
import { quiet } from '@/base/request/request'
import { showErrorToast } from '@/base/request/showError'
import { onPageLoad, onPageShow } from '@/host/pages'
import { useOrderAnswer } from '@/shared/order/orderData'
import { orderApi, type OrderItem } from '@/shared/order/orders'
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
  const {
    value: orderDetail,
    loading,
    failure: loadFailure,
    isOutdated,
    isStuck,
    reload: fetchOrder,
  } = useOrderAnswer(() => orderApi.getBuyerOrderDetail(ids, quiet), {
    logText: '[ReviewSelection] 获取订单商品失败:',
    tell: (failure) => showErrorToast(failure, '获取订单商品失败'),
  })

  onPageLoad(({ orderId = '', subOrderId = '' }) => (ids = { orderId, subOrderId }))
  onPageShow(() => void (ids.orderId && fetchOrder()))

  function actionOf({ canReview, reviewStatus }: OrderItem): ReviewEntryState {
    const entry = getItemReviewEntry(canReview, reviewStatus)
    // While the order on show is outdated, the entry stays visible but is disabled, and
    // handleProductAction refuses it too. The spread makes a copy, leaving the entry from the
    // rules untouched.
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
      // The item's id is needed by the form that opens, so an item without one does nothing.
      if (!id || !action.visible || action.disabled) return
      const path = action.kind === 'submit' ? '/pages/review/submit' : '/pages/review/additional'
      void openPage(path, { ...ids, orderItemId: id })
    },
  }
}
