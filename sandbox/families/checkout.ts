/*
 * Prices a buyer's goods, shows the result as a preview and turns a submission into an order. Both
 * go through quote, so a submission is priced afresh and compared with the amount and token that
 * the buyer got from the preview. Whatever can be refused is refused before stock, coupon, cart
 * and order change. A finished submission is remembered under its request id, and the first
 * question about a new order is answered with PROCESSING before the outcome shows.
 */
import { createHash } from 'node:crypto'
import { db, defineFamily, newId, Refusal, type Call } from '../kit'
import { toCents, toYuan } from '../money'
import { leavesGroup, price, sumOf, type Price, type Selection } from '../order/price'
import { address } from './address'
import { drop, lines as cartLines } from './cart'
import { specName, takeStock, whyNot } from './catalog'
import { use } from './coupon'
import { order, parts, place } from './order'
import { shop } from './shop'

declare module '../kit' {
  interface Db {
    checkout: {
      /** order by buyer and request id: the same request never makes a second one */
      requests: Map<string, string>
      /** orders in the making: nobody has asked about them yet */
      making: Set<string>
      /** why the next order can't be made; "" when it can */
      nextFailure: string
      /**
       * Message by order id, for orders that got an id but were never placed.
       */
      failures: Map<string, string>
    }
  }
}

/** What a preview and a submission both ask for, priced as of now. */
function quote(c: Call) {
  const cartItemIds = c.texts('cartItemIds')
  // Source 1 takes lines from the buyer's cart; any other source takes them from the request,
  // where the SKU id also serves as the line id.
  const bought =
    c.number('source') === 1
      ? cartLines(c.buyer.id, cartItemIds)
      : c.records('items').map((one) => ({
          id: one.text('skuId'),
          skuId: one.text('skuId'),
          quantity: one.number('quantity'),
        }))
  const mode = c.number('couponSelectionMode', 1)
  // Any mode other than 2 or 3 counts as 1, so a 7 is priced like a 1.
  const wanted: Selection = { mode: mode === 2 || mode === 3 ? mode : 1, userCouponId: c.text('userCouponId') }
  const sentTo = address(c.buyer.id, c.text('addressId'))
  const priced = price(c.buyer.id, bought, wanted)
  const lines = priced.shops.flatMap((one) => one.lines)
  // the cart has checked what was added to it step by step
  const heldOf = ({ quantity }: { quantity: number }) => (c.number('source') === 1 ? quantity : 0)
  // The line objects themselves are the keys. The preview must look reasons up with these same
  // objects, as a copy of a line would find nothing.
  const reasons = new Map(lines.map((line) => [line, whyNot(line.skuId, line.quantity, sentTo, heldOf(line))]))
  // In cents, so that the submission can compare it exactly. In the token below, a missing address
  // or coupon becomes null in the JSON, so a preview without them still gets a token.
  const payable = sumOf(priced.shops, 'payable')
  // binds the amount to what it was made for: an order of anything else is refused
  const token = createHash('sha256')
    .update(
      JSON.stringify([
        payable,
        sentTo?.addressId,
        priced.chosen?.userCouponId,
        lines.map((one) => [one.id, one.quantity]),
      ]),
    )
    .digest('hex')
    .slice(0, 32)
  return { ...priced, cartItemIds, wanted, sentTo, lines, reasons, payable, token }
}

/**
 * An option counts as selected by identity, so chosen has to be one of the option objects and not
 * a copy.
 */
function couponOptions({ options, chosen }: Price, lines: ReturnType<typeof quote>['lines']) {
  return options.map((option) => ({
    ...option.coupon,
    userCouponId: option.userCouponId,
    available: Number(!option.unavailableReason),
    unavailableReason: option.unavailableReason,
    selected: Number(option === chosen),
    mutexConfirmationRequired: Number(leavesGroup(option, lines)),
    projectedCouponAmount: toYuan(option.saving),
  }))
}

function preview(c: Call) {
  const q = quote(c)
  const unavailable = q.lines.filter((line) => q.reasons.get(line))
  return {
    available: !unavailable.length,
    fulfillmentMessage: unavailable[0] ? q.reasons.get(unavailable[0]) : '',
    unavailableItems: unavailable.map((line) => ({ skuId: line.skuId, unavailableReason: q.reasons.get(line) })),
    groups: q.shops.map(({ shopId, lines }) => {
      const of = shop(shopId)
      // Compares by identity again: the shops' lines are the very objects that quote flattened.
      const own = unavailable.filter((line) => lines.includes(line))
      return {
        supplierId: of?.supplierId ?? '',
        shopId,
        shopName: of?.shopName ?? '',
        shopLogo: of?.shopLogo ?? '',
        available: !own.length,
        unavailableReasons: own.map((line) => `${line.sku.spu.spuName}：${q.reasons.get(line)}`),
        items: lines.map(({ id, skuId, sku, unitPrice, quantity }) => ({
          id,
          skuId,
          spuId: sku.spu.id,
          productName: sku.spu.spuName,
          specName: specName(sku),
          mainImage: sku.skuImages[0] ?? '',
          unitPrice: toYuan(unitPrice),
          quantity,
        })),
      }
    }),
    couponOptions: couponOptions(q, q.lines),
    couponSelectionMode: q.wanted.mode,
    userCouponId: q.chosen?.userCouponId ?? '',
    mutexConfirmationRequired: Number(!!q.chosen && leavesGroup(q.chosen, q.lines)),
    promotionQuoteToken: q.token,
    itemAmount: toYuan(sumOf(q.shops, 'goods')),
    freightAmount: toYuan(sumOf(q.shops, 'freight')),
    activityAmount: toYuan(sumOf(q.shops, 'activity')),
    couponAmount: toYuan(sumOf(q.shops, 'coupon')),
    payableAmount: toYuan(q.payable),
  }
}

