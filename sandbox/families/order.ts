/*
 * Takes orders from placing to delivery, with one part for each shop. A part has its own status,
 * payment and parcels, and record joins parts into what the app shows. After placing, status
 * changes go through move, which stamps times, emits events and lets workOn schedule the
 * merchant's next step; step ships goods first where needed. Seeding alone writes statuses
 * directly, through past. Orders and parts live in two maps of db.order, linked by orderId.
 */
import {
  clock,
  DAY,
  db,
  defineFamily,
  emit,
  MINUTE,
  name,
  named,
  newId,
  page,
  Refusal,
  SECOND,
  time,
  type Fields,
} from '../kit'
import type { PricedShop } from '../order/price'
import { joined, recordOf, type statusTexts } from '../order/record'
import { seedOrders } from '../seed/orders'
import type { Address } from './address'
import { isRefunded } from './aftersale'
import { specName } from './catalog'

/** Amounts are cents. */
export interface OrderItem {
  id: string
  skuId: string
  spuId: string
  spuName: string
  skuSpec: string
  skuImage: string
  unitPrice: number
  quantity: number
  /** what the buyer pays for all of it, without freight: a refund gives shares of it back */
  paid: number
  isFrozen: boolean
  isWeighed: boolean
  /** "" until it is shipped */
  packageNo: string
}
export interface Package {
  id: string
  packageNo: string
  packageStatusText: string
  warehouseName: string
  tempLayerText: string
  deliveryMethodText: string
  logisticsCompany: string
  logisticsNo: string
  shipTime: string
  createdTime: string
  /**
   * The ids of the items inside. ship sets these and each item's packageNo together, and the two
   * have to agree.
   */
  itemIds: string[]
}
/** 0 待支付 → 1 待接单 → 2 已接单 → 3 备货中 → 4 称重中 → 5 待发货 → 6 部分发货 → 7 已发货 → 8 已完成; 10 已取消, 11 已关闭 */
export type Status = keyof typeof statusTexts

/** One shop's part of an order. */
export interface Part {
  id: string
  subOrderNo: string
  orderId: string
  shopId: string
  status: Status
  goods: number
  freight: number
  activity: number
  coupon: number
  payable: number
  items: OrderItem[]
  packages: Package[]
  /** 1 WeChat, 2 Alipay */
  payMethod: 0 | 1 | 2
  /**
   * The time of the last move. For a finished part, account closing counts seven days from here.
   */
  updatedTime: string
  payTime: string
  shipTime: string
  cancelTime: string
}
export interface Order {
  id: string
  orderNo: string
  buyerId: string
  receiver: Address
  remark: string
  userCouponId: string
  createdTime: string
  /**
   * Milliseconds on the sandbox clock, at which parts still unpaid are cancelled.
   */
  payUntil: number
}
declare module '../kit' {
  interface Db {
    order: {
      orders: Map<string, Order>
      parts: Map<string, Part>
      /** after how many seconds the merchants do by themselves what is open; 0: never */
      auto: number
    }
  }
}

const PAY_WITHIN = 30 * MINUTE

export const order = (id: string): Order | undefined => db.order.orders.get(id)
export const part = (subOrderId: string): Part | undefined => db.order.parts.get(subOrderId)
/**
 * A Map keeps the order of insertion, so parts come in the order of the shops, and the first one
 * is the same each time.
 */
export const parts = (orderId: string): Part[] => [...db.order.parts.values()].filter((one) => one.orderId === orderId)
const isOf = (buyerId: string) => (one: Part) => order(one.orderId)?.buyerId === buyerId
/** Newest first. */
export const partsOf = (buyerId: string): Part[] =>
  [...db.order.parts.values()]
    .filter(isOf(buyerId))
    .sort((a, b) => (order(b.orderId)?.createdTime ?? '').localeCompare(order(a.orderId)?.createdTime ?? ''))

/** The order as the app shows it: one shop's part, or all parts that are equally far when no part is named. */
export function record(orderId: string, subOrderId = '') {
  const all = parts(orderId)
  // Of parts at 1, 1 and 7, the two at 1 are shown. Cancelled parts have high numbers, so they
  // appear only when no other part is below them. Without parts this is Infinity, and the order is
  // refused below.
  const lowest = Math.min(...all.map(({ status }) => status))
  const [first, ...others] = all.filter((one) => (subOrderId ? one.id === subOrderId : one.status === lowest))
  const of = order(orderId)
  if (!of || !first) throw new Refusal('订单不存在')
  return joined([recordOf(of, first), ...others.map((one) => recordOf(of, one))])
}

/**
 * Stores the order before its parts, because move looks the order up when a free part is paid.
 * Amounts are taken as the caller priced them.
 */
