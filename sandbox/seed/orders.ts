/*
 * Turns a compact table of past purchases into priced orders of the demo buyer. Each row names its
 * goods in words, which bought() resolves to real products before price() groups them by shop. The
 * catalogue and the buyer's address must therefore be seeded first. A name that can't be found
 * stops the seeding with an error.
 */
import { spus } from '../families/catalog'
import type { Status } from '../families/order'
import { address } from '../families/address'
import { clock, DAY, HOUR, MINUTE, named } from '../kit'
import { price } from '../order/price'

/** The seed name without "order.", how long ago, the status, and what was bought: words of the product's name × quantity. */
const orders: [label: string, age: number, status: Status, goods: string, parcels?: number][] = [
  ['soon', 28 * MINUTE, 0, '法式传统面粉×6 奶油奶酪×1'],
  ['two', 6 * MINUTE, 0, '吐司高筋粉×4 防潮糖粉×2 33.6%牛奶巧克力×2'],
  ['0', 3 * MINUTE, 0, '草饲发酵黄油×5 蛋糕低筋粉×4'],
  ['1', 2 * HOUR, 1, '38%高脂稀奶油×6 全脂奶粉×1'],
  ['2', 5 * HOUR, 2, '耐烤巧克力豆×4'],
  ['3', 9 * HOUR, 3, '石磨高筋面包粉×8 低糖红豆沙×3 转化糖浆×1'],
  ['4', 20 * HOUR, 4, '纸皮核桃仁×10 烘焙巴旦木片×2'],
  ['5', 26 * HOUR, 5, '芒果干丁×2 整粒蔓越莓干×3 桂花蜜酱×1'],
  ['6', 2 * DAY, 6, '果粒果酱×3 马苏里拉芝士碎×6 烘焙细砂糖×5', 2],
  ['7', 3 * DAY, 7, '阳极活底戚风模×2 吐司包装袋×5'],
  ['parcels', 4 * DAY, 7, '可颂起酥片状黄油×2 黑加仑葡萄干×3 原味炼乳×2 全脂纯牛奶×1', 2],
  ['8', 6 * DAY, 8, '碱化可可粉×2 54.5%黑巧克力×1'],
  ['reviews', 8 * DAY, 8, '韩式麻薯预拌粉×6 石磨全麦粉×3 去壳葵花籽仁×2'],
  ['10', 9 * DAY, 10, '天然可可粉×2'],
  ['11', 12 * DAY, 11, '速冻蓝莓×4 速冻芒果丁×4'],
  ['aftersale.0', 30 * HOUR, 2, '马斯卡彭奶酪×3 希腊式厚酸奶×2'],
  ['aftersale.9', 2 * DAY, 3, '淡味黄油×2'],
  ['aftersale.3', 3 * DAY, 5, 'T55可颂起酥×6 曲奇饼干专用粉×2'],
  ['aftersale.6', 5 * DAY, 7, '商用电子秤×1'],
  ['aftersale.2', 6 * DAY, 7, '费南雪金砖模×2 硅胶慕斯模×1'],
  ['aftersale.1', 7 * DAY, 8, '手提西点盒×3 吐司包装袋×4'],
  ['aftersale.7', 9 * DAY, 8, '不锈钢裱花嘴×1 低糖吐司模×2'],
  ['aftersale.8', 10 * DAY, 8, '夏威夷果仁×1 开心果碎×2'],
  ['aftersale.10', 11 * DAY, 8, '马卡龙杏仁粉×2 榛子巧克力酱×1'],
  ['aftersale.11', 14 * DAY, 8, '450g不沾吐司盒×4'],
  ['aftersale.4', 17 * DAY, 8, '椰蓉×6 蓝莓夹心果馅×2'],
  ['aftersale.5', 21 * DAY, 8, '黑白淡奶×12 切达芝士片×2'],
  ['aftersale.failed', 24 * DAY, 8, '海盐焦糖酱×2 古法赤砂糖×3'],
  ['invoice.1', 28 * DAY, 8, '可可脂×1 28%白巧克力×2'],
  ['invoice.2', 36 * DAY, 8, '黑麦面粉×5 华夫松饼预拌粉×4'],
  ['invoice.3', 52 * DAY, 8, '70.5%黑巧克力币×3'],
  ['invoice.4', 75 * DAY, 8, '吐司高筋粉×10 烘焙细砂糖×12'],
]

function bought(text: string) {
  // Each entry needs its '×' and a number; without them the quantity would become NaN.
  const [name = '', quantity] = text.split('×')
  // Spaces are removed from the product's name because a space separates the goods in a row.
  // '法式传统面粉' thus finds 'T65 法式传统面粉'. The first match wins, and its first SKU is the one bought,
  // so the words have to be distinctive.
  const skuId = spus().find(({ spuName }) => spuName.replaceAll(' ', '').includes(name))?.skus[0]?.id
  // Also reached when the product exists but has no SKU.
  if (!skuId) throw new Error(`sandbox: no product is called ${name}`)
  return { id: skuId, skuId, quantity: Number(quantity) }
}

/** Priced as an order of today: what the demo buyer has bought so far. */
export function seedOrders() {
  const receiver = address(named('demo'), named('address.home'))
  if (!receiver) throw new Error('sandbox: the demo buyer has no address')
  // Ages count back from the clock, so the orders keep their distance from now at each start. They
  // share one receiver object, and parcels stays undefined where the row gives no number.
  return orders.map(([label, age, status, goods, parcels]) => ({
    label,
    status,
    parcels,
    receiver,
    at: clock.now() - age,
    shops: price(named('demo'), goods.split(' ').map(bought), { mode: 3, userCouponId: '' }).shops,
  }))
}
