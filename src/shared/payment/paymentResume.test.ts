/*
 * Plays the buyer's return from the cashier: the questions to the server, what listeners are told
 * and which payments stay remembered. Each test sets `answer` for the fake http, while `asked`
 * counts requests and `told` collects what was announced. Timers are fake, so the seconds between
 * questions are stepped through by hand. P1 is saved before each test as the pending payment of
 * buyer 7.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clearSession } from '@/base/login/clearSession'
import { useSessionStore } from '@/base/login/session'
import { showApp } from '@/host/appLife'
import { memoryStorage, replaceHost } from '@/host/testing'
import { getOrderDataGeneration } from '@/shared/order/orderData'
import {
  invalidatePaymentResume,
  paymentResultListeners,
  resumePendingPayment,
  takePaymentAnswer,
  type PaymentResumeResult,
} from './paymentResume'
import {
  clearPendingPayment,
  loadPendingPayment,
  loadUnfinishedPayments,
  savePendingPayment,
  type PendingPayment,
} from './pendingPayment'

const pending: PendingPayment = {
  paymentNo: 'P1',
  checkoutId: 'c',
  orderId: '7',
  requestId: 'r',
  provider: 'ALIPAY_MINI_PROGRAM',
  createdAt: 0,
}
let asked: number
/**
 * May return a promise, which lets a test hold a request open and answer it later.
 */
let answer: () => unknown
let told: PaymentResumeResult[]
let undo = () => {}

beforeEach(() => {
  vi.useFakeTimers()
  asked = 0
  told = []
  undo = replaceHost({
    storage: memoryStorage({ token: 'a.b', user_info: { userId: '7', userType: 1 } }),
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    log: { log: () => {} },
    http: {
      request: async () => {
        asked++
        return { statusCode: 200, data: { code: '0', data: await answer() }, header: {} }
      },
    },
  })
  setActivePinia(createPinia())
  paymentResultListeners.clear()
  // Fails ahead of the listener that records, so `told` is filled only if one failing listener
  // doesn't keep the answer from the others.
  paymentResultListeners.add(() => {
    throw new Error('a page that fails')
  })
  paymentResultListeners.add((result) => told.push(result))
  savePendingPayment(pending)
})
afterEach(() => {
  clearPendingPayment()
  undo()
  vi.useRealTimers()
})

// The columns are the pay status, its name, the number of questions, the payment still pending and
// the changes to order data. Status 1 is asked about at 0, 1000, 3000 and 7000 ms; the others end
// it at the first answer. A failed payment stays pending, as only a paid or refunded one is
// settled.
test.each([
  [2, 'SUCCESS', 1, undefined, 1],
  [4, 'REFUNDED', 1, undefined, 1],
  [3, 'FAILED', 1, 'P1', 0],
  [1, 'PENDING', 4, 'P1', 0],
])('a payment that stands at %i is %s after %i questions', async (payStatus, status, questions, kept, changes) => {
  const before = getOrderDataGeneration()
  answer = () => ({ paymentNo: 'P1', payStatus })
  // The second call shares the running one, so the questions are not doubled.
  const both = [resumePendingPayment(), resumePendingPayment()]
  await vi.advanceTimersByTimeAsync(7000)
  expect([await Promise.all(both), asked]).toEqual([[status, status], questions])
  expect([loadPendingPayment()?.paymentNo, getOrderDataGeneration() - before]).toEqual([kept, changes])
  // PENDING is told once before the server is asked, hence one entry more than there are
  // questions. Taking an answer removes it, so the second take finds none.
  const all = [{ status: 'PENDING' }, ...Array<object>(questions).fill({ status })]
  expect([told, takePaymentAnswer('P1'), takePaymentAnswer('P1')]).toMatchObject([all, { status }, undefined])
})