export function place(o: {
  buyerId: string
  shops: readonly PricedShop[]
  receiver: Address
  remark: string
  userCouponId: string
  at?: number
}): Order {
  const { shops, at = clock.now(), ...fields } = o
  const createdTime = time(at)
  // The count keeps orders of the same second apart: with 6 orders stored, the next number ends in
  // 0007.
  const orderNo = `SH${createdTime.replace(/\D/g, '')}${String(db.order.orders.size + 1).padStart(4, '0')}`
  const made: Order = { ...fields, id: newId(), orderNo, createdTime, payUntil: at + PAY_WITHIN }
  db.order.orders.set(made.id, made)
  // Whatever the shop holds beside its lines is spread into the part, which is where shopId,
  // freight, payable and the other amounts come from.
  shops.forEach(({ lines, ...amounts }, i) => {
    const id = newId()
    db.order.parts.set(id, {
      id,
      subOrderNo: `${orderNo}-${i + 1}`,
      orderId: made.id,
      status: 0,
      ...amounts,
      payMethod: 0,
      packages: [],
      updatedTime: createdTime,
      payTime: '',
      shipTime: '',
      cancelTime: '',
      items: lines.map(({ skuId, sku, quantity, unitPrice, goods, activity, coupon }) => ({
        id: newId(),
        skuId,
        spuId: sku.spu.id,
        spuName: sku.spu.spuName,
        skuSpec: specName(sku),
        skuImage: sku.skuImages[0] ?? '',
        unitPrice,
        quantity,
        paid: goods - activity - coupon,
        isFrozen: sku.spu.storage === 'frozen',
        isWeighed: sku.spu.pricingType === 1,
        packageNo: '',
      })),
    })
  })
  // Looks at the status when the time is up, so only the parts still unpaid are cancelled and the
  // paid ones go on.
  clock.at(made.payUntil, () => parts(made.id).forEach((one) => one.status === 0 && move(one.id, 10)))
  // Nothing to pay means paid at once, with payMethod left at 0; otherwise the timer would cancel
  // the part.
  for (const free of parts(made.id)) if (!free.payable) pay(free.id, 0)
  return made
}

const linesOf = ({ items }: Part) => items.map(({ skuId, quantity }) => ({ skuId, quantity }))

/**
 * Passes over an unknown id in silence, where move refuses it. The caller has to see to it that
 * the part is still at 0.
 */
export function pay(subOrderId: string, payMethod: Part['payMethod']): void {
  const paid = part(subOrderId)
  if (!paid) return
  paid.payMethod = payMethod
  move(subOrderId, 1)
}

/** Brings one shop's part to a status and tells whoever follows it. */
export function move(subOrderId: string, status: Status): void {
  // Does not judge whether the change makes sense; the callers check that beforehand.
  const moved = part(subOrderId)
  const of = moved && order(moved.orderId)
  if (!moved || !of) throw new Refusal('订单不存在')
  // Kept from before the change, because order.paid belongs only to the step from 0 to 1.
  const before = moved.status
  moved.status = status
  moved.updatedTime = time()
  const event = { buyerId: of.buyerId, orderId: of.id, subOrderId, lines: linesOf(moved) }
  if (before === 0 && status === 1) {
    moved.payTime = time()
    emit('order.paid', event)
  }
  if (status === 10) {
    moved.cancelTime = time()
    // The coupon was used on the whole order, so its id goes along only when the last part is
    // cancelled. Of two parts, the first cancellation leaves it out and the second carries it.
    // This part already has its new status and counts.
    const isGone = parts(of.id).every((one) => one.status === 10)
    emit('order.cancelled', { ...event, ...(isGone && of.userCouponId && { userCouponId: of.userCouponId }) })
  }
  workOn(moved)
}

/** Sends the named items, or all that are still here, as one parcel. */
function ship(of: Part, itemIds: readonly string[] = []): void {
  const items = of.items.filter((one) => !one.packageNo && (!itemIds.length || itemIds.includes(one.id)))
  // Refuses before anything is changed, so a failed shipment leaves no empty parcel.
  if (!items.length) throw new Refusal('没有可发货的商品')
  // Counts the parcels of all orders, starting at 1: after 4 parcels the next is PK20260005.
  const number = [...db.order.parts.values()].reduce((sum, one) => sum + one.packages.length, 1)
  const packageNo = `PK${String(20_260_000 + number)}`
  // One frozen item sends the whole parcel through the cold chain.
  const isCold = items.some((one) => one.isFrozen)
  of.packages.push({
    id: newId(),
    packageNo,
    packageStatusText: '运输中',
    warehouseName: isCold ? '杭州冷链仓' : '杭州中心仓',
    tempLayerText: isCold ? '冷冻' : '常温',
    deliveryMethodText: isCold ? '冷链配送' : '快递配送',
    logisticsCompany: isCold ? '顺丰冷运' : '顺丰速运',
    logisticsNo: `SF${1_390_000_000_000 + number * 7919}`,
    shipTime: time(),
    createdTime: time(),
    itemIds: items.map((one) => one.id),
  })
  // An item with a packageNo counts as shipped and is not picked again.
  for (const one of items) one.packageNo = packageNo
  // The part keeps the time of its first parcel.
  of.shipTime ||= time()
}

