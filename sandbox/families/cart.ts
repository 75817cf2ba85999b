/*
 * Keeps each buyer's cart and answers most changes with a fresh view of it. Stored lines hold only
 * ids, quantity and tick; names, prices, stock and availability are read from the catalog whenever
 * `snapshot` builds the view, so they are always current. Adding and changing go through `put`,
 * which applies the catalog's ordering rules, and `drop` removes lines.
 */
import { db, defineFamily, named, newId, Refusal, type Call } from '../kit'
import { toCents, toYuan } from '../money'
import { ACTIVITY } from '../order/price'
import { onSale, sku, specName, whyNot } from './catalog'
import { isFavorite } from './favorite'
import { shop } from './shop'

export interface CartLine {
  id: string
  skuId: string
  quantity: number
}
interface HeldLine extends CartLine {
  checked: boolean
}
declare module '../kit' {
  interface Db {
    /** by buyer, newest first */
    cart: Map<string, HeldLine[]>
  }
}

/**
 * The empty list isn't stored, so a first line has to be saved with `db.cart.set`.
 */
const of = (buyerId: string): HeldLine[] => db.cart.get(buyerId) ?? []

/** All that the buyer has in the cart, newest first. */
export const cartOf = (buyerId: string): CartLine[] => of(buyerId)

/** The buyer's lines with these ids, in the cart's order. */
export const lines = (buyerId: string, ids: readonly string[]): CartLine[] =>
  of(buyerId).filter(({ id }) => ids.includes(id))

/** Takes ordered lines out of the cart. */
export function drop(buyerId: string, ids: readonly string[]): void {
  db.cart.set(
    buyerId,
    of(buyerId).filter(({ id }) => !ids.includes(id)),
  )
}

/**
 * Returns a list of one or none for `flatMap`: a line whose SKU is unknown disappears from the
 * view but stays stored.
 */
function item(buyerId: string, { id, skuId, quantity, checked }: HeldLine) {
  const found = sku(skuId)
  if (!found) return []
  const { spu } = found
  // Asks about the minimum quantity, not the line's own, so a line is unavailable when the product
  // is off sale or its stock is below one minimum order. Such a line shows as unticked and costs
  // nothing, while its stored tick stays.
  const unavailableReason = whyNot(skuId, spu.minOrderQty)
  return [
    {
      id,
      skuId,
      spuId: spu.id,
      productName: spu.spuName,
      specName: specName(found),
      mainImage: found.skuImages[0] ?? spu.mainImages[0] ?? '',
      unitPrice: found.retailPrice,
      quantity,
      checked: checked && !unavailableReason,
      available: !unavailableReason,
      unavailableReason,
      availableQty: found.stockQty,
      minOrderQty: spu.minOrderQty,
      minOrderIncr: spu.minOrderIncr,
      pricingType: spu.pricingType,
      pricingTypeName: spu.pricingTypeName,
      weighing: spu.pricingType === 1,
      isFavorite: isFavorite(buyerId, spu.id),
      shopId: spu.shopId,
    },
  ]
}
type Item = ReturnType<typeof item>[number]

const piecesOf = (items: readonly Item[]) => items.reduce((sum, { quantity }) => sum + quantity, 0)
/** What the ticked ones cost, in cents. */
const costOf = (items: readonly Item[]) =>
  items.reduce((sum, one) => sum + (one.checked ? toCents(one.unitPrice) * one.quantity : 0), 0)

function tip(items: readonly Item[]): string {
  // Counts only the ticked lines of one shop, in cents. At zero or below the offer is reached and
  // the tip is empty.
  const missing = ACTIVITY.from - costOf(items)
  const deal = `满${toYuan(ACTIVITY.from)}减${toYuan(ACTIVITY.off)}`
  return missing > 0 ? `${deal}，还差¥${toYuan(missing).toFixed(2)}` : ''
}

