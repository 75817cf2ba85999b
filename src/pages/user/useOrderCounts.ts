import { orderApi } from '@/api/orders'
import { normalizeOrderStatus } from '@/api/orderStatus'
import { log } from '@/host/log'
import { sameBuyer } from '@/utils/lateAnswers'
import { usePageState } from '@/utils/pageState'
import { quiet } from '@/utils/request'

/** Orders that wait for somebody; nobody needs the number of the finished ones. */
const COUNTED = ['PENDING_PAYMENT', 'PENDING_SHIPMENT', 'PENDING_RECEIPT']

/** How many orders the order list holds under each status. Without an answer no number shows. */
export function useOrderCounts() {
  const orderCounts = usePageState<Record<string, number>>('order:counts', {})

  async function fetchOrderCounts(): Promise<void> {
    const isSameBuyer = sameBuyer()
    try {
      const tabs = await orderApi.getStatusList()
      const count = async (status: string): Promise<[string, number]> => {
        const tab = tabs.find(({ orderStatus }) => normalizeOrderStatus(orderStatus) === normalizeOrderStatus(status))
        if (!tab) return [status, 0]
        const query = { pageNum: 1, pageSize: 1, count: true, orderStatus: tab.orderStatus }
        const { total } = await orderApi.getList(query, quiet)
        return [status, total ?? 0]
      }
      const counts = Object.fromEntries(await Promise.all(COUNTED.map(count)))
      if (isSameBuyer()) orderCounts.value = counts
    } catch (failure) {
      log('warn', '[useOrderCounts] 获取订单数量失败:', failure)
    }
  }

  return { orderCounts, fetchOrderCounts }
}
