/*
 * Plays one new buyer through the address routes and compares the list by name and default flag
 * after each change.
 */
import { expect, it } from 'vitest'
import { useSandbox } from '../testing'

const { call, newBuyer } = useSandbox()

it('makes the first address the default and never keeps two', async () => {
  const { token } = newBuyer()
  const add = async (receiverName: string) => {
    const place = { province: '浙江省', city: '杭州市', district: '西湖区', detailAddress: '文三路1号' }
    const body = { receiverName, receiverPhone: '13900000000', ...place }
    return (await call('apis/user/buyer/address/add', { token, body })).data
  }
  const defaults = async () => {
    const { data } = await call('apis/user/buyer/address/list', { token })
    return data.map(({ receiverName, isDefault }: Record<string, unknown>) => [receiverName, isDefault])
  }
  await add('甲')
  const { addressId } = await add('乙')
  // The newest address comes first, yet the older one stays the default.
  expect(await defaults()).toEqual([
    ['乙', 0],
    ['甲', 1],
  ])
  await call('apis/user/buyer/address/setDefault', { token, body: { addressId } })
  // Choosing 乙 has to clear 甲 as well, and the order of the list must not change.
  expect(await defaults()).toEqual([
    ['乙', 1],
    ['甲', 0],
  ])
})
