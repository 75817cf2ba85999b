/*
 * Gives a new buyer a paid order with goods of a single shop, made directly in the sandbox's
 * records and not through the app. The goods are priced, placed, paid and moved on in turn; the id
 * that `place` returns leads to the part which the later steps work on.
 */
import { address } from '../../../sandbox/families/address'
import { spus } from '../../../sandbox/families/catalog'
import { parts, pay, place, step, type Part } from '../../../sandbox/families/order'
import { named } from '../../../sandbox/kit'
import { price } from '../../../sandbox/order/price'
import { newHand, type Hand } from './hand'
import type { BadDay } from './runChaos'

/** A buyer whose goods have arrived. */
export interface Receiver extends Hand {
  part: Part
}

/** Goods of one shop, paid and received. */
export async function newReceiver(day: BadDay, kinds: number): Promise<Receiver> {
  const hand = await newHand(day)
  const { buyerId } = hand
  const all = spus().filter((one) => one.status === 4 && one.minOrderQty === 1 && (one.skus[0]?.stockQty ?? 0) > 50)
  const shops = [...new Set(all.map(({ shopId }) => shopId))].map((id) => all.filter(({ shopId }) => shopId === id))
  // Shops with too few goods are left out before the draw: with `kinds` at 2, shops with 3 and 2
  // goods stay, and one with a single good drops out.
  const goods = day.luck.pick(shops.filter(({ length }) => length >= kinds)) ?? []
  const lines = goods
    .slice(0, kinds)
    .flatMap(({ skus: [sku] }) => (sku ? { id: sku.id, skuId: sku.id, quantity: 1 } : []))
  const receiver = address(named('demo'), named('address.home'))
  if (!receiver) throw new Error('no address')
  const priced = price(buyerId, lines, { mode: 3, userCouponId: '' })
  const { id } = place({ buyerId, shops: priced.shops, receiver, remark: '', userCouponId: '' })
  const [part] = parts(id)
  if (!part) throw new Error('no order')
  pay(part.id, 1)
  step(part, 8)
  return { ...hand, part }
}
