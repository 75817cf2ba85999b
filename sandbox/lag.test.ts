/*
 * Sets a lag and checks that a buyer's reads show a change only once that time has passed, for
 * addresses and for the cart. The clock is moved by a control, so nothing waits.
 */
import { expect, it } from 'vitest'
import { db, named } from './kit'
import { useSandbox } from './testing'

const { call, control, newBuyer } = useSandbox()
const P = 'apis/order/buyer'

it('answers of what was some seconds ago, and takes a payment for one as long', async () => {
  const { token, buyerId } = newBuyer()
  control('lag.set', { ms: 3000, money: 2000, order: 1000 })
  const address = { receiverName: '王麦', receiverPhone: '13800138001', province: '浙江省', city: '杭州市' }
  const body = { ...address, district: '西湖区', detailAddress: '文三路1号' }
  await call('apis/user/buyer/address/add', { token, body })
  const listed = async () => (await call('apis/user/buyer/address/list', { token })).data.length
  expect(await listed()).toBe(0)
  // The write itself is immediate; only the answer comes from the copy made before it.
  expect(db.address.get(buyerId)).toHaveLength(1)
  // A copy serves while its end is later than now minus 3000 ms, so exactly 3000 ms are enough to
  // retire it.
  control('clock.advance', { ms: 3000 })
  expect(await listed()).toBe(1)

  const skuId = [...db.catalog.spus.values()].find(({ id }) => id === named('spu.single'))?.skus[0]?.id
  await call(`${P}/cart/add`, { token, body: { skuId, quantity: 1 } })
  expect((await call(`${P}/cart/groupList`, { token })).data.groups).toEqual([])
  control('clock.advance', { ms: 3000 })
  expect((await call(`${P}/cart/groupList`, { token })).data.groups).toHaveLength(1)
})
