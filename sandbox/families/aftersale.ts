/*
 * Carries a buyer's refund and return cases from application to refund or closing. A request is
 * checked against the pieces still open to a claim and stored in `db.aftersale.cases`; from then
 * on `take` checks each step against the table in `steps`, and `enter` sets whatever belongs to
 * the new status. Entering a status may also put timers on the shared clock, so a case can move on
 * when nobody acts. The buyer's routes, the timers and the `aftersale.step` control all go through
 * `take`, while the seed calls `enter` directly to place cases in the past. A completed refund is
 * announced as `aftersale.refunded`.
 */
import {
  clock,
  DAY,
  db,
  defineFamily,
  emit,
  name,
  newestFirst,
  newId,
  page,
  Refusal,
  SECOND,
  time,
  type Fields,
} from '../kit'
import { toYuan } from '../money'
import { methods } from '../order/record'
import { seedAftersales } from '../seed/aftersales'
import { temporaryUrl } from './media'
import { order, part, record as orderRecord, type Part } from './order'

/**
 * 0 waiting for the merchant, 1 to be sent back, 2 before the platform, 3 refund on its way, 4 refunded, 5 closed,
 * 6 in talks, 7 on its way back, 8 being looked at, refused: 9 the refund, 10 the return, 11 the returned goods
 */
export type AftersaleStatus = 0 | 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9 | 10 | 11

/**
 * `status`, `refundStatus` and `deadline` belong together: `enter` writes all three, and a timer
 * compares all three to learn whether it is out of date.
 */
export interface Aftersale {
  id: string
  aftersaleNo: string
  buyerId: string
  subOrderId: string
  /** 1 refund, 2 return and refund */
  type: 1 | 2
  status: AftersaleStatus
  /** 0 none, 1 on its way, 2 done, 3 failed */
  refundStatus: 0 | 1 | 2 | 3
  /**
   * Empty until the refund is done, then derived from `aftersaleNo`.
   */
  refundNo: string
  /** `amount`: cents, what was really paid for these pieces */
  items: { id: string; orderItemId: string; quantity: number; amount: number }[]
  reason: string
  reasonDesc: string
  /** object keys */
  evidence: string[]
  negotiations: { content: string; createdTime: string }[]
  supplierRejectReason: string
  lastRefundError: string
  /** of the present status */
  deadline: number | null
  /**
   * Null until the case first enters status 1, which fills in the address. The optional fields
   * come with the buyer's shipment, and `granted` reads `shippedTime` to tell whether goods were
   * sent.
   */
  returnInfo: {
    returnAddress: string
    returnContactName: string
    returnContactPhone: string
    returnMethod?: 1 | 2
    carrierName?: string
    trackingNo?: string
    shippedTime?: string
    remark?: string
    images?: string[]
  } | null
  createdTime: string
  completedTime: string
  closedTime: string
}
declare module '../kit' {
  interface Db {
    /** `auto`: after how many seconds merchants and platform do by themselves what is open; 0: never */
    aftersale: { cases: Map<string, Aftersale>; auto: number }
  }
}

const typeTexts = { 1: '仅退款', 2: '退货退款' }
const statusTexts: Record<AftersaleStatus, string> = {
  0: '待商家审核',
  1: '待买家退货',
  2: '平台审核中',
  3: '退款中',
  4: '退款成功',
  5: '售后已关闭',
  6: '协商中',
  7: '待商家收货',
  8: '待商家验货',
  9: '商家拒绝退款',
  10: '商家拒绝退货',
  11: '商家拒绝收货',
}
/**
 * A failed refund stays in status 3, so only `refundStatus` tells it apart from one on its way.
 */
const statusTextOf = (one: Aftersale) => (one.refundStatus === 3 ? '退款失败' : statusTexts[one.status])

const REFUND_REASONS = ['商品质量问题', '商品破损', '少件/漏发', '临期或过期', '与商品描述不符', '不想要了']
const RETURN_REASONS = ['商品质量问题', '商家发错货', '商品破损', '与商品描述不符', '规格买错了']
/**
 * Codes come from the type and the position in the list, so reordering a list changes what its
 * codes mean: 商品破损 is "102" for a refund but "203" for a return.
 */
