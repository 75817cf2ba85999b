/*
 * Hands out coupons and works out what they save. Templates, built from the seed and kept by id,
 * say what is offered; a held copy points to its template and carries its own period and used
 * flag. Claiming and giving add copies through the same function, while using one or cancelling
 * its order just flips the flag. Status is worked out from flag and clock whenever it is asked
 * for, so nothing needs updating when a coupon expires.
 */
import { clock, DAY, db, defineFamily, name, named, newId, page, Refusal, SECOND, time, type Fields } from '../kit'
import { toCents } from '../money'
import { coupons, type CouponSeed } from '../seed/coupons'
import { categoryNamed, inCategory, spu } from './catalog'

/** What the platform issues; buyers hold copies of it. */
interface Template extends Omit<CouponSeed, 'label' | 'shop' | 'category' | 'spu' | 'from' | 'to' | 'held'> {
  couponId: string
  /** of type 1, a period */
  start: number
  /**
   * Also ends the claiming, whatever the validity type.
   */
  end: number
  /** how many a buyer may claim; 0 when it was handed out otherwise */
  copies: number
  /**
   * The first one set decides, in this order; with none set the coupon fits every product.
   */
  scope: { shopId?: string; categoryId?: string; spuId?: string }
}
interface Held {
  id: string
  buyerId: string
  couponId: string
  /**
   * The copy's own period, fixed when it is handed out.
   */
  start: number
  end: number
  isUsed: boolean
}
declare module '../kit' {
  interface Db {
    /** held ones newest first */
    coupon: { templates: Map<string, Template>; held: Held[] }
  }
}

/** 0 unused, 1 used, 2 expired */
const statusOf = ({ isUsed, end }: Held) => (isUsed ? 1 : end <= clock.now() ? 2 : 0)
const heldBy = (buyerId: string) => db.coupon.held.filter((one) => one.buyerId === buyerId)
/**
 * Status 0 includes copies whose period hasn't begun, so the start is checked too. A copy works
 * from its start up to, but not at, its end.
 */
const isUsable = (one: Held) => statusOf(one) === 0 && one.start <= clock.now()

/**
 * Used and expired copies count as claimed, so a buyer can't claim again after using one. Given
 * copies count too and may exceed the allowance: with 0 copies and one held, 0 - 1 is raised to 0.
 */
function claimableCount({ couponId, copies, end }: Template, buyerId = ''): number {
  if (end <= clock.now()) return 0
  return Math.max(0, copies - heldBy(buyerId).filter((one) => one.couponId === couponId).length)
}

/**
 * Gives a template and a held copy the same shape. With `held`, the id and dates are the copy's
 * own and a status is added. A bare template has dates just for type 1, since the others count
 * theirs from the claim.
 */
function record(template: Template, o: { buyerId?: string; held?: Held } = {}) {
  const { start, end, copies, scope: _, ...fields } = template
  const { held } = o
  const count = held ? 0 : claimableCount(template, o.buyerId)
  return {
    ...fields,
    id: held?.id ?? template.couponId,
    validStart: held || template.validityType === 1 ? time(held?.start ?? start) : '',
    validEnd: held || template.validityType === 1 ? time(held?.end ?? end) : '',
    claimableCount: count,
    claimedCount: copies - count,
    ...(held && { status: statusOf(held) }),
  }
}
export type ClaimableCoupon = ReturnType<typeof record>

const templates = () => [...db.coupon.templates.values()]
const templateOf = (couponId: string): Template => {
  const found = db.coupon.templates.get(couponId)
  if (!found) throw new Refusal('优惠券不存在')
  return found
}

/** Coupons for this product that the buyer can still claim; visitors see all that are on offer. */
export const claimable = (buyerId: string | undefined, spuId: string): ClaimableCoupon[] =>
  templates()
    .filter((one) => claimableCount(one, buyerId) > 0 && covers(one.couponId, spuId))
    .map((one) => record(one, { buyerId }))

/** How many coupons the buyer could use now. */
export const usableCount = (buyerId: string): number => heldBy(buyerId).filter(isUsable).length

/** Whether the coupon template can be used for the product. */
export function covers(couponId: string, spuId: string): boolean {
  // An unknown template or product counts as not covered instead of throwing.
  const scope = db.coupon.templates.get(couponId)?.scope
  const product = spu(spuId)
  if (!scope || !product) return false
  if (scope.shopId) return product.shopId === scope.shopId
  if (scope.categoryId) return inCategory(product, scope.categoryId)
  return !scope.spuId || product.id === scope.spuId
}

export interface CouponLine {
  spuId: string
  /** cents: before any discount, and what is left of it after the activity */
  goods: number
  left: number
}
export interface CouponOption {
  userCouponId: string
  coupon: ClaimableCoupon
  /** cents */
  saving: number
  /** "" when it can be used */
  unavailableReason: string
  /** the lines that it makes cheaper */
  covered: boolean[]
}