function snapshot(buyerId: string) {
  const items = of(buyerId).flatMap((line) => item(buyerId, line))
  // Shops appear in the order of their newest line.
  const shopIds = [...new Set(items.map(({ shopId }) => shopId))]
  return {
    groups: shopIds.map((shopId) => {
      const own = items.filter((one) => one.shopId === shopId)
      const { supplierId = '', shopName = '', shopLogo = '' } = shop(shopId) ?? {}
      return { supplierId, shopId, shopName, shopLogo, couponTip: tip(own), totalQty: piecesOf(own), items: own }
    }),
    totalCount: piecesOf(items),
    payableAmount: toYuan(costOf(items)),
    totalAmount: toYuan(costOf(items)),
  }
}

/** The answer of every change; for one product of the seed data it leaves the cart out. */
function changed(c: Call, skuId = '') {
  const cart = snapshot(c.buyer.id)
  // Clients therefore have to cope with an answer that carries only the count.
  const isPlain = skuId !== '' && sku(skuId)?.spu.id === named('spu.plain')
  return { ...(!isPlain && { cartSnapshot: cart }), cartCount: cart.totalCount }
}

/**
 * Stores a line or refuses it with the catalog's reason. A line with a known id is replaced where
 * it stands; a new one goes to the front, which keeps the newest first.
 */
function put(buyerId: string, line: HeldLine): void {
  const others = of(buyerId)
  // The present quantity is passed along because the step rule also looks at the difference from
  // it.
  const reason = whyNot(line.skuId, line.quantity, undefined, others.find(({ id }) => id === line.id)?.quantity)
  if (reason) throw new Refusal(reason)
  const known = others.some(({ id }) => id === line.id)
  db.cart.set(buyerId, known ? others.map((one) => (one.id === line.id ? line : one)) : [line, ...others])
}

export default defineFamily({
  name: 'cart',
  after: ['catalog'],
  routes: {
    'GET apis/order/buyer/cart/groupList': ({ buyer }) => snapshot(buyer.id),
    'POST apis/order/buyer/cart/add'(c) {
      const skuId = c.text('skuId')
      const quantity = c.number('quantity')
      if (!Number.isInteger(quantity) || quantity <= 0) throw new Refusal('请选择购买数量')
      // Looked up by SKU, so adding a product again raises the quantity of its line and keeps the
      // id. It also ticks the line again.
      const held = of(c.buyer.id).find((one) => one.skuId === skuId)
      put(c.buyer.id, { id: held?.id ?? newId(), skuId, quantity: quantity + (held?.quantity ?? 0), checked: true })
      return changed(c, skuId)
    },
    'POST apis/order/buyer/cart/updateQuantity'(c) {
      const held = of(c.buyer.id).find(({ id }) => id === c.text('id'))
      if (!held) throw new Refusal('商品已不在购物车中')
      put(c.buyer.id, { ...held, quantity: c.number('quantity') })
      return changed(c, held.skuId)
    },
    'POST apis/order/buyer/cart/delete'(c) {
      drop(c.buyer.id, c.texts('cartItemIds'))
      return changed(c)
    },
    'POST apis/order/buyer/cart/select'(c) {
      const ids = c.texts('cartItemIds')
      const chosen = of(c.buyer.id).filter(({ id }) => c.flag('all') || ids.includes(id))
      // The filtered list holds the stored line objects themselves, so this changes the cart
      // without `db.cart.set`.
      for (const line of chosen) line.checked = c.flag('checked')
    },
  },
  seed(db) {
    const ofShop = onSale().find(({ shopId }) => shopId === named('shop.bare'))
    // Written straight into the map without `put`, which would refuse the product that is off
    // sale.
    const seeds = [
      ['spu.weighed', 7],
      ['spu.step', 7],
      ['spu.document', 2],
      ['spu.badDocument', 3],
      ['spu.off', 1],
    ] as const
    const skuOf = (spuId: string) => db.catalog.spus.get(spuId)?.skus[0]?.id ?? ''
    const line = (spuId: string, quantity: number): HeldLine => ({
      id: newId(),
      skuId: skuOf(spuId),
      quantity,
      checked: true,
    })
    db.cart = new Map([
      [named('demo'), [...seeds.map(([label, quantity]) => line(named(label), quantity)), line(ofShop?.id ?? '', 1)]],
    ])
  },
})