const reasonsOf = (type: 1 | 2) =>
  (type === 2 ? RETURN_REASONS : REFUND_REASONS).map((label, i) => ({ val: `${type}0${i + 1}`, label }))

// --- who may do what, and what silence means

/** A return comes before its refund. */
const granted = ({ type, returnInfo }: Aftersale): AftersaleStatus => (type === 2 && !returnInfo?.shippedTime ? 1 : 3)

/**
 * `to` is worked out before `enter` writes anything, so it sees the case as it was before the
 * step.
 */
type Step = { from: AftersaleStatus[]; to: (one: Aftersale) => AftersaleStatus }
/**
 * The whole state machine. No step starts from 4 or 5, so those two are final. Once goods are on
 * their way (7, 8, 11) the buyer can't `cancel` any more; after a rejected inspection, `escalate`
 * or `giveUp` remain. `satisfies` keeps the exact keys, from which `AftersaleStep` is made.
 */
const steps = {
  // the merchant
  agree: { from: [0, 6], to: granted },
  refuse: { from: [0, 6], to: ({ type }) => (type === 2 ? 10 : 9) },
  negotiate: { from: [0, 6], to: () => 6 },
  receive: { from: [7], to: () => 8 },
  pass: { from: [8], to: () => 3 },
  reject: { from: [8], to: () => 11 },
  // the platform
  refund: { from: [3], to: () => 4 },
  refundFail: { from: [3], to: () => 3 },
  platformYes: { from: [2], to: granted },
  platformNo: { from: [2], to: () => 5 },
  // the buyer
  cancel: { from: [0, 1, 2, 6, 9, 10], to: () => 5 },
  escalate: { from: [9, 10, 11], to: () => 2 },
  ship: { from: [1], to: () => 7 },
  giveUp: { from: [1, 9, 10, 11], to: () => 5 },
} satisfies Record<string, Step>
export type AftersaleStep = keyof typeof steps

/** How long each status lasts, and what happens then: a merchant's silence is agreement, a buyer's closes the case. */
const limits: Partial<Record<AftersaleStatus, { field: string; lasts: number; then: AftersaleStep }>> = {
  0: { field: 'reviewDeadline', lasts: 2 * DAY, then: 'agree' },
  1: { field: 'returnDeadline', lasts: 7 * DAY, then: 'giveUp' },
  2: { field: 'arbitrationDeadline', lasts: 3 * DAY, then: 'platformYes' },
  3: { field: 'refundDeadline', lasts: DAY, then: 'refund' },
  7: { field: 'receiveDeadline', lasts: 10 * DAY, then: 'receive' },
  8: { field: 'inspectionDeadline', lasts: 3 * DAY, then: 'pass' },
  9: { field: 'appealDeadline', lasts: 7 * DAY, then: 'giveUp' },
  10: { field: 'appealDeadline', lasts: 7 * DAY, then: 'giveUp' },
  11: { field: 'appealDeadline', lasts: 7 * DAY, then: 'giveUp' },
}

/** Runs the step at its time, unless something else has happened by then. */
function later(one: Aftersale, at: number, step: AftersaleStep): void {
  // These are copies, since the case itself is changed in place. The deadline is compared too,
  // because a case may enter the same status again at another time; the timer of the earlier entry
  // then finds a different deadline and does nothing.
  const { status, deadline, refundStatus } = one
  clock.at(at, () => {
    if (one.status === status && one.deadline === deadline && one.refundStatus === refundStatus) take(one, step)
  })
}

/**
 * Sets the early, automatic move of merchant or platform. Because `enter` calls this for every
 * status, one move leads to the next: a return that the buyer has shipped runs 7, 8, 3, 4 without
 * further calls. Status 6 has no limit of its own, so its step is named here.
 */
function workOn(one: Aftersale): void {
  const step = one.status === 6 ? 'agree' : limits[one.status]?.then
  // `giveUp` is the buyer's step and is left to the real deadline. A failed refund isn't retried
  // either; it waits for an explicit step.
  if (!db.aftersale.auto || !step || step === 'giveUp' || one.refundStatus === 3) return
  later(one, clock.now() + db.aftersale.auto * SECOND, step)
}

