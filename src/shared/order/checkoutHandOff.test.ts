/*
 * Checks that a priced preview reaches the order confirmation at most once, while it is fresh, and
 * only for what it was priced for. Each case puts a preview in with a hand-over call and asks for
 * it with the matching take call, under a faked clock that decides its age. The last cases check
 * how the reasons against a checkout are merged into one text.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, test, vi } from 'vitest'
import { forgetBuyerMemory } from '@/base/login/buyerMemory'
import { readAddress } from '@/shared/address/address'
import { readPreview } from './checkout'
import {
  handOverCartCheckout,
  handOverRepurchaseCheckout,
  takeCartCheckout,
  takeRepurchaseCheckout,
} from './checkoutHandOff'
import { mergeCheckoutUnavailableMessage } from './checkoutUnavailable'

const address = (addressId: string) => readAddress({ addressId })
const preview = readPreview({ payableAmount: 12.5 })
/**
 * Ids out of order and with a repeat: both sides are reduced to sorted unique ids, so `3,1,1`
 * still matches `1,3`.
 */
const handOver = () => handOverCartCheckout({ cartItemIds: ['3', '1', '1'], address: address('7'), preview })

beforeEach(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
})
afterEach(() => vi.useRealTimers())

it('gives a fresh preview once, for the lines and the address it was priced for', () => {
  handOver()
  // Exactly 30 000 ms is the last moment that counts as fresh; the case with 30 001 below is just
  // past it.
  vi.advanceTimersByTime(30_000)
  expect(takeCartCheckout(['1', '3'], address('7'))).toBe(preview)
  expect(takeCartCheckout(['1', '3'], address('7'))).toBeUndefined()
})

test.each<[name: string, ids: string[], addressId: string, spoil: () => void]>([
  ['other lines', ['1'], '7', () => {}],
  ['another address', ['1', '3'], '8', () => {}],
  ['an old price', ['1', '3'], '7', () => vi.advanceTimersByTime(30_001)],
  ['another buyer', ['1', '3'], '7', forgetBuyerMemory],
])('gives nothing for %s', (_name, ids, addressId, spoil) => {
  handOver()
  spoil()
  expect(takeCartCheckout(ids, address(addressId))).toBeUndefined()
})

test.each([
  ['c', '0', preview], // the address of the phone is none
  ['c', '7', undefined],
  ['another', '0', undefined],
])('gives the price of goods to buy at once for checkout "%s" and address %s', (checkoutId, addressId, given) => {
  // A null address and the id "0" both count as no saved address and so match each other; "7" is a
  // saved one and does not.
  handOverRepurchaseCheckout([], { checkoutId: 'c', address: null, preview })
  expect(takeRepurchaseCheckout(checkoutId, address(addressId))).toBe(given)
})

test.each<[preview: object, text: string]>([
  [{}, '部分商品暂不可结算，请调整后重试'],
  [
    {
      groups: [
        { available: false, unavailableReasons: ['库存不足', ' 未达起送价 '] },
        { available: true, unavailableReasons: ['不显示'] },
        { available: false, unavailableReasons: ['库存不足'] },
      ],
      fulfillmentMessage: '未达 起送价；还差10元',
    },
    '库存不足\n未达 起送价；还差10元',
  ],
])('joins the reasons without repeating one', (given, text) => {
  // The short text about the minimum goes because the longer message contains it once blanks are
  // ignored. The available group adds nothing.
  expect(mergeCheckoutUnavailableMessage(readPreview(given))).toBe(text)
})
