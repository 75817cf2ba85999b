import { openPage } from '@/base/navigation/router'
import { log } from '@/host/log'
import { toast } from '@/host/ui'
import { orderApi, type BuyerOrder, type OrderIds } from '@/shared/order/orders'
import type { AftersaleApplyResult } from './aftersales'

/** Opens the case that the buyer has just applied for. Its id stands only in the order, found by the case's number. */
export async function navigateToAftersaleAfterApply(
  result: AftersaleApplyResult,
  ids: OrderIds,
  order?: BuyerOrder,
): Promise<boolean> {
  try {
    const { aftersales } = order ?? (await orderApi.getBuyerOrderDetail(ids))
    const made = aftersales.find((one) => one.aftersaleNo && one.aftersaleNo === result.aftersaleNo)
    if (made) {
      await openPage('/pages/aftersales/detail', { aftersaleId: made.id })
      return true
    }
  } catch (failure) {
    log('error', '[afterSalesNavigation] 获取售后记录失败:', failure)
  }
  toast({ title: '申请成功，可在退款/售后中查看' })
  return false
}
