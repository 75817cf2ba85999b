/*
 * Takes payments through two steps that the buyer sees apart: making one and settling it. The
 * create route records a payment with status 0 for the unpaid parts of an order and returns what
 * opens the other app. The cashier page or the control then calls `settle`, which writes the
 * outcome after one delay and pays the order's parts after a second one. The buyer reads the
 * result from the same record in `db.payment`.
 */
import { clock, db, defineFamily, newId, raw, Refusal, time, type Fields } from '../kit'
import { lag } from '../lag'
import { toYuan } from '../money'
import { cashierPage } from '../order/cashierPage'
import { order, part, parts, pay, type Part } from './order'

/** 0 unpaid, 1 processing, 2 paid, 3 failed, 4 refunded */
type PayStatus = 0 | 1 | 2 | 3 | 4

export interface Payment {
  paymentNo: string
  buyerId: string
  orderId: string
  /** the parts that it pays for */
  subOrderIds: string[]
  /** cents */
  amount: number
  /** 1 WeChat, 2 Alipay */
  payMethod: 1 | 2
  payStatus: PayStatus
  failReason: string
  createdTime: string
}
declare module '../kit' {
  interface Db {
    /** oldest first; `requests`: by buyer and request id, the same request never makes a second one */
    payment: { payments: Map<string, Payment>; requests: Map<string, string> }
  }
}

const find = (paymentNo: string): Payment => {
  const found = db.payment.payments.get(paymentNo)
  if (!found) throw new Refusal('支付单不存在')
  return found
}
/**
 * A part that no longer exists counts as not due, so the result of `part` can be filtered without
 * a check of its own.
 */
const isDue = (one: Part | undefined): one is Part => one?.status === 0

function create(buyerId: string, c: Fields): Payment {
  // The buyer is in the key, so two buyers who send the same request id don't get each other's
  // payment.
  const request = `${buyerId}:${c.text('requestId')}`
  const earlier = db.payment.requests.get(request)
  // Comes before the checks below: a repeated request gets its first payment back even when the
  // parts have been paid since.
  if (earlier) return find(earlier)

  const payMethod = c.number('payMethod')
  if (!c.has('requestId') || (payMethod !== 1 && payMethod !== 2)) throw new Refusal('支付参数错误')
  // An unknown order gives undefined here, so it is refused in the same words as another buyer's
  // order.
  if (order(c.text('orderId'))?.buyerId !== buyerId) throw new Refusal('订单不存在')
  const due = parts(c.text('orderId'))
    .filter(isDue)
    .filter(({ id }) => !c.has('subOrderId') || id === c.text('subOrderId'))
  if (!due.length) throw new Refusal('订单无需支付')
  // Parts and amount are fixed now: two parts with 1200 and 800 payable make 2000, whatever
  // happens to them before `settle`.
  const made: Payment = {
    paymentNo: `ZF${newId()}`,
    buyerId,
    orderId: c.text('orderId'),
    subOrderIds: due.map(({ id }) => id),
    amount: due.reduce((sum, one) => sum + one.payable, 0),
    payMethod,
    payStatus: 0,
    failReason: '',
    createdTime: time(),
  }
  db.payment.payments.set(made.paymentNo, made)
  db.payment.requests.set(request, made.paymentNo)
  return made
}

/**
 * With 0 ms the work runs before this returns, so the caller sees its effect at once.
 */
const later = (ms: number, run: () => void) => void (ms ? clock.at(clock.now() + ms, run) : run())

/** What the buyer did in the other app. Money for parts that need none any more goes back. */
export function settle(payment: Payment, payStatus: PayStatus, failReason = ''): void {
  // A function, not a list, because other payments can change the parts during either delay.
  const dueParts = () => payment.subOrderIds.map(part).filter(isDue)
  later(lag.money, () => {
    // Checked when the delay is over, so of two settlements under way the later one finds the
    // final status. After 3 the payment can still be settled again.
    if (payment.payStatus === 2 || payment.payStatus === 4) return
    // If two payments cover the same part and the first has paid it, the second goes straight to
    // 4.
    payment.payStatus = payStatus === 2 && !dueParts().length ? 4 : payStatus
    payment.failReason = payStatus === 3 ? failReason || '余额不足，请更换付款方式' : ''
    if (payment.payStatus !== 2) return
    later(lag.order, () => {
      // Asked again: the parts were due before this second delay, but another payment may have
      // paid them meanwhile.
      const due = dueParts()
      if (due.length) due.forEach(({ id }) => pay(id, payment.payMethod))
      else payment.payStatus = 4
    })
  })
}

const answer = (payment: Payment) => ({
  paymentNo: payment.paymentNo,
  orderNo: order(payment.orderId)?.orderNo ?? '',
  payAmount: toYuan(payment.amount),
  payMethod: payment.payMethod,
})

export default defineFamily({
  name: 'payment',
  after: ['order'],
  routes: {
    'POST apis/order/buyer/createPayment'(c) {
      const payment = create(c.buyer.id, c)
      // Both links carry the number in this form, and the cashier route reads it back from there.
      const query = `paymentNo=${payment.paymentNo}`
      return {
        ...answer(payment),
        ...(payment.payMethod === 1
          ? {
              forwardAppId: 'gh_0123456789ab',
              payParams: { path: `pages/pay/index?${query}`, miniProgramType: 0 },
            }
          : {
              forwardAppId: '',
              payParams: { url: `alipays://platformapi/startapp?appId=2021000000000001&${query}` },
            }),
      }
    },
    'GET apis/order/buyer/cashier/getPaymentResult'(c) {
      const payment = find(c.text('paymentNo'))
      if (payment.buyerId !== c.buyer.id) throw new Refusal('支付单不存在')
      return { ...answer(payment), payStatus: payment.payStatus, failReason: payment.failReason }
    },
    // the other apps: opened with an address of their own, or with a mini program's name and path
    '○ GET https://pay.sandbox.test/'(c, db) {
      const opened = c.text('url') || c.text('path')
      // From `pages/pay/index?paymentNo=ZF12` this takes `ZF12`. Without a match the payment is
      // undefined, and the page is still made.
      const payment = db.payment.payments.get(/[?&]paymentNo=([^&]+)/.exec(opened)?.[1] ?? '')
      return raw(cashierPage(payment, c.text('url')), { type: 'text/html; charset=utf-8' })
    },
    '○ POST https://pay.sandbox.test/settle'(c) {
      const payStatus = c.number('payStatus') as PayStatus
      settle(find(c.text('paymentNo')), payStatus)
      return { payStatus }
    },
  },
  on: {
    'account.closing'(state, db) {
      const all = [...db.payment.payments.values()]
      if (all.some((one) => one.buyerId === state.buyerId && one.payStatus === 1)) state.blockers.push('PAYMENT')
    },
  },
  controls: {
    'cashier.set { payStatus, paymentNo?, failReason? }'(args, db) {
      // A Map keeps the order of insertion, so the last key is the newest payment.
      const newest = [...db.payment.payments.keys()].pop() ?? ''
      settle(find(args.text('paymentNo', newest)), args.number('payStatus') as PayStatus, args.text('failReason'))
    },
  },
  seed(db) {
    db.payment = { payments: new Map(), requests: new Map() }
  },
})
