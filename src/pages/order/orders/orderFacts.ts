/*
 * Builds the labelled order information for the detail page, taking for several rows a second
 * source where the first is empty.
 */
import { noPackage, type BuyerOrder } from '@/shared/order/orders'
import { dateTimeOrText, filledRows, isOnItsWay, type InfoRow } from '../parcels/orderPackages'

const payMethods: Record<string, string> = {
  wechat: '微信支付',
  wxpay: '微信支付',
  wx_pay: '微信支付',
  alipay: '支付宝',
  balance: '余额支付',
}

function payMethodOf(order: BuyerOrder): string {
  const text = order.paymentMethodText || order.payTypeText
  // Case does not matter, so `WECHAT` gives 微信支付; a text without an entry is shown as it came.
  return payMethods[text.toLowerCase()] ?? text
}

/** "订单信息" of the detail page. */
export function toOrderInfoRows(order: BuyerOrder): InfoRow[] {
  // The first package on its way supplies the delivery method and time that the order itself
  // lacks. `noPackage` keeps the reads below valid when there is none.
  const shipped = order.packages.find(isOnItsWay) ?? noPackage
  return filledRows([
    { key: 'orderNo', label: '订单编号', value: order.subOrderNo || order.orderNo, copyable: true },
    { key: 'createdTime', label: '创建时间', value: dateTimeOrText(order.createdTime || order.updatedTime) },
    { key: 'payMethod', label: '支付方式', value: payMethodOf(order) },
    { key: 'payTime', label: '支付时间', value: dateTimeOrText(order.payTime || order.paidTime) },
    {
      key: 'deliveryMethodText',
      label: '发货方式',
      value: order.deliveryMethodText || shipped.deliveryMethodText,
    },
    { key: 'deliveryTime', label: '发货时间', value: dateTimeOrText(order.shipTime || shipped.shipTime) },
    { key: 'cancelTime', label: '取消时间', value: dateTimeOrText(order.cancelTime) },
  ])
}