/** Everything that being in a status means. */
function enter(one: Aftersale, status: AftersaleStatus, at = clock.now()): void {
  // `at` may lie in the past for seeded cases, and deadline, completion and closing times all
  // count from it. A status without an entry in `limits`, such as 6, gets no deadline.
  const limit = limits[status]
  one.status = status
  one.deadline = limit ? at + limit.lasts : null
  // Follows from the status alone, so the value 3 for a failure can't come from here and has to be
  // written after this call.
  one.refundStatus = status === 3 ? 1 : status === 4 ? 2 : 0
  if (status === 1) {
    // `??=` leaves existing return details alone, as when a seeded case enters status 1 a second
    // time.
    one.returnInfo ??= {
      returnAddress: '浙江省杭州市余杭区良渚街道时代大道88号退货仓',
      returnContactName: '退货组',
      returnContactPhone: '13757100088',
    }
  }
  if (status === 4) {
    one.completedTime = time(at)
    // Swaps the two-letter prefix and keeps the digits, so both numbers can be matched by eye.
    one.refundNo = `TK${one.aftersaleNo.slice(2)}`
  }
  if (status === 5) one.closedTime = time(at)
  if (one.deadline !== null && limit) later(one, one.deadline, limit.then)
  // Comes last because it reads the status and refund status set above.
  workOn(one)
}

/** Takes a case a step further; refuses what its status doesn't allow. */
function take(one: Aftersale, step: AftersaleStep, text = ''): void {
  // Widened to `Step` because the literal types kept by `satisfies` would make `includes` reject a
  // general status.
  const { from, to }: Step = steps[step]
  // Stands before any change, so a refused step leaves the case as it was.
  if (!from.includes(one.status)) throw new Refusal('售后状态已变化，请刷新后重试')
  const say = (content: string) => one.negotiations.push({ content, createdTime: time() })
  // An empty `text` falls back to a standard sentence, here and in the other messages below.
  if (step === 'refuse' || step === 'reject') one.supplierRejectReason = text || '商品完好，与描述一致，不符合售后条件'
  if (step === 'negotiate') say(text || '可以先为您补发一件，您看可以吗？')
  if (step === 'platformNo') say(text || '凭证不足以说明商品问题，平台支持商家的处理')
  enter(one, to(one))
  // `enter` has just set refund status 1, a fresh deadline and its timers. Overwriting both values
  // afterwards shows the failure and also makes those timers fail their comparison, so the refund
  // doesn't complete by itself. The case stays in status 3, from which `refund` can still be
  // taken.
  if (step === 'refundFail') {
    Object.assign(one, { refundStatus: 3, deadline: null, lastRefundError: text || '收款账户状态异常，退款被退回' })
  }
  // Sent after `enter`, so the case already counts as refunded, for `isRefunded` too, when the
  // event goes out.
  if (step === 'refund') {
    const { buyerId, subOrderId, items } = one
    const orderItemIds = items.map(({ orderItemId }) => orderItemId)
    emit('aftersale.refunded', { buyerId, subOrderId, orderItemIds, amount: amountOf(one) })
  }
}

// --- goods and money

const amountOf = ({ items }: Aftersale): number => items.reduce((sum, { amount }) => sum + amount, 0)

/** Newest first. */
export const casesOf = (holds: (one: Aftersale) => boolean): Aftersale[] =>
  [...db.aftersale.cases.values()].filter(holds).reverse().sort(newestFirst)

/** What cases hold of an order item: a closed one gives its goods back, a refunded one never. */
const held = (subOrderId: string, orderItemId: string, holds = (one: Aftersale) => one.status !== 5) =>
  casesOf((one) => one.subOrderId === subOrderId && holds(one))
    .flatMap(({ items }) => items)
    .filter((item) => item.orderItemId === orderItemId)
    .reduce((sum, { quantity, amount }) => ({ quantity: sum.quantity + quantity, amount: sum.amount + amount }), {
      quantity: 0,
      amount: 0,
    })

/**
 * The short form of a case that an order shows next to its goods.
 */
