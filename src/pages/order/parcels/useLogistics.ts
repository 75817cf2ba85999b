/*
 * Loads the order named in the page's address and derives the parcel's track, its summary and the
 * receiver from it. The query is kept in a ref, which both the request and the choice of the
 * parcel read, so a retry repeats the same question.
 */
import { computed, ref } from 'vue'
import { copyText } from '@/base/copyText'
import { quiet } from '@/base/request/request'
import { useAnswer } from '@/base/useAnswer'
import { onPageLoad } from '@/host/pages'
import { orderApi } from '@/shared/order/orders'
import { pickLogisticsPackage, summarize, toLogisticsView } from './logisticsView'

/** Where one parcel of an order stands. */
export function useLogistics() {
  const query = ref<Record<string, string>>({})
  const {
    value: order,
    loading,
    failure: loadFailure,
    reload: fetchLogistics,
  } = useAnswer(
    () => {
      const { orderId = '', subOrderId } = query.value
      return orderApi.getBuyerOrderDetail({ orderId, subOrderId }, quiet)
    },
    { logText: '[Logistics] 获取物流信息失败:' },
  )

  onPageLoad((given) => {
    // Must come before the fetch, which reads orderId from here; without an orderId nothing is
    // asked.
    query.value = given
    if (given.orderId) void fetchLogistics()
  })

  const logistics = computed(
    () => order.value && toLogisticsView(order.value, pickLogisticsPackage(order.value, query.value)),
  )
  return {
    hasOrderId: computed(() => Boolean(query.value.orderId)),
    loading,
    loadFailure,
    handleRetry: fetchLogistics,
    logistics,
    summaryStatus: computed(() => (logistics.value ? summarize(logistics.value) : '')),
    receiver: computed(() => {
      if (!order.value) return undefined
      const { receiverProvince, receiverCity, receiverDistrict, receiverAddress, receiverName, receiverPhone } =
        order.value
      const address = receiverProvince + receiverCity + receiverDistrict + receiverAddress
      // The name 收货人 fills in when there is a phone or an address; with all three empty there is
      // no receiver.
      return receiverName || receiverPhone || address
        ? { name: receiverName || '收货人', phone: receiverPhone, address }
        : undefined
    }),
    handleCopy: copyText,
  }
}
