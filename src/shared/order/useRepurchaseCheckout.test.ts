/*
 * Runs a repurchase against a replaced host, from the wanted lines to the opened confirmation
 * page. The fake http answers out of `answers`, and what was priced, said and opened is collected
 * in arrays for the tests to compare. Storage, store and arrays are made anew before each test,
 * and the host is put back after it.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { readPreview } from './checkout'
import { takeRepurchaseCheckout } from './checkoutHandOff'
import { findOpenCheckout } from './openCheckouts'
import { useRepurchaseCheckout } from './useRepurchaseCheckout'

let previews: unknown[]
let said: string[]
let opened: string[]
let answers: Record<string, unknown>
let undo = () => {}

beforeEach(() => {
  previews = []
  said = []
  opened = []
  answers = { list: [], default: null, preview: { payableAmount: 5 } }
  undo = replaceHost({
    storage: memoryStorage({ token: 'a.b', user_info: { userId: '7', userType: 1 } }),
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    log: { log: () => {} },
    pages: {
      push: async ({ url }) => {
        opened.push(url)
        return { opened: true }
      },
    },
    ui: {
      toast: ({ title }) => void said.push(title),
      modal: async ({ title, content }) => {
        said.push(`${title}: ${content}`)
        return { confirm: true, cancel: false }
      },
    },
    http: {
      request: async ({ url, data }) => {
        // The greedy pattern cuts through the last slash, so a path that ends in /preview is
        // answered with answers.preview.
        const name = url.replace(/.*\//, '')
        if (name === 'preview') previews.push(data)
        return { statusCode: 200, data: { code: '0', data: answers[name] }, header: {} }
      },
    },
  })
  setActivePinia(createPinia())
})
afterEach(() => undo())

/**
 * 2.7 is floored to 2; 0.5 becomes 0 and is dropped, as is the line without a skuId. Two of the
 * four lines are left.
 */
const lines = [
  { skuId: '1', quantity: 2.7 },
  { skuId: '2', quantity: 0.5 },
  { skuId: '', quantity: 1 },
  { skuId: '3', quantity: 1 },
]

test('whole lines are priced and handed over once, also without an address', async () => {
  const { result } = inPage(useRepurchaseCheckout)
  // Both start before either is awaited. The first sets isPreparing before it waits for anything,
  // so the second returns false and c2 is never priced.
  const taps = [result.prepareRepurchaseAndNavigate(lines, 'c1'), result.prepareRepurchaseAndNavigate(lines, 'c2')]
  expect(await Promise.all(taps)).toEqual([true, false])
  const items = [
    { skuId: '1', quantity: 2 },
    { skuId: '3', quantity: 1 },
  ]
  // Without a saved address the source goes out as it is, with no addressId.
  expect(previews).toEqual([{ source: 2, items }])
  expect(opened).toEqual(['/pages/order/confirm?checkoutMode=repurchase&checkoutId=c1'])
  expect(findOpenCheckout('c1')).toMatchObject({ source: { source: 2, items } })
  expect(takeRepurchaseCheckout('c1', null)).toEqual(readPreview(answers.preview))

  expect(await result.prepareRepurchaseAndNavigate([{ skuId: '1', quantity: 0 }], 'c3')).toBe(false)
  expect(said).toEqual(['订单商品信息缺失，暂时无法再次购买'])
})

test('goods that cannot reach the saved address stay where they are', async () => {
  answers.default = { addressId: '9' }
  // What is unavailable stops the checkout only when there is an address, here 9. It returns
  // before handOver, so nothing can be taken for this checkout.
  answers.preview = { available: false, fulfillmentMessage: '该地区暂不支持配送' }
  const { result } = inPage(useRepurchaseCheckout)
  expect(await result.prepareRepurchaseAndNavigate(lines, 'c')).toBe(false)
  expect([said, opened, takeRepurchaseCheckout('c', null)]).toEqual([['无法结算: 该地区暂不支持配送'], [], undefined])
})

test('a price that comes after the buyer has left opens nothing', async () => {
  const { result, close } = inPage(useRepurchaseCheckout)
  const late = result.prepareRepurchaseAndNavigate(lines, 'c')
  // The call is still waiting for the addresses here, so it gives up at its next look at the page,
  // without a message.
  close()
  expect([await late, said, opened, takeRepurchaseCheckout('c', null)]).toEqual([false, [], [], undefined])
})

test('a price that another buyer asked for opens nothing', async () => {
  const userInfo = { userId: '8', userType: 1, username: '' } as const
  // Reading the list answer logs in buyer 8 while the addresses for buyer 7 are still loading.
  // That previews stays empty shows that the preparation stops before pricing.
  Object.defineProperty(answers, 'list', {
    get: () => useUserStore().setSession({ token: 'c.d', expiresAt: null, userInfo }),
  })
  const { result } = inPage(useRepurchaseCheckout)
  expect([await result.prepareRepurchaseAndNavigate(lines, 'c'), opened, previews, said]).toEqual([false, [], [], []])
})