/** What the merchant does: the goods go out on the way to 6 and 7. */
export function step(of: Part, to: Status, itemIds?: readonly string[]): void {
  // Goes forward only, though steps may be skipped. An unpaid part has to go through pay, and from
  // 8 on nothing moves here.
  if (of.status === 0 || of.status >= 8 || to <= of.status) throw new Refusal('订单状态不允许该操作')
  if (to >= 6 && to <= 8 && of.items.some((one) => !one.packageNo)) ship(of, itemIds)
  // Looked up after shipping. If one of two items was named, the other still waits, and a wish for
  // 7 ends at 6. A later step to 7 without ids sends the rest.
  const isWaiting = of.items.some((one) => !one.packageNo)
  move(of.id, to === 7 && isWaiting ? 6 : to)
}

/**
 * In the order in which a parcel passes through them; nextStep finds the next by index.
 */
const parcelSteps = ['运输中', '派送中', '已签收']

/**
 * Returns the action without doing it, or undefined when nothing is left for the merchant: the
 * part is unpaid, finished, or all its parcels are signed for. Going from 7 to 8 is left to the
 * buyer.
 */
function nextStep(of: Part): (() => void) | undefined {
  const { status } = of
  if (status >= 1 && status <= 6) {
    // Status 4 is for weighing, so a part without weighed items goes from 3 to 5. From 5 it goes
    // to 7, as all its goods are sent at once.
    const skipsScales = status === 3 && !of.items.some((one) => one.isWeighed)
    const to = status === 5 ? 7 : ((status + (skipsScales ? 2 : 1)) as Status)
    return () => step(of, to)
  }
  const parcel = of.packages.find((one) => one.packageStatusText !== parcelSteps[2])
  if (status !== 7 || !parcel) return undefined
  return () => {
    // A text that order.track set and the list lacks has index -1, so the parcel goes on from the
    // first step.
    parcel.packageStatusText = parcelSteps[parcelSteps.indexOf(parcel.packageStatusText) + 1] ?? '已签收'
    // The status stays at 7, so move is not involved, and the next parcel step has to be scheduled
    // here.
    workOn(of)
  }
}

/**
 * Schedules one step, and the change that step makes schedules the following one. When the timer
 * fires, auto must still be on and the status unchanged; if the part was moved meanwhile, that
 * move has set its own timer.
 */
function workOn(of: Part): void {
  const { status } = of
  if (!db.order.auto) return
  clock.at(clock.now() + db.order.auto * SECOND, () => {
    if (db.order.auto && of.status === status) nextStep(of)?.()
  })
}

function own(c: Fields & { buyer: { id: string } }): Part {
  // Without a subOrderId the first part stands for the order. A named part must also belong to the
  // given orderId, because the detail route passes both ids on.
  const found = c.has('subOrderId') ? part(c.text('subOrderId')) : parts(c.text('orderId'))[0]
  if (!found || !isOf(c.buyer.id)(found) || found.orderId !== c.text('orderId')) throw new Refusal('订单不存在')
  return found
}

const tabs = [
  { orderStatus: '', orderStatusText: '全部' },
  { orderStatus: 0, orderStatusText: '待付款' },
  { orderStatus: 5, orderStatusText: '待发货' },
  { orderStatus: 7, orderStatusText: '待收货' },
  { orderStatus: 8, orderStatusText: '已完成' },
  { orderStatus: 10, orderStatusText: '已取消' },
]
/** What a tab shows beside its own status. */
const tabHolds: Record<string, Status[]> = { 5: [1, 2, 3, 4, 5], 7: [6, 7], 10: [10, 11] }

