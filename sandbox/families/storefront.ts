/*
 * Answers what a buyer sees of a shop: its decorated page, its products and its own category tree.
 * The seed derives that tree from the categories of the catalogue's products, so it needs the
 * catalogue's slice first, and then builds the decorations, which refer to the tree. The routes
 * only read this slice; products come fresh from the catalogue on each call and are matched to a
 * shop category through the platform category it shows.
 */
import { cursor, db, defineFamily, named, newId } from '../kit'
import { decorationOf } from '../seed/decorations'
import {
  category,
  inCategory,
  listing,
  matches,
  minPrice,
  onSale,
  productCursor,
  regionOf,
  sorted,
  spus,
  summary,
  type Category,
  type Spu,
} from './catalog'
import { summaryOf } from './review'
import { shop } from './shop'

/** A shop's own category: here each shows what the shop has of one category of the platform. */
interface DisplayCategory {
  id: string
  shopId: string
  /** "" at the top */
  parentId: string
  shows: Category
}
declare module '../kit' {
  interface Db {
    storefront: { categories: DisplayCategory[]; decorations: Map<string, string> }
  }
}

const displayCategory = (id: string) => db.storefront.categories.find((one) => one.id === id)
/**
 * Both conditions are needed: the platform category alone would let in other shops' products of
 * the same kind.
 */
const isShownIn = (one: Spu, { shopId, shows }: DisplayCategory) => one.shopId === shopId && inCategory(one, shows.id)

/**
 * Starts below parentId "" and descends by id; a category with nothing below it gets an empty
 * `children`, which ends the recursion.
 */
const tree = (shopId: string, parentId: string): object[] =>
  db.storefront.categories
    .filter((one) => one.shopId === shopId && one.parentId === parentId)
    .map(({ id, shows }) => ({ id, displayName: shows.name, iconUrl: shows.icon, children: tree(shopId, id) }))

export default defineFamily({
  name: 'storefront',
  after: ['catalog'],
  routes: {
    '○ GET apis/cms/buyer/anon/shop/decoration/getContentByPageType': (c, db) =>
      (c.number('pageType') === 1 && db.storefront.decorations.get(c.text('shopId'))) || '',
    '○ POST apis/product/V1.0.0/buyer/shop-products/page'(c) {
      const list = onSale().filter((one) => one.shopId === c.text('shopId') && matches(one, c.text('keyword')))
      return productCursor(c, sorted(list, c.text('sort')))
    },
    '○ GET apis/product/V1.0.0/buyer/shop-categories/list': (c) => tree(c.text('shopId'), ''),
    // by one of the platform's categories or one of the shop's own
    '○ GET apis/product/buyer/listing/suppliers/:supplierId/products'(c) {
      const categoryId = c.text('categoryId')
      const own = displayCategory(categoryId)
      // A shop category's id is tried first and also limits the result to that one shop. Otherwise
      // an empty id lets all of the supplier's products through, and any other id is read as a
      // platform category.
      const isAsked = (one: Spu) => (own ? isShownIn(one, own) : !categoryId || inCategory(one, categoryId))
      const isTheirs = (one: Spu) => shop(one.shopId)?.supplierId === c.text('supplierId')
      return listing(
        c,
        onSale().filter((one) => isTheirs(one) && isAsked(one)),
      )
    },
    '○ GET apis/product/V1.0.0/buyer/shop-categories/products'(c) {
      const own = displayCategory(c.text('displayCategoryId'))
      // An unknown category id gives an empty page, not a refusal.
      const found = cursor(c, own ? onSale().filter((one) => isShownIn(one, own)) : [])
      const list = found.list.map((spu) => {
        const { goodRate, deliveryHint, shopScore } = summary(spu.id, c.buyer?.id, regionOf(c))
        return {
          spuId: spu.id,
          spuName: spu.spuName,
          mainImages: spu.mainImages,
          categoryId: spu.categoryId,
          productType: 1,
          minOrderAmount: minPrice(spu),
          minOrderQty: spu.minOrderQty,
          minOrderIncr: spu.minOrderIncr,
          goodRate,
          avgScore: shopScore,
          reviewCount: summaryOf(spu.id).total,
          saleCount: spu.saleCount,
          deliveryHint,
          shopLogo: shop(spu.shopId)?.shopLogo ?? '',
          shopScore,
        }
      })
      // The cursor fields stay as they were cut from the full list; only the rows are replaced, so
      // summaries are computed for this page's products alone.
      return { ...found, list }
    },
  },
  seed(db) {
    db.storefront = { categories: [], decorations: new Map() }
    const add = (shopId: string, shows: Category, parentId: string) => {
      // Compares the category object itself, so a shop's second product of a group finds the entry
      // of the first and no duplicate is added.
      const same = (one: DisplayCategory) => one.shopId === shopId && one.shows === shows
      const found = db.storefront.categories.find(same) ?? { id: newId(), shopId, parentId, shows }
      if (!db.storefront.categories.includes(found)) db.storefront.categories.push(found)
      return found.id
    }
    // A shop shows two levels at most. A category C below B below A gives A at the top with B
    // under it, and C itself is dropped; with C below B and nothing above, C stands at the top. A
    // category without a parent adds nothing.
    for (const { shopId, categoryId } of spus()) {
      const group = category(category(categoryId)?.parentId ?? '')
      const top = category(group?.parentId ?? '')
      // The inner call runs first, because its id becomes the parent of the group.
      if (group && top) add(shopId, group, add(shopId, top, ''))
      else if (group) add(shopId, category(categoryId) ?? group, '')
    }
    for (const label of ['full', 'draft', 'old', 'broken', 'lone', 'service']) {
      const shopId = named(`shop.${label}`)
      const spuIds = spus().flatMap((one) => (one.shopId === shopId && one.status === 4 ? one.id : []))
      // The first entry of a shop is one at the top, as a parent is added before its child. This
      // must run after the loop above, or the id would be "".
      const categoryId = db.storefront.categories.find((one) => one.shopId === shopId)?.id ?? ''
      db.storefront.decorations.set(shopId, JSON.stringify(decorationOf(label, spuIds, categoryId)))
    }
  },
})