export interface PartAftersale {
  id: string
  aftersaleNo: string
  aftersaleTypeText: string
  statusText: string
  /** what can't be asked for again; [] once the case gave its goods back */
  items: { orderItemId: string; quantity: number }[]
}
/** The cases of one shop's part of an order, newest first. */
export const ofPart = (subOrderId: string): PartAftersale[] =>
  casesOf((one) => one.subOrderId === subOrderId).map((one) => ({
    id: one.id,
    aftersaleNo: one.aftersaleNo,
    aftersaleTypeText: typeTexts[one.type],
    statusText: statusTextOf(one),
    items: one.status === 5 ? [] : one.items,
  }))

/** Whether the money for every piece has gone back. */
export const isRefunded = ({ id, items }: Part): boolean =>
  items.every((item) => held(id, item.id, (one) => one.status === 4).quantity === item.quantity)

/**
 * Pieces of an order item with their share of what was paid for it. The last pieces get what is left, so that all cases
 * together give back what was paid, to the cent.
 */
function shareOf(of: Part, orderItemId: string, quantity: number): Aftersale['items'][number] {
  const item = of.items.find(({ id }) => id === orderItemId)
  if (!item) throw new Refusal('订单商品不存在')
  // Counts open and refunded cases but not closed ones, so pieces of a cancelled case can be
  // claimed again.
  const before = held(of.id, orderItemId)
  const left = item.quantity - before.quantity
  // Has to come before the division below: with nothing left, every quantity is refused and `left`
  // is never a zero divisor.
  if (!Number.isInteger(quantity) || quantity < 1 || quantity > left) throw new Refusal('可售后数量不足')
  // Splits what is still unclaimed, not the original price. For 3 pieces paid with 1000 cents,
  // claimed one by one: 1000 / 3 gives 333, then 667 / 2 gives 334, then the last gets the
  // remaining 333, together 1000.
  return { id: newId(), orderItemId, quantity, amount: Math.round(((item.paid - before.amount) * quantity) / left) }
}

/** What a call asks for, checked against what is left. */
function wanted(c: Fields & { buyer: { id: string } }) {
  const of = part(c.text('subOrderId'))
  // Another buyer's order gets the same answer as one that doesn't exist.
  if (!of || order(of.orderId)?.buyerId !== c.buyer.id) throw new Refusal('订单不存在')
  const items = c.records('items')
  const ids = new Set(items.map((item) => item.text('orderItemId')))
  // Refuses an empty list, and one that names an item twice. `shareOf` sees stored cases only, so
  // two rows for one item would each be measured against the same remainder.
  if (!ids.size || ids.size < items.length) throw new Refusal('请选择售后商品')
  const shown = orderRecord(of.orderId, of.id).items
  // An item that the order record doesn't show counts as 0, which means no after-sale at all.
  const types = [...ids].map((id) => shown.find((one) => one.id === id)?.supportedAftersaleTypes ?? 0)
  if (types.includes(0)) throw new Refusal('商品不支持售后')
  return { of, types, items: items.map((item) => shareOf(of, item.text('orderItemId'), item.number('quantity'))) }
}

// --- records

function rowOf(one: Aftersale) {
  const items = part(one.subOrderId)?.items ?? []
  return {
    id: one.id,
    aftersaleNo: one.aftersaleNo,
    aftersaleTypeText: typeTexts[one.type],
    status: one.status,
    statusText: statusTextOf(one),
    createdTime: one.createdTime,
    refundAmount: toYuan(amountOf(one)),
    actualRefundAmount: one.status === 4 ? toYuan(amountOf(one)) : null,
    items: one.items.map(({ id, orderItemId, quantity }) => {
      // An item that can't be found leaves the product fields undefined and the price 0 instead of
      // failing the whole list.
      const { skuId, spuName, skuSpec, skuImage, unitPrice = 0 } = items.find((item) => item.id === orderItemId) ?? {}
      return { id, orderItemId, skuId, spuName, skuSpec, skuImage, unitPrice: toYuan(unitPrice), quantity }
    }),
  }
}

/**
 * Nine statuses share seven names, since 9, 10 and 11 all use `appealDeadline`; the set removes
 * the repeats.
 */
const fieldNames = [...new Set(Object.values(limits).map(({ field }) => field))]

/**
 * The row plus everything the detail page needs. All deadline fields are present in each record,
 * but only the one of the present status can hold a value: in status 7 that is `receiveDeadline`,
 * and the others are null.
 */
