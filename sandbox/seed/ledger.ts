/*
 * Supplies a bookkeeping sandbox with starting categories, icons to choose from and invented daily
 * bills. The bills come from two tables, fixed monthly costs and habits that happen on some days,
 * and are computed from the date alone without stored state. They name their category by its text,
 * so a name changed in categorySeeds has to change in the tables as well.
 */
import type { Bill, Category } from '../ledger/books'
import { picture, type Tone } from '../kit'

/**
 * Type 1 is spending and type 2 is income. The pictures are requested while the module loads,
 * because the lists that call this are constants.
 */
const seed = (type: 1 | 2, name: string, icon: string, tone: Tone) => ({
  type,
  name,
  image: picture({ shape: 'icon', icons: [icon], tone }),
})

/** What every new book begins with, in this order. */
export const categorySeeds: readonly Pick<Category, 'type' | 'name' | 'image'>[] = [
  seed(1, '原料采购', 'sheaf-of-rice', 'wheat'),
  seed(1, '鸡蛋', 'egg', 'lemon'),
  seed(1, '黄油奶油', 'butter', 'honey'),
  seed(1, '牛奶乳品', 'glass-of-milk', 'sky'),
  seed(1, '包装耗材', 'package', 'cream'),
  seed(1, '房租', 'house', 'peach'),
  seed(1, '水电燃气', 'light-bulb', 'lemon'),
  seed(1, '人工工资', 'cook', 'mint'),
  seed(1, '设备维修', 'wrench', 'sky'),
  seed(1, '物流配送', 'delivery-truck', 'sage'),
  seed(1, '推广', 'megaphone', 'rose'),
  seed(1, '其他支出', 'receipt', 'lilac'),
  seed(2, '门店销售', 'convenience-store', 'peach'),
  seed(2, '外卖订单', 'motor-scooter', 'sky'),
  seed(2, '蛋糕定制', 'birthday-cake', 'rose'),
  seed(2, '团购订单', 'shopping-bags', 'mint'),
  seed(2, '采购退款', 'money-bag', 'honey'),
  seed(2, '其他收入', 'coin', 'lemon'),
]

/** To choose from for a category of one's own. */
export const iconSeeds: readonly { type: 1 | 2; iconUrl: string }[] = [
  ...(
    ['strawberry', 'chocolate-bar', 'candy', 'chestnut', 'hot-beverage', 'broom', 'fuel-pump', 'credit-card'] as const
  ).map((icon) => ({ type: 1 as const, icon })),
  ...(['bread', 'shortcake', 'doughnut', 'wrapped-gift', 'handshake', 'graduation-cap'] as const).map((icon) => ({
    type: 2 as const,
    icon,
  })),
].map(({ type, icon }) => ({ type, iconUrl: picture({ shape: 'icon', icons: [icon], tone: 'cream' }) }))

/** [category, remark, yuan, how many days of ten it happens on] */
const habits: readonly (readonly [string, string, number, number])[] = [
  ['门店销售', '', 1480, 10],
  ['外卖订单', '', 420, 8],
  ['蛋糕定制', '生日蛋糕', 268, 3],
  ['鸡蛋', '', 96, 3],
  ['黄油奶油', '黄油两箱', 412, 2],
  ['牛奶乳品', '', 118, 3],
  ['包装耗材', '', 86, 1],
  ['物流配送', '同城送货', 35, 2],
]
/** [category, remark, yuan, day of the month] */
const monthly: readonly (readonly [string, string, number, number])[] = [
  ['房租', '', 8500, 1],
  ['水电燃气', '', 1260, 6],
  ['人工工资', '小王、阿琳', 9800, 10],
  ['推广', '团购平台推广', 600, 15],
]

/** One day's bills, in whole cents; the same at every start. */
export function dayOfBills(
  year: number,
  month: number,
  day: number,
): (Pick<Bill, 'remark' | 'amount'> & { category: string })[] {
  const chance = (salt: number) => (((day * 37 + month * 101 + year * 7 + salt * 53) * 2_654_435) % 1009) / 1009
  // Multiplying yuan by 75 to 125 gives cents between three quarters and five quarters of the
  // usual amount: 1480 yuan on that same day becomes 121268 cents. The 20 added to the salt keeps
  // the amount's draw apart from the draw that decided whether the bill happens.
  const wobble = (yuan: number, salt: number) => Math.round(yuan * (75 + chance(salt + 20) * 50))
  // Monthly bills come first and keep their exact amount, 8500 yuan being 850000 cents. In the
  // second map i counts the habits that passed the filter, so a skipped habit shifts the salt, and
  // with it the amount, of those after it.
  return [
    ...monthly
      .filter(([, , , on]) => on === day)
      .map(([category, remark, yuan]) => ({ category, remark, amount: yuan * 100 })),
    ...habits
      .filter((habit, i) => chance(i) * 10 < habit[3])
      .map(([category, remark, yuan], i) => ({ category, remark, amount: wobble(yuan, i) })),
  ]
}
