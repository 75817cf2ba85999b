/*
 * Searches the catalog and keeps what each buyer searched for. The page route stores the keyword
 * first, then `found` filters and orders the goods, and the cursor cuts out one page. Visitors who
 * aren't logged in can search too, but leave no history.
 */
import { defineFamily, named, newestFirst, type Fields } from '../kit'
import { goods, inCategory, matches, minPrice, productCursor, sorted, type Spu } from './catalog'

declare module '../kit' {
  interface Db {
    search: { history: Map<string, string[]> } // by buyer, newest first
  }
}

const HISTORY_LENGTH = 20
const hotKeywords = ['吐司', '稀奶油', '黄油', '54.5%黑巧克力', '可颂', '芝士', '蛋糕盒', '裱花嘴']

function found(c: Fields): Spu[] {
  const keyword = c.text('keyword').trim()
  // A missing bound doesn't limit: only 30 means from 30 upwards.
  const [min = 0, max = Infinity] = c.texts('priceRange').map(Number)
  const list = goods()
    .filter(
      (one) =>
        matches(one, keyword) &&
        (!c.has('categoryId') || inCategory(one, c.text('categoryId'))) &&
        (!c.has('deliveryMethod') || one.deliveryMethods.some((method) => method === c.text('deliveryMethod'))) &&
        (!c.has('promotionType') || one.promotion === c.text('promotionType')) &&
        minPrice(one) >= min &&
        minPrice(one) <= max,
    )
    .sort(newestFirst)
  // JavaScript's sort is stable, so products with the keyword in their name move to the front and
  // each group stays newest first. An empty keyword is in every name and changes nothing.
  const isNamed = (one: Spu) => Number(one.spuName.includes(keyword))
  return sorted(
    list.sort((a, b) => isNamed(b) - isNamed(a)),
    c.text('sort'),
  )
}

export default defineFamily({
  name: 'search',
  after: ['login', 'catalog'],
  routes: {
    '○ POST apis/product/V1.0.0/buyer/search/page'(c, db) {
      const keyword = c.text('keyword').trim()
      // Only the first page counts as a search; later ones carry a cursor.
      if (c.buyer && keyword && !c.has('cursor')) {
        // A repeated keyword moves to the front instead of standing there twice.
        const others = (db.search.history.get(c.buyer.id) ?? []).filter((one) => one !== keyword)
        db.search.history.set(c.buyer.id, [keyword, ...others].slice(0, HISTORY_LENGTH))
      }
      return productCursor(c, found(c))
    },
    '○ GET apis/product/V1.0.0/buyer/search/history': (c, db) => ({
      historyKeywords: (c.buyer && db.search.history.get(c.buyer.id)) ?? [],
      hotKeywords,
    }),
    'POST apis/product/V1.0.0/buyer/search/history/delete'(c, db) {
      const left = (db.search.history.get(c.buyer.id) ?? []).filter((one) => !c.texts('keywords').includes(one))
      db.search.history.set(c.buyer.id, left)
    },
  },
  seed(db) {
    db.search = { history: new Map([[named('demo'), ['高筋粉', '奶油芝士', '巧克力豆', '发酵黄油', '蛋糕盒']]]) }
  },
})