export function recordOf(one: Aftersale) {
  const of = part(one.subOrderId)
  return {
    ...rowOf(one),
    orderId: of?.orderId ?? '',
    subOrderId: one.subOrderId,
    orderNo: order(of?.orderId ?? '')?.orderNo ?? '',
    aftersaleType: one.type,
    refundStatus: one.refundStatus,
    refundNo: one.refundNo,
    reason: one.reason,
    reasonDesc: one.reasonDesc,
    payTypeText: methods[of?.payMethod ?? 0],
    completedTime: one.completedTime,
    closedTime: one.closedTime,
    negotiations: one.negotiations,
    supplierRejectReason: one.supplierRejectReason,
    lastRefundError: one.lastRefundError,
    evidenceImages: one.evidence.map(temporaryUrl),
    ...Object.fromEntries(
      fieldNames.map((field) => [field, limits[one.status]?.field === field ? one.deadline : null]),
    ),
    returnInfo: one.returnInfo,
  }
}

const find = (id: string): Aftersale => {
  const found = db.aftersale.cases.get(id)
  if (!found) throw new Refusal('售后单不存在')
  return found
}
function own(c: Fields & { buyer: { id: string } }): Aftersale {
  const found = find(c.text('aftersaleId'))
  // Answers as for an unknown id, so a buyer can't tell that someone else's case exists.
  if (found.buyerId !== c.buyer.id) throw new Refusal('售后单不存在')
  return found
}

type Application = Pick<Aftersale, 'buyerId' | 'subOrderId' | 'type' | 'items' | 'reason' | 'reasonDesc' | 'evidence'>

/**
 * Only builds and stores the case. It has no deadline or timer until the caller runs `enter`,
 * which lets the seed choose another status and time. The number ends in the count of cases plus
 * one, so the first ends in 0001.
 */
function open(application: Application, at = clock.now()): Aftersale {
  const made: Aftersale = {
    ...application,
    id: newId(),
    status: 0,
    refundStatus: 0,
    refundNo: '',
    aftersaleNo: `AS${time(at).replace(/\D/g, '').slice(2)}${String(db.aftersale.cases.size + 1).padStart(4, '0')}`,
    negotiations: [],
    supplierRejectReason: '',
    lastRefundError: '',
    deadline: null,
    returnInfo: null,
    createdTime: time(at),
    completedTime: '',
    closedTime: '',
  }
  db.aftersale.cases.set(made.id, made)
  return made
}

