import { computed, ref, shallowRef } from 'vue'
import { copyText } from '@/base/copyText'
import { isHandledAuthError } from '@/base/login/authError'
import { log } from '@/host/log'
import { onPageLoad } from '@/host/pages'
import { toast } from '@/host/ui'
import { orderApi, type BuyerOrder } from '@/shared/order/orders'
import { pickLogisticsPackage, summarize, toLogisticsView } from './logisticsView'

/** Where one parcel of an order stands. */
export function useLogistics() {
  const query = ref<Record<string, string>>({})
  const order = shallowRef<BuyerOrder>()
  const loading = ref(false)
  const hasLoadFailed = ref(false)

  async function fetchLogistics(): Promise<void> {
    const { orderId, subOrderId } = query.value
    if (!orderId || loading.value) return
    loading.value = true
    try {
      order.value = await orderApi.getBuyerOrderDetail({ orderId, subOrderId })
      hasLoadFailed.value = false
    } catch (failure) {
      log('error', '[Logistics] 获取物流信息失败:', failure)
      hasLoadFailed.value = true
      if (!isHandledAuthError(failure)) toast({ title: '获取物流信息失败' })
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
    loading,
    hasLoadFailed,
    handleRetry: fetchLogistics,
    logistics,
    summaryStatus: computed(() => (logistics.value ? summarize(logistics.value) : '')),
    receiver: computed(() => {
      const of: Partial<BuyerOrder> = order.value ?? {}
      const parts = [of.receiverProvince, of.receiverCity, of.receiverDistrict, of.receiverAddress]
      const address = parts.filter(Boolean).join('')
      return of.receiverName || of.receiverPhone || address
        ? { name: of.receiverName || '收货人', phone: of.receiverPhone, address }
        : undefined
    }),
    handleCopy: copyText,
  }
}
