/*
 * Keeps each buyer's favourite products and followed shops as two maps of lists that work alike,
 * so one set of helpers serves both by `kind`. Entries store just an id and a date; names, prices
 * and scores are looked up when a page is asked for, and so are always current. Lists are
 * replaced, not changed in place, with new entries in front.
 */
import { clock, DAY, db, defineFamily, named, newId, page, Refusal, time, type Call } from '../kit'
import { minPrice, spu, spus } from './catalog'
import { scoreOf } from './review'
import { fanCount, shop } from './shop'

interface Favorite {
  id: string
  /** of the product or shop */
  of: string
  createdTime: string
}
type Kind = 'products' | 'shops'
declare module '../kit' {
  interface Db {
    /** by buyer, newest first */
    favorite: Record<Kind, Map<string, Favorite[]>>
  }
}

/**
 * A buyer without an entry gets an empty list, which isn't stored.
 */
const favorites = (kind: Kind, buyerId: string): Favorite[] => db.favorite[kind].get(buyerId) ?? []
const holds = (kind: Kind) => (buyerId: string, id: string) => favorites(kind, buyerId).some(({ of }) => of === id)

export const isFavorite = holds('products')
export const isFollowed = holds('shops')
/** How many buyers have followed the shop since the start, less those who left it. */
export const newFollowers = (shopId: string): number =>
  [...db.favorite.shops.keys()].filter((buyerId) => isFollowed(buyerId, shopId)).length
/** The buyer's favourite products, newest first. */
export const favoriteSpuIds = (buyerId: string): string[] => favorites('products', buyerId).map(({ of }) => of)

/**
 * Adding again changes nothing: the entry keeps its first date and its place.
 */
function add(kind: Kind, buyerId: string, of: string, createdTime = time()): void {
  if (holds(kind)(buyerId, of)) return
  db.favorite[kind].set(buyerId, [{ id: newId(), of, createdTime }, ...favorites(kind, buyerId)])
}
/**
 * An id that isn't in the list is no error. The buyer may be left with an empty list, so a key in
 * the map doesn't mean that anything is in it.
 */
function remove(kind: Kind, buyerId: string, id: string): void {
  db.favorite[kind].set(
    buyerId,
    favorites(kind, buyerId).filter(({ of }) => of !== id),
  )
}

function known<T>(found: T | undefined, missing: string): T {
  if (!found) throw new Refusal(missing)
  return found
}
/**
 * Adding checks that the product exists; removing takes the id as sent, so an entry can still go
 * when its product is gone.
 */
const productOf = (c: Call) => known(spu(c.text('spuId')), '商品不存在').id
const shopOf = (c: Call) => known(shop(c.text('shopId')), '店铺不存在').id

export default defineFamily({
  name: 'favorite',
  after: ['login', 'catalog'],
  routes: {
    'GET apis/user/buyer/favorites/products/page': (c) =>
      page(
        c,
        favorites('products', c.buyer.id).flatMap(({ id, of, createdTime }) => {
          const found = spu(of)
          // Drops products that are gone as well as names that don't match. This happens before
          // paging, so the pages are cut from the matches alone.
          if (!found?.spuName.includes(c.text('spuName').trim())) return []
          const { spuName, mainImages, saleCount, status, shopId } = found
          const { shopName = '', supplierId = '' } = shop(shopId) ?? {}
          const numbers = { minPrice: minPrice(found), avgScore: scoreOf(of), saleCount, status }
          return { id, spuId: of, spuName, shopId, shopName, supplierId, mainImages, ...numbers, createdTime }
        }),
      ),
    'GET apis/user/buyer/favorites/shops/page': (c) =>
      page(
        c,
        favorites('shops', c.buyer.id).flatMap(({ id, of }) => {
          const found = shop(of)
          // As for products: a shop that can't be found is left out.
          if (!found?.shopName.includes(c.text('shopName').trim())) return []
          const { shopName, shopLogo, score } = found
          return { id, shopId: of, shopName, shopLogo, score, followerCount: fanCount(found) }
        }),
      ),
    'POST apis/user/buyer/favorites/favoriteProduct': (c) => add('products', c.buyer.id, productOf(c)),
    'POST apis/user/buyer/favorites/unfavoriteProduct': (c) => remove('products', c.buyer.id, c.text('spuId')),
    'POST apis/user/buyer/favorites/followShop': (c) => add('shops', c.buyer.id, shopOf(c)),
    'POST apis/user/buyer/favorites/unfollowShop': (c) => remove('shops', c.buyer.id, c.text('shopId')),
    '○ GET apis/user/buyer/favorites/isFollowedShop': (c) =>
      Number(!!c.buyer && isFollowed(c.buyer.id, c.text('shopId'))),
  },
  seed(db) {
    db.favorite = { products: new Map(), shops: new Map() }
    const demo = named('demo')
    const ago = (days: number) => time(clock.now() - days * DAY)
    const liked = [...['multi', 'off', 'video', 'step'].map((label) => named(`spu.${label}`))]
    // Of the products with status 4, takes those at positions 4, 13, 22 and so on in the whole
    // list.
    const others = spus().flatMap(({ id, status }, i) => (status === 4 && i % 9 === 4 ? id : []))
    // The set removes those already liked. The liked ones come first, so the cut to 12 can't drop
    // them.
    const products = [...new Set([...liked, ...others])].slice(0, 12)
    // Oldest first, because `add` puts each in front. With 12 products the dates run from 60 days
    // ago down to 5.
    products.forEach((id, i) => add('products', demo, id, ago((products.length - i) * 5)))
    for (const [i, label] of ['bare', 'draft', 'full'].entries()) {
      // 90, 60 and 30 days ago, again oldest first.
      add('shops', demo, named(`shop.${label}`), ago(90 - i * 30))
    }
  },
})
