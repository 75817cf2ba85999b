import { spus } from '../../../sandbox/families/catalog'
import { partsOf } from '../../../sandbox/families/order'
import { db } from '../../../sandbox/kit'
import { toCents } from '../../../sandbox/money'
import { logInOn } from './hurriedPhone'
import { letPass } from './mishaps'
import type { BadDay } from './runChaos'

/** One buyer who wants one thing, once. */
export interface Buying extends BadDay {
  buyerId: string
  token: string
  /** where the purchase begins, and begins anew while there is no order */
  start: string
  /** bought at once, not from the cart */
  isBuyNow: boolean
  skuIds: string[]
  cartItemIds: string[]
  /** asks the server as this buyer does, from elsewhere */
  call(path: string, body: object): Promise<unknown>
  /** orders lines of the cart, and answers the way to their cashier */
  order(cartItemIds: string[]): Promise<string>
  /** amounts that stood on a pressed pay button, in cents */
  agreed: Set<number>
}

const O = 'apis/order/buyer'

const WAYS = ['product', 'cart', 'confirmation', 'cashier'] as const

/** What is sold by the piece, and never runs out here. */
export const plainGoods = () =>
  spus().filter((one) => one.status === 4 && one.minOrderQty === 1 && (one.skus[0]?.stockQty ?? 0) > 50)

export async function newBuying(day: BadDay, wantedWay?: (typeof WAYS)[number]): Promise<Buying> {
  const { page, sandbox } = day
  const { upTo, pick } = day.luck
  const { buyerId, token, phone } = sandbox.control('buyer.create') as { buyerId: string; phone: string; token: string }
  const call = async (path: string, body: object) => {
    const answer = await fetch(`http://127.0.0.1:${sandbox.port}/api.sandbox.test/${path}`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', authorization: `Bearer ${token}` },
      body: JSON.stringify(body),
    })
    return (await answer.json()).data
  }
  const place = { province: '浙江省', city: '杭州市', district: '西湖区', detailAddress: '文三路1号' }
  for (const receiverName of ['王麦', '林可']) {
    await call('apis/user/buyer/address/add', { ...place, receiverName, receiverPhone: phone })
  }
  for (const coupon of ['free', 'amount']) {
    sandbox.control('coupon.give', { buyerId, coupon: db.names[`coupon.${coupon}`] })
  }
  await logInOn(page, { id: buyerId, phone, token })

  const agreed = new Set<number>()
  async function order(cartItemIds: string[]): Promise<string> {
    const wanted = { source: 1, cartItemIds, addressId: db.address.get(buyerId)?.[0]?.addressId }
    const { promotionQuoteToken, payableAmount } = await call(`${O}/checkout/preview`, wanted)
    const request = { ...wanted, promotionQuoteToken, expectedAmount: payableAmount, requestId: cartItemIds.join() }
    const { orderId } = await call(`${O}/submitOrder`, request)
    agreed.add(toCents(payableAmount))
    letPass(day)
    return `pages/payment/index?orderId=${orderId}`
  }

  letPass(day)
  const buying = { ...day, buyerId, token, agreed, isBuyNow: false, cartItemIds: [], call, order }
  const way = wantedWay ?? pick(WAYS)
  if (way === 'product') {
    const start = `pages/product/detail?id=${db.names['spu.single']}`
    const skuIds = spus()
      .filter(({ id }) => id === db.names['spu.single'])
      .flatMap(({ skus }) => skus.map(({ id }) => id))
    return { ...buying, isBuyNow: true, start, skuIds }
  }

  const goods = plainGoods()
  for (let line = 0; line <= upTo(2); line++) {
    await call(`${O}/cart/add`, { skuId: pick(goods)?.skus[0]?.id, quantity: 1 + upTo(3) })
  }
  letPass(day)
  const lines = db.cart.get(buyerId) ?? []
  const cartItemIds = lines.map(({ id }) => id)
  const held = { ...buying, cartItemIds, skuIds: lines.map(({ skuId }) => skuId) }
  if (way === 'cart') return { ...held, start: 'pages/cart/index' }
  if (way === 'confirmation') return { ...held, start: `pages/order/confirm?cartItemIds=${cartItemIds.join()}` }
  return { ...held, start: await order(cartItemIds) } // ordered already, so that the cashier's mishaps get their share
}

/** Where "pay" leads among the buyer's orders: to one shop's part. "" when there is nothing to pay. */
export function cashierOf({ buyerId }: Buying): string {
  const due = partsOf(buyerId).find(({ status }) => status === 0)
  return due ? `pages/payment/index?orderId=${due.orderId}&subOrderId=${due.id}&paymentTarget=SUB_ORDER` : ''
}

export function isPaid({ buyerId }: Buying): boolean {
  const bought = partsOf(buyerId)
  return bought.length > 0 && bought.every(({ status }) => status === 1)
}

/** What must be true whatever has happened: one order, paid once, for an amount that stood on the button. */
export function judge({ buyerId, agreed }: Buying): string | undefined {
  const all = partsOf(buyerId)
  const orders = new Set(all.map(({ orderId }) => orderId)).size
  if (orders !== 1) return `${orders} orders for one purchase`
  const total = all.reduce((sum, { payable }) => sum + payable, 0)
  if (!agreed.has(total)) return `the order costs ${total / 100}, which was on no button`
  const payments = [...db.payment.payments.values()].filter((one) => one.buyerId === buyerId)
  if (payments.some(({ payStatus }) => payStatus === 4)) return 'money was taken twice'
  const charged = payments.filter(({ payStatus }) => payStatus === 2)
  if (charged.reduce((sum, { amount }) => sum + amount, 0) !== total) return 'the payments are not what the order costs'
  return db.cart.get(buyerId)?.length ? 'the ordered goods are still in the cart' : undefined
}