test('a phone that tells of one return twice keeps nobody waiting for the end of an unpaid payment', async () => {
  answer = () => ({ paymentNo: 'P1', payStatus: 0 })
  await vi.advanceTimersByTimeAsync(60_000)
  showApp()
  const asking = resumePendingPayment()
  await vi.advanceTimersByTimeAsync(50)
  // Comes 50 ms after the first and must not count as a new return. The last question falls 7000
  // ms after the first, when "unpaid" is believed; counted from here it would be 6950 ms, still
  // early, and 0 would be reported as 1.
  showApp()
  await vi.advanceTimersByTimeAsync(7000)
  await asking
  expect(told.at(-1)?.result?.payStatus).toBe(0)
})

test('an answer from before the app was left counts for nothing, and the next return asks again', async () => {
  let arrive = (_: unknown) => {}
  answer = () => new Promise((resolve) => (arrive = resolve))
  const late = resumePendingPayment()
  // The request must be out before the app is left, or there would be no late answer to drop.
  await expect.poll(() => asked).toBe(1)
  // Also drops the shared run, so the next call asks for itself instead of waiting for the old
  // answer.
  invalidatePaymentResume()
  answer = () => ({ paymentNo: 'P1', payStatus: 1 })
  const next = resumePendingPayment()
  // Says paid, yet P1 stays pending: the absence that was counted since makes this answer
  // unwanted.
  arrive({ paymentNo: 'P1', payStatus: 2 })
  await vi.advanceTimersByTimeAsync(7000)
  expect([await late, await next, loadPendingPayment()?.paymentNo]).toEqual([undefined, 'PENDING', 'P1'])
})

test('an answer for one buyer does not reach the next, whose own payment is asked about', async () => {
  let arrive = (_: unknown) => {}
  answer = () => new Promise((resolve) => (arrive = resolve))
  void resumePendingPayment()
  await expect.poll(() => asked).toBe(1)
  // Logging out also invalidates the run for P1, so the next buyer doesn't share it.
  clearSession('logout')
  useSessionStore().keepToken('c.d')
  useSessionStore().keepUser({ userId: '8', userType: 1, username: '' })
  expect(loadPendingPayment()).toBe(undefined)
  savePendingPayment({ ...pending, paymentNo: 'P2' })
  // Has no paymentNo: what is told carries the number that was asked about.
  answer = () => ({ payStatus: 3 })
  expect(await resumePendingPayment()).toBe('FAILED')
  arrive({ paymentNo: 'P1', payStatus: 2 })
  await Promise.resolve()
  expect(told.map(({ paymentNo, status }) => `${paymentNo} ${status}`)).toEqual([
    'P1 PENDING',
    'P2 PENDING',
    'P2 FAILED',
  ])
  // The late "paid" has not settled P1, which is pending again once its own buyer is back.
  useSessionStore().keepUser({ userId: '7', userType: 1, username: '' })
  expect(loadPendingPayment()?.paymentNo).toBe('P1')
})

test('without a login nothing is asked, and the payment stays known', async () => {
  clearSession('logout')
  // It returns before anything is asked, and logging out leaves the record in place.
  expect([await resumePendingPayment(), asked, loadPendingPayment()?.paymentNo]).toEqual([undefined, 0, 'P1'])
})

test('a payment that another one has followed waits for the cashier, however that one ends', () => {
  const known = () => [loadPendingPayment()?.paymentNo, loadUnfinishedPayments().map(({ paymentNo }) => paymentNo)]
  savePendingPayment({ ...pending, paymentNo: 'P2' })
  // Saving returns a function that takes this payment back and makes the one before it pending
  // again.
  const undo = savePendingPayment({ ...pending, paymentNo: 'P3' })
  expect(known()).toEqual(['P3', ['P3', 'P2', 'P1']])
  undo() // the other app did not open
  expect(known()).toEqual(['P2', ['P2', 'P1']])
  // Unlike undo, clearing does not move the next one up: P1 stays unfinished, but nothing is
  // pending.
  clearPendingPayment('P2')
  expect(known()).toEqual([undefined, ['P1']])
})
