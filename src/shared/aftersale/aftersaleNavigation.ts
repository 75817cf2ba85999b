import { waitBriefly } from '@/base/lateAnswers'
import { openPage } from '@/base/navigation/router'
import { quiet } from '@/base/request/request'
import { log } from '@/host/log'
import { toast } from '@/host/ui'
import { orderApi, type BuyerOrder, type OrderIds } from '@/shared/order/orders'
import type { AftersaleApplyResult } from './aftersales'

/** `undefined` from one that is on its way: it could not be had. */
type Loaded = BuyerOrder | Promise<BuyerOrder | undefined>

/** ms that the buyer waits for his new case */
const CASE_PATIENCE = 6000

/** Of a case that nobody has looked at yet the id stands only in the order, found by the case's number. */
async function findCaseId(
  { isSeen, aftersaleId, aftersaleNo }: AftersaleApplyResult,
  ids: OrderIds,
  order?: Loaded,
): Promise<string | undefined> {
  if (isSeen) return aftersaleId
  const asked = Promise.resolve(order).then((loaded) => loaded ?? orderApi.getBuyerOrderDetail(ids, quiet))
  const holder = await waitBriefly(asked, CASE_PATIENCE)
  return holder?.aftersales.find((one) => one.aftersaleNo && one.aftersaleNo === aftersaleNo)?.id
}

/** Opens the case that the buyer has just applied for, unless he has left the page that `isOnTop` speaks of. */
export async function navigateToAftersaleAfterApply(
  result: AftersaleApplyResult,
  ids: OrderIds,
  order?: Loaded,
  isOnTop = () => true,
): Promise<boolean> {
  try {
    const aftersaleId = await findCaseId(result, ids, order)
    if (!isOnTop()) return false
    if (aftersaleId) {
      await openPage('/pages/aftersales/detail', { aftersaleId })
      return true
    }
  } catch (failure) {
    log('error', '[afterSalesNavigation] 获取售后记录失败:', failure)
  }
  toast({ title: '申请成功，可在退款/售后中查看' })
  return false
}
