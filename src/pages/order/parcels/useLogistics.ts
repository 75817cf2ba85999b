import { computed, ref, shallowRef } from 'vue'
import { copyText } from '@/base/copyText'
import { quiet } from '@/base/request/request'
import { log } from '@/host/log'
import { onPageLoad } from '@/host/pages'
import { orderApi, type BuyerOrder } from '@/shared/order/orders'
import { pickLogisticsPackage, summarize, toLogisticsView } from './logisticsView'

/** Where one parcel of an order stands. */
export function useLogistics() {
  const query = ref<Record<string, string>>({})
  const order = shallowRef<BuyerOrder>()
  const loading = ref(false)
  const loadFailure = shallowRef<unknown>()

  async function fetchLogistics(): Promise<void> {
    const { orderId, subOrderId } = query.value
    if (!orderId || loading.value) return
    loading.value = true
    try {
      order.value = await orderApi.getBuyerOrderDetail({ orderId, subOrderId }, quiet)
      loadFailure.value = undefined
    } catch (failure) {
      log('error', '[Logistics] 获取物流信息失败:', failure)
      loadFailure.value = failure
    }
    loading.value = false
  }

  onPageLoad((given) => {
    query.value = given
    void fetchLogistics()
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
      return receiverName || receiverPhone || address
        ? { name: receiverName || '收货人', phone: receiverPhone, address }
        : undefined
    }),
    handleCopy: copyText,
  }
}
