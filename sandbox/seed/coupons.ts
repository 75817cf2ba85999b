export interface CouponSeed {
  /** the seed name, without "coupon." */
  label: string
  couponName: string
  /** 1 amount, 2 discount */
  couponType: 1 | 2
  discountAmount: number
  /** 0.85 is 8.5 折 */
  discountRate: number
  thresholdType: 0 | 1
  minAmount: number
  /** 1 shop, 2 categories, 3 products */
  scopeType: 1 | 2 | 3
  scopeDesc: string
  /** 1 a period, 2 days from the claim, 3 days from the day after it */
  validityType: 1 | 2 | 3
  validDays: number
  description: string
  /** seed names and the category's own name: what it applies to, everything without one */
  shop?: string
  spu?: string
  category?: string
  /** days from today's midnight */
  from?: number
  to?: number
  copies?: number
  /** the demo buyer has it already */
  held?: 'unused' | 'used'
}

const amount = (discountAmount: number, minAmount = 0) => ({
  couponType: 1 as const,
  discountAmount,
  discountRate: 0,
  thresholdType: minAmount ? (1 as const) : (0 as const),
  minAmount,
})
const period = { validityType: 1 as const, validDays: 0 }
const everywhere = { scopeType: 1 as const, scopeDesc: '全场通用' }
const rules = (text: string) => `${text}\n每笔订单限用一张，不可与其他优惠券同时使用。订单取消后，优惠券将退回账户。`

/** The order is that of the lists' age: the newest last. */
export const coupons: CouponSeed[] = [
  {
    label: 'expired',
    couponName: '国庆备货券',
    held: 'unused',
    from: -40,
    to: 0,
    ...amount(30, 300),
    ...period,
    ...everywhere,
    description: rules('仅限活动期间使用。'),
  },
  {
    label: 'used',
    couponName: '新客见面礼',
    held: 'used',
    ...amount(8),
    ...period,
    ...everywhere,
    description: rules('新客首单专享。'),
  },
  {
    label: 'tomorrow',
    couponName: '周末烘焙券',
    held: 'unused',
    from: 1,
    to: 8,
    ...amount(25, 259),
    ...period,
    ...everywhere,
    description: rules('生效后可用。'),
  },
  {
    label: 'today',
    couponName: '今日闪购券',
    held: 'unused',
    from: -6,
    to: 1,
    couponType: 2,
    discountAmount: 0,
    discountRate: 0.9,
    thresholdType: 1,
    minAmount: 99,
    scopeType: 2,
    scopeDesc: '黄油奶酪类商品可用',
    category: '黄油奶酪',
    ...period,
    description: rules('仅限黄油奶酪类商品。'),
  },
  {
    label: 'usable',
    couponName: '麦田物语满减券',
    held: 'unused',
    ...amount(15, 99),
    ...period,
    scopeType: 1,
    scopeDesc: '麦田物语烘焙原料可用',
    shop: 'full',
    description: rules('仅限本店商品使用。'),
  },
  {
    label: 'amount',
    couponName: '烘焙季满减券',
    ...amount(20, 199),
    ...period,
    ...everywhere,
    description: rules('全场商品可用。'),
  },
  {
    label: 'copies',
    couponName: '可可里会员折扣券',
    copies: 3,
    couponType: 2,
    discountAmount: 0,
    discountRate: 0.85,
    thresholdType: 1,
    minAmount: 120,
    scopeType: 1,
    scopeDesc: '可可里巧克力工坊可用',
    shop: 'draft',
    validityType: 3,
    validDays: 15,
    description: rules('每人限领3张。'),
  },
  {
    label: 'free',
    couponName: '无门槛红包',
    ...amount(5),
    ...everywhere,
    validityType: 2,
    validDays: 7,
    description: '',
  },
  {
    label: 'product',
    couponName: '麻薯预拌粉尝鲜券',
    ...amount(3, 20),
    scopeType: 3,
    scopeDesc: '仅限韩式麻薯预拌粉',
    spu: 'single',
    validityType: 2,
    validDays: 3,
    description: rules('仅限指定商品。'),
  },
]