/**
 * A refusal of this kind is an ordinary answer with an empty order id, not an exception.
 */
const refused = (failureMessage: string) => ({ orderId: '', failureMessage, needPayment: 1 })

function submit(c: Call) {
  if (!c.has('requestId')) throw new Refusal('缺少请求编号')
  const request = `${c.buyer.id}:${c.text('requestId')}`
  // Looked up before pricing, because after the first success the cart lines are gone and the
  // stock has changed; a repeat would otherwise be refused. The buyer id in the key lets two
  // buyers use the same request id.
  const earlier = db.checkout.requests.get(request)
  if (earlier) return answer(earlier)

  const q = quote(c)
  if (!q.lines.length) return refused('商品已不在购物车中，请重新选择')
  if (!q.sentTo) return refused('请选择收货地址')
  // The buyer sends yuan: 36.9 becomes 3690 cents. The token also catches changes that leave the
  // amount alone, such as another address.
  if (q.payable !== toCents(c.number('expectedAmount')) || q.token !== c.text('promotionQuoteToken'))
    return refused('价格已变动，请重新确认')
  const reason = [...q.reasons.values()].find(Boolean)
  if (reason) return refused(reason)

  // Comes after the real refusals, so a planned failure waits for an order that would otherwise go
  // through.
  if (db.checkout.nextFailure) return failing()

  // The first change of state. A new check belongs above this line, or a refusal would leave stock
  // taken for no order.
  q.lines.forEach(({ skuId, quantity }) => takeStock(skuId, quantity))
  if (q.chosen) use(q.chosen.userCouponId)
  drop(c.buyer.id, q.cartItemIds)
  const { id } = place({
    buyerId: c.buyer.id,
    shops: q.shops,
    receiver: q.sentTo,
    remark: c.text('remark'),
    userCouponId: q.chosen?.userCouponId ?? '',
  })
  // Recorded once the order exists, so an attempt that breaks off earlier leaves the request id
  // free.
  db.checkout.requests.set(request, id)
  db.checkout.making.add(id)
  return answer(id)
}
/**
 * Worked out from the order's parts, so a repeated request gets it too. An order with nothing to
 * pay gives 0.
 */
const answer = (orderId: string) => ({
  orderId,
  failureMessage: '',
  needPayment: Number(parts(orderId).some((part) => part.payable > 0)),
})

/** The order fails while it is made. Its request is forgotten: the buyer may send it again. */
function failing() {
  const orderId = newId()
  // Copied before it is cleared: the failure hits one order, and the next one goes through again.
  db.checkout.failures.set(orderId, db.checkout.nextFailure)
  db.checkout.nextFailure = ''
  db.checkout.making.add(orderId)
  return { orderId, failureMessage: '', needPayment: 1 }
}

function saga(buyerId: string, orderId: string) {
  const failureMessage = db.checkout.failures.get(orderId) ?? ''
  // A failed order was never placed and has no buyer to compare, so the ownership check is skipped
  // for it.
  if (!failureMessage && order(orderId)?.buyerId !== buyerId) throw new Refusal('订单不存在')
  // delete returns true just once per order, so the first call says PROCESSING and the second
  // gives the outcome.
  if (db.checkout.making.delete(orderId)) return { orderId, sagaStatus: 'PROCESSING', failureMessage: '' }
  return { orderId, sagaStatus: failureMessage ? 'FAILED' : 'COMPLETED', failureMessage }
}

export default defineFamily({
  name: 'checkout',
  after: ['order'],
  routes: {
    'POST apis/order/buyer/checkout/preview': preview,
    'POST apis/order/buyer/submitOrder': submit,
    'GET apis/order/buyer/getOrderSaga': (c) => saga(c.buyer.id, c.text('orderId')),
  },
  controls: {
    'order.sagaFail { text }'(args, db) {
      db.checkout.nextFailure = args.text('text', '库存不足，下单失败')
    },
  },
  seed(db) {
    db.checkout = { requests: new Map(), making: new Set(), nextFailure: '', failures: new Map() }
  },
})