export default defineFamily({
  name: 'aftersale',
  after: ['order', 'logistics', 'media'],
  routes: {
    'GET apis/order/buyer/aftersales/reasons': (c) => reasonsOf(c.text('aftersaleType') === 'RETURN_REFUND' ? 2 : 1),
    'POST apis/order/buyer/aftersales/calculateRefundAmount': (c) => ({
      refundAmount: toYuan(wanted(c).items.reduce((sum, { amount }) => sum + amount, 0)),
    }),
    'POST apis/order/buyer/aftersales/applyRefund'(c, db) {
      // Everything is checked before `open`, so a refused application leaves no case behind.
      const { of, types, items } = wanted(c)
      const type = c.text('aftersaleType') === 'RETURN_REFUND' ? 2 : 1
      // The supported types are bits: 3 allows both ways, while 1 & 2 is 0, so an item that
      // supports only refunds can't be returned. Every chosen item has to allow the type.
      if (types.some((supported) => !(supported & type))) throw new Refusal('商品不支持该售后方式')
      // Looked up in the list of this type, so a code of the other type is refused. The case keeps
      // the label, not the code.
      const reason = reasonsOf(type).find(({ val }) => val === c.text('reason'))?.label
      if (!reason) throw new Refusal('请选择售后原因')
      const evidence = c.texts('evidenceUrls')
      // The third part of the object key has to be the buyer's id, and the object has to exist in
      // the bucket.
      const isOwn = (key: string) => key.split('/')[2] === c.buyer.id && db.media.bucket.has(key)
      if (evidence.length > 5 || !evidence.every(isOwn)) throw new Refusal('凭证无效，请重新上传')
      const reasonDesc = c.text('reasonDesc')
      const made = open({ buyerId: c.buyer.id, subOrderId: of.id, type, items, reason, reasonDesc, evidence })
      // Starts the two days that the merchant has to answer.
      enter(made, 0)
      return { aftersaleId: made.id, aftersaleNo: made.aftersaleNo }
    },
    'POST apis/order/buyer/aftersales/page': (c) => {
      const { list, ...numbers } = page(
        c,
        casesOf((one) => one.buyerId === c.buyer.id),
      )
      return { list: list.map(rowOf), ...numbers }
    },
    'GET apis/order/buyer/aftersales/getDetail': (c) => recordOf(own(c)),
    'POST apis/order/buyer/aftersales/handle'(c) {
      const action = c.text('action')
      if (action !== 'CANCEL' && action !== 'ESCALATE') throw new Refusal('不支持的操作')
      take(own(c), action === 'CANCEL' ? 'cancel' : 'escalate')
    },
    'POST apis/order/buyer/aftersales/return-shipment'(c, db) {
      const one = own(c)
      // Anything but 2 counts as 1, the method that needs a known carrier and a tracking number.
      const returnMethod = c.number('returnMethod') === 2 ? 2 : 1
      const carrier = db.logistics.companies.find(({ id }) => id === c.text('logisticsCompanyId'))
      const trackingNo = c.text('trackingNo').trim()
      if (returnMethod === 1 && !(carrier && trackingNo)) throw new Refusal('请填写物流信息')
      const images = c.texts('evidenceUrls')
      if (images.length > 5 || !images.every((url) => url.startsWith('https://')))
        throw new Refusal('图片无效，请重新上传')
      // Comes before the details are written, so a case that isn't waiting for goods is refused
      // with its `returnInfo` untouched. Status 1 has filled that object, and the shipment is
      // added to it.
      take(one, 'ship')
      Object.assign(one.returnInfo ?? {}, {
        returnMethod,
        carrierName: carrier?.companyName ?? '',
        trackingNo,
        shippedTime: time(),
        remark: c.text('remark'),
        images,
      })
    },
  },
  on: {
    'account.closing'({ buyerId, blockers }) {
      // Refused cases (9, 10, 11) count as open as well, since the buyer may still escalate them.
      if (casesOf((one) => one.buyerId === buyerId && one.status !== 4 && one.status !== 5).length) {
        blockers.push('AFTERSALE')
      }
    },
    'merchant.auto'({ seconds }, db) {
      db.aftersale.auto = seconds
      // Cases that were already open get their timer here; later ones get it when they enter a
      // status.
      db.aftersale.cases.forEach(workOn)
    },
  },
  controls: {
    'aftersale.step { id, step, text? }'(args) {
      const step = args.text('step')
      if (!(step in steps)) throw new Refusal(`no such step; there are ${Object.keys(steps).join(', ')}`)
      // Uses `find`, not `own`, so it can act for any party on any buyer's case. The status rules
      // of `take` still hold.
      take(find(args.text('id')), step as AftersaleStep, args.text('text'))
    },
  },
  seed(db) {
    db.aftersale = { cases: new Map(), auto: 0 }
    for (const { label, status, at, since, items, carrier, ...seeded } of seedAftersales()) {
      const of = part(seeded.subOrderId)
      if (!of) throw new Error(`sandbox: no order for the case ${label}`)
      // Measured against the cases seeded so far, so the order of the seeds affects the amounts.
      const asked = items.map(({ id, quantity }) => shareOf(of, id, quantity))
      const { negotiations, supplierRejectReason, lastRefundError, ...application } = seeded
      const made = open({ ...application, items: asked }, at)
      Object.assign(made, { negotiations, supplierRejectReason, lastRefundError })
      // Passes through status 1 first, so the return address exists before the carrier is added. A
      // return refused at once (10) never got that far.
      if (made.type === 2 && status !== 10) enter(made, 1, at)
      if (carrier) {
        // Halfway between application and present status: a case opened 10 days ago that changed 4
        // days ago was shipped 7 days ago.
        const shippedTime = time((at + since) / 2)
        Object.assign(made.returnInfo ?? {}, { ...carrier, returnMethod: 1, shippedTime })
      }
      enter(made, status, since)
      // The same overwrite as for `refundFail`, needed after `enter` for the same reason.
      if (lastRefundError) Object.assign(made, { refundStatus: 3, deadline: null })
      name(`aftersale.${label}`, made.id)
    }
  },
})