/** What each unused coupon of the buyer would do for these lines, the best one first. */
export function options(buyerId: string, lines: readonly CouponLine[]): CouponOption[] {
  // Copies that haven't started yet stay in, to be listed with a reason.
  const all = heldBy(buyerId).filter((one) => statusOf(one) === 0)
  return all
    .map((held) => {
      const template = templateOf(held.couponId)
      const covered = lines.map(({ spuId }) => covers(held.couponId, spuId))
      // Adds up the covered lines alone. The threshold is measured on `goods`, the saving on
      // `left`, so an activity's discount doesn't push an order below the threshold.
      const sum = (key: 'goods' | 'left') => lines.reduce((total, line, i) => total + (covered[i] ? line[key] : 0), 0)
      // Example: a threshold of 10000 cents with 8000 of covered goods leaves 2000, shown to the
      // buyer as 20.
      const missing = template.thresholdType === 1 ? toCents(template.minAmount) - sum('goods') : 0
      const full =
        template.couponType === 1 ? toCents(template.discountAmount) : sum('left') * (1 - template.discountRate)
      // The first reason that applies is shown, so a coupon that covers nothing never asks the
      // buyer to spend more. With no lines at all, nothing is covered either.
      const unavailableReason = !covered.includes(true)
        ? '所选商品不适用'
        : held.start > clock.now()
          ? '未到可用时间'
          : missing > 0
            ? `还差${missing / 100}元可用`
            : ''
      // Never more than what is left to pay: 2000 off covered lines with 1500 left saves 1500. A
      // rate of 0.85 on 1000 saves 150.
      const saving = unavailableReason ? 0 : Math.min(Math.round(full), sum('left'))
      return { userCouponId: held.id, coupon: record(template, { held }), saving, unavailableReason, covered }
    })
    .sort((a, b) => Number(!!a.unavailableReason) - Number(!!b.unavailableReason) || b.saving - a.saving)
}

export function use(id: string): void {
  const held = db.coupon.held.find((one) => one.id === id)
  if (!held || !isUsable(held)) throw new Refusal('优惠券不可用')
  held.isUsed = true
}

/**
 * Type 1 copies take the template's period, type 2 starts now, and the rest start at the coming
 * midnight. With 7 valid days, a type 2 copy handed out at 15:00 ends at 15:00 a week later.
 */
function hold(buyerId: string, template: Template) {
  const tomorrow = new Date(clock.now())
  tomorrow.setHours(24, 0, 0, 0)
  const { validityType, validDays } = template
  const start = validityType === 1 ? template.start : validityType === 2 ? clock.now() : tomorrow.getTime()
  const end = validityType === 1 ? template.end : start + validDays * DAY
  const held = { id: newId(), buyerId, couponId: template.couponId, start, end, isUsed: false }
  // Put in front, which keeps the list newest first.
  db.coupon.held.unshift(held)
  return held
}

/**
 * Searches the buyer's own copies, so another buyer's coupon is refused like one that doesn't
 * exist.
 */
const own = (buyerId: string, c: Fields) => {
  const held = heldBy(buyerId).find((one) => one.id === c.text('id'))
  if (!held) throw new Refusal('优惠券不存在')
  return record(templateOf(held.couponId), { held })
}

export default defineFamily({
  name: 'coupon',
  after: ['login', 'catalog'],
  routes: {
    'GET apis/promotion/buyer/coupon-center/list': ({ buyer }) =>
      templates()
        .filter((one) => claimableCount(one, buyer.id) > 0)
        .map((one) => record(one, { buyerId: buyer.id })),
    'POST apis/promotion/buyer/coupon-center/claim'(c) {
      const template = templateOf(c.text('id'))
      // Read once before the loop, since each copy handed out lowers it. One claim takes all that
      // remain: with 3 copies and 1 held, it adds 2.
      const claimedCount = claimableCount(template, c.buyer.id)
      if (!claimedCount) throw new Refusal('优惠券已领完')
      for (let i = 0; i < claimedCount; i++) hold(c.buyer.id, template)
      return { couponId: template.couponId, claimedCount }
    },
    'GET apis/promotion/buyer/user-coupon/findByPage': (c) =>
      page(
        c,
        heldBy(c.buyer.id)
          .filter((one) => !c.has('status') || statusOf(one) === c.number('status'))
          .map((held) => record(templateOf(held.couponId), { held })),
      ),
    'GET apis/promotion/buyer/user-coupon/getById': (c) => own(c.buyer.id, c),
  },
  on: {
    'order.cancelled'({ userCouponId }, db) {
      // The period stays as it was, so a coupon that ran out in the meantime comes back as
      // expired.
      const back = db.coupon.held.find((one) => one.id === userCouponId)
      if (back) back.isUsed = false
    },
  },
  controls: {
    'coupon.give { buyerId, coupon }': (args) => hold(args.text('buyerId'), templateOf(args.text('coupon'))),
  },
  seed(db) {
    // Must be in place before the loop, because `hold` adds to it.
    db.coupon = { templates: new Map(), held: [] }
    const midnight = new Date(clock.now()).setHours(0, 0, 0, 0)
    for (const { label, shop, category, spu: product, from = -20, to = 40, held, ...fields } of coupons) {
      // Registered under its label, so that a control or test can look the id up.
      const couponId = name(`coupon.${label}`, newId())
      const template: Template = {
        ...fields,
        couponId,
        copies: held ? 0 : (fields.copies ?? 1),
        start: midnight + from * DAY,
        end: midnight + to * DAY - SECOND,
        scope: {
          ...(shop && { shopId: named(`shop.${shop}`) }),
          ...(category && { categoryId: categoryNamed(category)?.id }),
          ...(product && { spuId: named(`spu.${product}`) }),
        },
      }
      // By default the period runs from 20 days ago to the last second of the 39th day after
      // today, as a second is taken off midnight of the 40th.
      db.coupon.templates.set(couponId, template)
      // Templates seeded as held have no copies to claim; the demo buyer gets one directly,
      // already used if the seed says so.
      if (held) hold(named('demo'), template).isUsed = held === 'used'
    }
  },
})
