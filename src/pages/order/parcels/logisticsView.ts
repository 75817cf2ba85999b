/*
 * Picks one parcel of an order and turns what the merchant recorded on it into traces, a number
 * and a carrier name. The parcel goes from pickLogisticsPackage into toLogisticsView, and
 * summarize then reads the newest trace as a short status. A parcel with neither number nor trace
 * yields no view at all.
 */
import type { BuyerOrder, OrderPackage } from '@/shared/order/orders'

export interface LogisticsView {
  trackingNo: string
  companyName: string
  /** newest first */
  traces: { time: string; content: string }[]
}

/** The parcel that was asked for, else the first that the merchant has said something about. */
export function pickLogisticsPackage(
  order: BuyerOrder,
  wanted: { packageId?: string; packageNo?: string } = {},
): OrderPackage | undefined {
  const { packages } = order
  return (
    packages.find(
      ({ id, packageNo }) => (id && id === wanted.packageId) || (packageNo && packageNo === wanted.packageNo),
    ) ??
    packages.find((one) => one.logisticsCompany || one.logisticsNo || one.packageStatusText || one.shipTime) ??
    packages[0]
  )
}

/** No carrier's track: what the merchant recorded on the parcel. */
export function toLogisticsView(order: BuyerOrder, parcel: OrderPackage | undefined): LogisticsView | undefined {
  if (!parcel) return undefined
  const { packageStatusText: status, shipTime } = parcel
  const traces = []
  if (status) {
    const time = shipTime || parcel.createdTime || order.updatedTime || order.createdTime
    traces.push({ time, content: status })
  }
  // 已揽件，运输中 already tells of the sending, so no second trace is added; 待揽收 matches none of these
  // words and gets 商家已发货 below it.
  if (shipTime && !/发货|揽件|运输|签收/.test(status)) traces.push({ time: shipTime, content: '商家已发货' })
  const trackingNo = parcel.logisticsNo || parcel.packageNo
  if (!trackingNo && !traces.length) return undefined
  return { trackingNo, companyName: parcel.logisticsCompany || parcel.deliveryMethodText || '暂无物流公司', traces }
}

/** "待收货": what has not happened yet */
const STILL_TO_COME = /[待未](?:商家|买家)?(?:签收|送达|完成|收货|派送|运输|揽件|发货|转运)/g

export function summarize({ traces, trackingNo }: LogisticsView): string {
  const content = traces[0]?.content
  if (!content) return trackingNo ? '等待更新' : '暂无单号'
  // Without this, 待收货 would match 收货 below and read as 已签收; emptied, it falls through to 物流更新.
  const newest = content.replace(STILL_TO_COME, '')
  if (/签收|送达|完成|收货/.test(newest)) return '已签收'
  if (newest.includes('派送')) return '派送中'
  return /运输|揽件|发货|转运/.test(newest) ? '运输中' : '物流更新'
}
