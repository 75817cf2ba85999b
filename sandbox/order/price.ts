/*
 * Prices a purchase in whole cents, shop by shop. Each line is looked up in the catalog, then gets
 * its share of the shop's activity discount and of one coupon. The activity has to come first,
 * because coupons are offered and spread on what it leaves. The shares are written into the lines,
 * and the shops' totals are summed from them at the end, so lines and totals agree.
 */
import { sku, type Sku, type Spu } from '../families/catalog'
import { options, type CouponOption } from '../families/coupon'
import { Refusal, type Line } from '../kit'
import { split, toCents } from '../money'

/** Off a shop's part of the order. */
export const ACTIVITY = { from: 30_000, off: 2_000 }
/**
 * Judged by a shop's goods before discounts, so a coupon can't bring the freight back: goods of 19
 * 899 pay 1 500, goods of 19 900 none.
 */
const FREIGHT = { below: 19_900, costs: 1_500 }

/** All amounts are cents. */
export interface PricedLine extends Line {
  /** of the cart line, or of the goods bought at once */
  id: string
  sku: Sku & { spu: Spu }
  unitPrice: number
  goods: number
  /** its shares of the discounts */
  activity: number
  coupon: number
}
export interface PricedShop {
  shopId: string
  lines: PricedLine[]
  goods: number
  activity: number
  coupon: number
  freight: number
  payable: number
}
export interface Price {
  shops: PricedShop[]
  options: CouponOption[]
  chosen?: CouponOption
}

/** 1 the best coupon, 2 the buyer's own choice, 3 none */
export interface Selection {
  mode: 1 | 2 | 3
  userCouponId: string
}

export const sumOf = <K extends string>(list: readonly Record<K, number>[], key: K): number =>
  list.reduce((sum, one) => sum + one[key], 0)

/** Group-buy goods leave their group when a coupon makes them cheaper, so the buyer has to agree. */
export const leavesGroup = (option: CouponOption, lines: readonly PricedLine[]): boolean =>
  lines.some((line, i) => option.covered[i] && line.sku.spu.isGroupBuy)

/**
 * Throws a Refusal for an unknown sku, which stops the whole pricing. Both discounts start at 0,
 * and price fills them in.
 */
function priceLine({ id, skuId, quantity }: Line & { id: string }): PricedLine {
  const found = sku(skuId)
  if (!found) throw new Refusal('商品不存在')
  const unitPrice = toCents(found.retailPrice)
  return { id, skuId, quantity, sku: found, unitPrice, goods: unitPrice * quantity, activity: 0, coupon: 0 }
}

/** What these lines cost the buyer now, a shop at a time. */
export function price(buyerId: string, bought: readonly (Line & { id: string })[], wanted: Selection): Price {
  const given = bought.map(priceLine)
  const shopIds = [...new Set(given.map((line) => line.sku.spu.shopId))]
  const ofShop = (shopId: string) => given.filter((line) => line.sku.spu.shopId === shopId)
  // Ordered by shop. The lists left, covered and weights go by the index in this one, so its order
  // mustn't change in between.
  const lines = shopIds.flatMap(ofShop)

  // Changes the lines in place. All the lists here hold the same objects, so the totals below see
  // the shares.
  const share = (among: PricedLine[], amount: number, key: 'activity' | 'coupon', weights: number[]) =>
    split(amount, weights).forEach((part, i) => {
      const line = among[i]
      if (line) line[key] = part
    })

  for (const own of shopIds.map(ofShop)) {
    const goods = own.map((line) => line.goods)
    // Lines of 20 000 and 10 000 reach the 30 000 and split the 2 000 into 1 333 and 667.
    share(own, sumOf(own, 'goods') >= ACTIVITY.from ? ACTIVITY.off : 0, 'activity', goods)
  }

  const left = lines.map((line) => line.goods - line.activity)
  const all = options(
    buyerId,
    lines.map((line, i) => ({ spuId: line.sku.spu.id, goods: line.goods, left: left[i] ?? 0 })),
  )
  const usable = all.filter((option) => !option.unavailableReason)
  // Mode 1 takes the first usable option that breaks up no group, so it relies on options listing
  // the best first. In mode 2 an unusable or unknown coupon leaves none chosen.
  const chosen =
    wanted.mode === 1
      ? usable.find((option) => !leavesGroup(option, lines))
      : wanted.mode === 2
        ? usable.find(({ userCouponId }) => userCouponId === wanted.userCouponId)
        : undefined
  if (chosen) {
    // Goods the coupon doesn't cover weigh 0 and so get no share of it.
    const weights = left.map((amount, i) => (chosen.covered[i] ? amount : 0))
    share(lines, chosen.saving, 'coupon', weights)
  }

  const shops = shopIds.map((shopId): PricedShop => {
    const own = ofShop(shopId)
    const goods = sumOf(own, 'goods')
    const activity = sumOf(own, 'activity')
    const coupon = sumOf(own, 'coupon')
    const freight = goods < FREIGHT.below ? FREIGHT.costs : 0
    return { shopId, lines: own, goods, activity, coupon, freight, payable: goods - activity - coupon + freight }
  })
  return { shops, options: all, ...(chosen && { chosen }) }
}