export default defineFamily({
  name: 'order',
  after: ['login', 'address', 'coupon'],
  routes: {
    'GET apis/order/buyer/orderStatusList': () => tabs,
    'POST apis/order/buyer/pageOrders'(c) {
      const wanted = c.text('orderStatus')
      // A tab without an entry holds just its own status, so 8 becomes [8].
      const statuses = tabHolds[wanted] ?? [Number(wanted)]
      const found = partsOf(c.buyer.id).filter((one) => !wanted || statuses.includes(one.status))
      // Cuts the page first, so that records are built only for the parts on it.
      const { list, ...numbers } = page(c, found)
      return { list: list.map((one) => record(one.orderId, one.id)), ...numbers }
    },
    'GET apis/order/buyer/orderDetail'(c) {
      // Called for its check alone, as record does not look at who is asking.
      own(c)
      return record(c.text('orderId'), c.text('subOrderId'))
    },
    'POST apis/order/buyer/cancelOrder'(c) {
      const of = own(c)
      if (of.status !== 0) throw new Refusal('订单状态已变化，无法取消')
      move(of.id, 10)
    },
    'POST apis/order/buyer/confirmReceipt'(c) {
      const of = own(c)
      if (of.status !== 7) throw new Refusal('订单状态已变化，无法确认收货')
      // The buyer's word settles all parcels, so none is still under way on a finished part.
      for (const parcel of of.packages) parcel.packageStatusText = '已签收'
      move(of.id, 8)
    },
    'POST apis/order/buyer/remindShipment'(c) {
      const { status } = own(c)
      if (status < 1 || status > 6) throw new Refusal('当前订单无需催发货')
      return true
    },
  },
  on: {
    'aftersale.refunded'({ subOrderId }) {
      const of = part(subOrderId)
      if (of && isRefunded(of)) move(of.id, 11)
    },
    'account.closing'(state) {
      const all = partsOf(state.buyerId)
      // 10 and 11 lie above 8, so cancelled and closed parts do not hold up the closing.
      if (all.some((one) => one.status < 8)) state.blockers.push('UNFINISHED_ORDER')
      for (const one of all) {
        if (one.status === 8) state.aftersaleDeadlines.push(Date.parse(one.updatedTime) + 7 * DAY)
      }
    },
  },
  controls: {
    'order.step { subOrderId, to, itemIds? }'(args) {
      const of = part(args.text('subOrderId'))
      if (!of) throw new Refusal('no such part of an order')
      step(of, args.number('to') as Status, args.texts('itemIds'))
    },
    'order.track { packageNo, text }'(args, db) {
      const packages = [...db.order.parts.values()].flatMap((one) => one.packages)
      const found = packages.find((one) => one.packageNo === args.text('packageNo'))
      if (!found) throw new Refusal('no such parcel')
      found.packageStatusText = args.text('text')
    },
    'merchant.auto { seconds }'(args, db) {
      db.order.auto = args.number('seconds')
      // Parts already waiting need a timer now, since otherwise only a change sets one. With 0
      // seconds workOn returns at once, and timers still running find auto off.
      db.order.parts.forEach(workOn)
      // The market family takes its review delay from this event.
      emit('merchant.auto', { seconds: db.order.auto })
    },
  },
  seed(db) {
    db.order = { orders: new Map(), parts: new Map(), auto: 0 }
    for (const { label, at, status, shops, receiver, parcels } of seedOrders()) {
      const { id } = place({ buyerId: named('demo'), shops, receiver, remark: '', userCouponId: '', at })
      for (const of of parts(id)) past(of, status, at, parcels)
      // The first part is named like order.x.part, the second like order.x.part2.
      parts(id).forEach((one, i) => name(`order.${label}.${i ? `part${i + 1}` : 'part'}`, one.id))
      name(`order.${label}`, id)
    }
  },
})

/** Puts a seeded part where it stands, without telling anybody: what follows from it is seeded too. */
function past(of: Part, status: Status, at: number, parcels = 1): void {
  if (status >= 6 && status <= 8) {
    // Five items in two parcels give 3 for each, so the parcels hold 3 and 2.
    const perParcel = Math.ceil(of.items.length / parcels)
    for (let i = 0; i < of.items.length; i += perParcel) {
      // At 6 only the first parcel is made, so that the remaining items still wait.
      if (status === 6 && i) break
      ship(
        of,
        of.items.slice(i, i + perParcel).map((one) => one.id),
      )
    }
    // ship has stamped the present time, so the part and its parcels are set to 20 hours after the
    // order.
    of.shipTime = time(at + 20 * 60 * MINUTE)
    for (const one of of.packages) {
      Object.assign(one, { shipTime: of.shipTime, createdTime: of.shipTime })
      if (status === 8) one.packageStatusText = '已签收'
    }
  }
  of.status = status
  // Cancelled at the moment when the time to pay ran out. Status 0 enters neither branch and stays
  // without payment.
  if (status === 10) of.cancelTime = time(at + PAY_WITHIN)
  else if (status) {
    of.payMethod = of.items.length % 2 ? 2 : 1
    of.payTime = time(at + 2 * MINUTE)
  }
  // A finished part is dated three days after the order, which its after-sale deadline builds on.
  // Others take the first time they have, from shipping back to placing.
  of.updatedTime = status === 8 ? time(at + 3 * DAY) : of.shipTime || of.payTime || of.cancelTime || time(at)
}
