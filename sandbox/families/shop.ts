/*
 * Holds the shops and answers what a buyer sees of one. Seeding turns the table at the end into
 * records under new ids, each registered under a name made from its label. The number of fans
 * isn't stored: it is the seeded count plus the followers that the favorite family reports.
 */
import { db, defineFamily, name, newId, picture, Refusal, type Tone } from '../kit'
import { isFollowed, newFollowers } from './favorite'

export interface Shop {
  id: string
  /** "" for a shop whose supplier is unknown */
  supplierId: string
  shopName: string
  shopLogo: string
  score: number
  followers: number
  status: number
  /** where its goods leave from */
  province: string
  city: string
}
declare module '../kit' {
  interface Db {
    shop: { shops: Map<string, Shop> }
  }
}

export const shop = (id: string): Shop | undefined => db.shop.shops.get(id)
/**
 * A shop seeded with 968 followers and 2 new ones has 970 fans.
 */
export const fanCount = (one: Shop): number => one.followers + newFollowers(one.id)

export default defineFamily({
  name: 'shop',
  routes: {
    '○ GET apis/supplier/buyer/shop/getById'(c) {
      const found = shop(c.text('shopId'))
      if (!found) throw new Refusal('店铺不存在')
      const { id, supplierId, shopName, shopLogo, score, status } = found
      // `isFollowed` is there only for a logged-in buyer: without one, undefined is spread, which
      // adds no field.
      return {
        id,
        supplierId,
        shopName,
        shopLogo,
        score,
        fanCount: fanCount(found),
        status,
        ...(c.buyer && { isFollowed: Number(isFollowed(c.buyer.id, id)) }),
      }
    },
  },
  seed(db) {
    db.shop = { shops: new Map() }
    for (const [label, shopName, icon, tone, score, followers, province, city] of shops) {
      const id = name(`shop.${label}`, newId())
      // The name is registered for the lone shop as well, though its record gets "" as supplier.
      const supplierId = name(`supplier.${label}`, newId())
      const shopLogo = picture({ shape: 'logo', icons: [icon], tone })
      const lone = label === 'lone'
      db.shop.shops.set(id, {
        id,
        supplierId: lone ? '' : supplierId,
        shopName,
        shopLogo,
        score,
        followers,
        status: 1,
        province,
        city,
      })
    }
  },
})

/**
 * The label comes first and makes the names; the rest follows the order in which `seed` unpacks
 * it. As a `const` below the family, the table can be read only once this module has loaded, so
 * `seed` must not run earlier.
 */
const shops: [string, string, string, Tone, number, number, string, string][] = [
  ['full', '麦田物语烘焙原料', 'sheaf-of-rice', 'honey', 4.9, 12864, '浙江省', '杭州市'],
  ['draft', '可可里巧克力工坊', 'chocolate-bar', 'cocoa', 4.8, 5320, '上海市', '上海市'],
  ['old', '谷野石磨面粉', 'ear-of-corn', 'sage', 4.7, 3186, '河南省', '郑州市'],
  ['bare', '果然农场直供', 'strawberry', 'rose', 4.8, 2749, '浙江省', '宁波市'],
  ['broken', '雪岭牧场乳品', 'cow-face', 'sky', 4.9, 8092, '江苏省', '南京市'],
  ['lone', '匠烤模具包材', 'wrapped-gift', 'mint', 4.6, 968, '广东省', '佛山市'],
  ['service', '禾力烘焙赋能中心', 'glowing-star', 'peach', 4.9, 1573, '浙江省', '杭州市'],
]
