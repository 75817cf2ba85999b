/*
 * Exercises the cart through its HTTP routes, from the seeded cart to adding, changing, unticking
 * and deleting. Apart from the first test, each uses a new buyer, so the seeded cart doesn't
 * affect the counts.
 */
import { expect, it } from 'vitest'
import { useSandbox } from '../testing'
import { spu } from './catalog'

const { call, logIn, named, newBuyer } = useSandbox()

const cart = 'apis/order/buyer/cart'
const skuOf = (label: string) => spu(named(label))?.skus[0]?.id ?? ''

it('shows the seeded cart by shop, with what can no longer be bought', async () => {
  const { data } = await call(`${cart}/groupList`, { token: await logIn() })
  const items = data.groups.flatMap((group: { items: object[] }) => group.items)
  // Six seeded lines from three shops; the one off sale is still listed.
  expect([data.groups.length, items.length]).toEqual([3, 6])
  expect(items.filter((one: { available: boolean }) => !one.available)).toMatchObject([
    { unavailableReason: '商品已下架', checked: false },
  ])
})

it('merges what is added again, and keeps to stock and steps', async () => {
  const { token } = newBuyer()
  const skuId = skuOf('spu.step') // from 5 in steps of 2, 20 in stock
  const add = (quantity: number) => call(`${cart}/add`, { token, body: { skuId, quantity } })
  expect(await add(4)).toMatchObject({ code: '500', message: '该商品5件起购' })
  await add(5)
  expect(await add(2)).toMatchObject({
    data: { cartCount: 7, cartSnapshot: { groups: [{ items: [{ quantity: 7 }] }] } },
  })
  // 7 + 14 = 21 is more than the 20 in stock.
  expect(await add(14)).toMatchObject({ message: '库存不足' })
  // Neither 8 in all nor the 1 added fits 5, 7, 9 and so on.
  expect(await add(1)).toMatchObject({ message: '该商品需按2件递增' })
  const { data } = await add(5) // what is added counts, not the sum
  const { id, quantity } = data.cartSnapshot.groups[0].items[0]
  const priced = await call('apis/order/buyer/checkout/preview', { token, body: { source: 1, cartItemIds: [id] } })
  expect([quantity, priced.data.available]).toEqual([12, true])
  // From 12, 13 fits because 5 + 4 × 2 = 13. From 13, 14 is refused: it is off the steps and only
  // one piece further. The two calls run in this order.
  const change = (to: number) => call(`${cart}/updateQuantity`, { token, body: { id, skuId, quantity: to } })
  expect([await change(13), await change(14)]).toMatchObject([{ data: { cartCount: 13 } }, { code: '500' }])
})

it('changes, unticks and removes lines', async () => {
  const { token } = newBuyer()
  const { data } = await call(`${cart}/add`, { token, body: { skuId: skuOf('spu.document'), quantity: 2 } })
  const { id, skuId, unitPrice } = data.cartSnapshot.groups[0].items[0]
  const changed = await call(`${cart}/updateQuantity`, { token, body: { id, skuId, quantity: 3 } })
  // Prices are fractions of a yuan, so the product may differ in the last binary digits.
  expect(changed.data.cartSnapshot.totalAmount).toBeCloseTo(unitPrice * 3)
  await call(`${cart}/select`, { token, body: { cartItemIds: [id], all: false, checked: false } })
  // Unticked lines cost nothing but still count as pieces.
  expect(await call(`${cart}/groupList`, { token })).toMatchObject({ data: { totalAmount: 0, totalCount: 3 } })
  expect(await call(`${cart}/delete`, { token, body: { cartItemIds: [id] } })).toMatchObject({ data: { cartCount: 0 } })
})
