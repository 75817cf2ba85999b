/*
 * Holds products and categories and answers every question about them: details, lists, search,
 * stock and whether a quantity can be ordered. The seed fills `db.catalog`; lists filter the
 * products, sort them and turn them into cards with `summarize`, on which `detail` builds too.
 * Stock and sales are changed through `changeSku`, by `takeStock` and by order events. `whyNot` is
 * the one place for ordering rules, and the cart relies on it.
 */
import {
  clock,
  DAY,
  db,
  defineFamily,
  name,
  named,
  newId,
  picture,
  Refusal,
  time,
  cursor,
  tones,
  type Fields,
  type Tone,
} from '../kit'
import { catalogue, services, type ProductSeed } from '../seed/products'
import { description } from '../seed/descriptions'
import { address } from './address'
import { claimable, covers } from './coupon'
import { isFavorite } from './favorite'
import { summaryOf } from './review'
import { fanCount, shop } from './shop'

export interface Sku {
  id: string
  skuCode: string
  specValues: Record<string, string>
  skuImages: string[]
  /**
   * In yuan; the cart converts it to cents before adding up.
   */
  retailPrice: number
  wholesalePrice: number
  stockQty: number
  saleCount: number
}
export interface Spu {
  id: string
  spuName: string
  brandName: string
  shopId: string
  categoryId: string
  mainImages: string[]
  videoUrl: string
  skus: Sku[]
  /** 1 by weight, 2 by item, 3 by piece */
  pricingType: 1 | 2 | 3
  pricingTypeName: string
  /**
   * Together with `minOrderIncr` this gives the quantities that can be ordered: 5 and 2 mean 5, 7,
   * 9 and so on.
   */
  minOrderQty: number
  minOrderIncr: number
  /** 4 is on sale */
  status: number
  saleCount: number
  promotion?: 'LIMITED_TIME' | 'TIER_PRICE'
  isGroupBuy: boolean
  /** provinces that it can be sent to; [] is everywhere */
  provinces: string[]
  deliveryMethods: ('EXPRESS' | 'SAME_CITY' | 'SELF_PICKUP' | 'BULK')[]
  origin: { province: string; city: string; district: string }
  storage: 'room' | 'cool' | 'frozen'
  shelfMonths: number
  detailDocument: object | null
  detailContent: string
  createdTime: string
}
export interface Category {
  id: string
  parentId: string
  name: string
  icon: string
}
/** Where the buyer is: it changes the delivery hint and what can be ordered, never what is listed. */
export interface Region {
  province: string
  city: string
  district: string
}
declare module '../kit' {
  interface Db {
    catalog: { spus: Map<string, Spu>; categories: Map<string, Category> }
  }
}

/** The category that holds services instead of goods. */
const SERVICES = '10000'
/**
 * Short names without 省 or 市, since `sendsTo` compares them with the start of the region's full
 * name.
 */
const frozenProvinces = ['江苏', '浙江', '上海']

export const spu = (id: string): Spu | undefined => db.catalog.spus.get(id)
export const spus = (): Spu[] => [...db.catalog.spus.values()]
export const onSale = (): Spu[] => spus().filter(({ status }) => status === 4)

/**
 * Returns a shallow copy with the product attached, so assigning to its stock or price changes
 * nothing in the catalog; use `changeSku` for that. It looks through all products, because SKUs
 * have no index.
 */
export function sku(id: string): (Sku & { spu: Spu }) | undefined {
  for (const spu of db.catalog.spus.values()) {
    const found = spu.skus.find((one) => one.id === id)
    if (found) return { ...found, spu }
  }
  return undefined
}
/**
 * Hands the stored objects themselves to `change`, so assignments there last. An unknown id is
 * refused before `change` runs.
 */
const changeSku = (id: string, change: (sku: Sku, spu: Spu) => void) => {
  const found = spus().find(({ skus }) => skus.some((one) => one.id === id))
  const one = found?.skus.find((other) => other.id === id)
  if (!found || !one) throw new Refusal('商品不存在')
  change(one, found)
}
export const specName = ({ specValues }: Sku): string => Object.values(specValues).join(' / ')
export const minPrice = ({ skus }: Spu): number => Math.min(...skus.map(({ retailPrice }) => retailPrice))

/**
 * The province decides whether there is a region at all; city and district are read only along
 * with it.
 */
export function regionOf(c: Fields): Region | undefined {
  return c.has('province')
    ? { province: c.text('province'), city: c.text('city'), district: c.text('district') }
    : undefined
}
/**
 * An empty list of provinces means no limit. Otherwise a prefix is enough: 江苏 matches 江苏省.
 */
const sendsTo = (spu: Spu, { province }: Region) =>
  !spu.provinces.length || spu.provinces.some((one) => province.startsWith(one))

/**
 * Why this many can't be ordered now, as the buyer reads it; "" when they can. Minimum and steps count for what is added
 * to the `held` pieces too: a product from 5 in steps of 2 may be added twice.
 */
export function whyNot(skuId: string, quantity: number, region?: Region, held = 0): string {
  const found = sku(skuId)
  // The checks run from the product to the place, and only the first reason that applies is given.
  if (!found || found.spu.status !== 4) return '商品已下架'
  const { minOrderQty, minOrderIncr } = found.spu
  // `quantity` is the total that the line would have, not the pieces added.
  if (quantity < minOrderQty) return `该商品${minOrderQty}件起购`
  const isOnStep = (pieces: number) => pieces >= minOrderQty && (pieces - minOrderQty) % minOrderIncr === 0
  // Lets a line go on from a total that is itself off the steps. With 5 and 2, adding 5 twice
  // makes 10; 12 isn't 5 plus steps, but it is one step from the 10 held. Going down from 12 to 10
  // passes as well, since the remainder is zero in both directions.
  const isStepFurther = held > 0 && (quantity - held) % minOrderIncr === 0
  // One of three is enough: a whole number of steps from what is held, a total on the steps, or an
  // added amount that would be a valid order by itself.
  if (!isStepFurther && !isOnStep(quantity) && !isOnStep(quantity - held)) return `该商品需按${minOrderIncr}件递增`
  if (quantity > found.stockQty) return '库存不足'
  return region && !sendsTo(found.spu, region) ? '该地区暂不支持配送' : ''
}
/**
 * Checks and subtracts in one go, so a refusal leaves the stock as it was. Sales are counted
 * later, when the order is paid.
 */
export function takeStock(skuId: string, quantity: number): void {
  changeSku(skuId, (one) => {
    if (one.stockQty < quantity) throw new Refusal('库存不足')
    one.stockQty -= quantity
  })
}

function deliveryHint(spu: Spu, region?: Region): string {
  // Services come first because distance doesn't matter for them. After that the hint goes from no
  // known region to no delivery, same city, same province and the rest.
  if (inCategory(spu, SERVICES)) return '下单后1小时内联系'
  if (!region) return '48小时内发货'
  if (!sendsTo(spu, region)) return '该地区暂不支持配送'
  const from = shop(spu.shopId)
  if (from?.city === region.city) return '同城今日达'
  return from?.province === region.province ? '预计明日送达' : '预计2-3日送达'
}

const activityHints = { LIMITED_TIME: '限时特惠', TIER_PRICE: '量大更优惠' }

/** The product of every list and card. */
export function summary(spuId: string, buyerId?: string, region?: Region) {
  // The entry for callers that have only an id; an unknown one is refused, so lists that may hold
  // old ids check with `spu` first.
  const found = spu(spuId)
  if (!found) throw new Refusal('商品不存在')
  return summarize(found, buyerId, region)
}
export type ProductSummary = ReturnType<typeof summarize>

/**
 * The card shows only the first SKU, while `skuCount` and `minPrice` cover all of them. Without a
 * region the delivery hint is the general one.
 */
function summarize(spu: Spu, buyerId?: string, region?: Region) {
  const from = shop(spu.shopId)
  return {
    id: spu.id,
    spuName: spu.spuName,
    brandName: spu.brandName,
    mainImages: spu.mainImages,
    videoUrl: spu.videoUrl,
    skus: spu.skus.slice(0, 1),
    skuCount: spu.skus.length,
    minPrice: minPrice(spu),
    minOrderQty: spu.minOrderQty,
    minOrderIncr: spu.minOrderIncr,
    pricingType: spu.pricingType,
    pricingTypeName: spu.pricingTypeName,
    isWeighed: Number(spu.pricingType === 1),
    status: spu.status,
    saleCount: spu.saleCount,
    goodRate: summaryOf(spu.id).goodRate,
    deliveryHint: deliveryHint(spu, region),
    activityHint: spu.promotion ? activityHints[spu.promotion] : '',
    claimableCoupons: claimable(buyerId, spu.id),
    shopId: spu.shopId,
    supplierId: from?.supplierId ?? '',
    shopName: from?.shopName ?? '',
    shopScore: from?.score ?? 0,
  }
}

const storages = {
  room: { storageCondition: 1, storageConditionName: '常温', storageDesc: '置于阴凉干燥处，避免阳光直射' },
  cool: { storageCondition: 2, storageConditionName: '冷藏', storageDesc: '2~8℃冷藏保存，开封后请尽快用完' },
  frozen: { storageCondition: 3, storageConditionName: '冷冻', storageDesc: '-18℃以下冷冻保存，解冻后请勿再次冷冻' },
}

/**
 * Starts from the card and adds to it; `skus` has to come after the spread, so that the full list
 * replaces the single SKU of the card.
 */
function detail(spu: Spu, buyerId?: string, region?: Region) {
  const from = shop(spu.shopId)
  const reviews = summaryOf(spu.id)
  const storage = storages[spu.storage]
  const months = spu.shelfMonths
  return {
    ...summarize(spu, buyerId, region),
    skus: spu.skus,
    categoryId: spu.categoryId,
    packSpec: spu.skus.map(specName).join('、'),
    tipImageUrl: '',
    orderHint: '17:00前付款当天发货',
    shopLogo: from?.shopLogo ?? '',
    shopFollowerCount: from ? fanCount(from) : 0,
    isFavorite: Number(!!buyerId && isFavorite(buyerId, spu.id)),
    originProvince: spu.origin.province,
    originCity: spu.origin.city,
    originDistrict: spu.origin.district,
    originDetail: '',
    shelfLifeType: 3,
    shelfLifeDays: months,
    shelfLifeDate: '',
    ...storage,
    reviewCount: reviews.total,
    reviewSummary: reviews,
    productParams: {
      品牌: spu.brandName,
      产地: spu.origin.province + spu.origin.city,
      保质期: `${months}个月`,
      储存方式: storage.storageConditionName,
      包装规格: spu.skus.map(specName).join('、'),
    },
    detailDocument: spu.detailDocument,
    detailContent: spu.detailContent,
    afterSaleSupported: 1,
    afterSaleDays: spu.storage === 'frozen' ? 2 : 7,
    afterSaleDesc: spu.storage === 'frozen' ? '签收48小时内可申请仅退款' : '签收7天内未拆封可退货退款',
  }
}

const childrenOf = (parentId: string) => [...db.catalog.categories.values()].filter((one) => one.parentId === parentId)
/**
 * Climbs from the category through its parents until it meets `ancestor` or finds no further
 * parent. A category counts as below itself, so a product filed directly in it is included.
 */
function isBelow(id: string, ancestor: string): boolean {
  return id === ancestor || (!!id && isBelow(db.catalog.categories.get(id)?.parentId ?? '', ancestor))
}
export const inCategory = (spu: Spu, categoryId: string): boolean => isBelow(spu.categoryId, categoryId)
export const category = (id: string): Category | undefined => db.catalog.categories.get(id)
export const categoryNamed = (name: string): Category | undefined =>
  [...db.catalog.categories.values()].find((one) => one.name === name)

/** "priceAsc", "PRICE_ASC" and so on; anything else keeps the order. */
export function sorted(list: readonly Spu[], by: string): Spu[] {
  // Brings both spellings to one form: "priceAsc" and "PRICE_ASC" become "PRICEASC".
  const key = by.replace('_', '').toUpperCase()
  if (key === 'SALES') return [...list].sort((a, b) => b.saleCount - a.saleCount)
  // Prices are compared by the cheapest SKU. Each way out returns a new array, so the caller's
  // list is never reordered.
  const sign = key === 'PRICEASC' ? 1 : key === 'PRICEDESC' ? -1 : 0
  return sign ? [...list].sort((a, b) => sign * (minPrice(a) - minPrice(b))) : [...list]
}
/**
 * Ignores case and outer spaces. A blank keyword matches every product, so the routes needn't
 * treat a missing search text separately.
 */
export const matches = (spu: Spu, keyword: string): boolean =>
  [spu.spuName, spu.brandName, spu.origin.province, spu.origin.city, shop(spu.shopId)?.shopName ?? ''].some((text) =>
    text.toLowerCase().includes(keyword.trim().toLowerCase()),
  )

/** One cursor page of products as cards. */
export function productCursor(c: Fields & { buyer: { id: string } | null }, list: readonly Spu[]) {
  // Cuts the page first and builds cards only for its rows.
  const found = cursor(c, list)
  return { ...found, list: found.list.map((one) => summarize(one, c.buyer?.id, regionOf(c))) }
}
/** The second product family counts pages with `page` and `size`. */
export function listing(c: Fields & { buyer: { id: string } | null }, list: readonly Spu[]) {
  const size = Math.max(1, c.number('size', 10))
  // Pages start at 1, and smaller values are raised to 1: page 3 of size 10 starts at row 20. A
  // page past the end gives an empty list, while `total` still counts all matches.
  const from = (Math.max(1, c.number('page', 1)) - 1) * size
  const rows = sorted(list, c.text('sortBy')).slice(from, from + size)
  return { list: rows.map((one) => summarize(one, c.buyer?.id)), total: list.length }
}
/** What is on sale, without the services. */
export const goods = () => onSale().filter((one) => !inCategory(one, SERVICES))

/** The tree below a category, in the names that each of the two product families uses. */
const tree = <T>(parentId: string, node: (one: Category, children: T[]) => T): T[] =>
  childrenOf(parentId).map((one) => node(one, tree(one.id, node)))

export default defineFamily({
  name: 'catalog',
  after: ['shop'],
  routes: {
    '○ GET apis/product/V1.0.0/buyer/products/getDetail'(c) {
      const found = spu(c.text('id'))
      if (!found) throw new Refusal('商品不存在')
      // A saved address of the buyer wins over the region in the request, which serves visitors
      // and buyers without a matching address.
      const sentTo = c.buyer ? address(c.buyer.id, c.text('addressId')) : undefined
      return detail(found, c.buyer?.id, sentTo ?? regionOf(c))
    },
    '○ POST apis/product/V1.0.0/buyer/products/listBySpuIds': (c) =>
      c.texts('spuIds').flatMap((id) => (spu(id) ? summary(id, c.buyer?.id, regionOf(c)) : [])),
    '○ POST apis/product/V1.0.0/buyer/products/findByRecommendations': (c) =>
      sorted(goods(), 'sales')
        .filter((_, i) => i % 3 === 0)
        .slice(0, 6)
        .map((one) => summarize(one, c.buyer?.id, regionOf(c))),
    '○ GET apis/product/V1.0.0/buyer/product-categories/tree': () => ({
      categories: tree<object>('', ({ id, name, icon }, children) => ({
        id,
        categoryName: name,
        categoryIcon: icon,
        children,
      })),
    }),
    '○ POST apis/product/V1.0.0/buyer/product-categories/products/page'(c) {
      // Uses `onSale`, not `goods`, because services have category pages too.
      const list = onSale().filter((one) => inCategory(one, c.text('categoryId')) && matches(one, c.text('spuName')))
      return productCursor(c, sorted(list, c.text('sort')))
    },
    'POST apis/product/V1.0.0/buyer/coupon-products/page'(c) {
      const list = onSale().filter((one) => covers(c.text('couponId'), one.id) && matches(one, c.text('keyword')))
      return productCursor(c, list)
    },
    '○ GET apis/product/buyer/listing/search': (c) =>
      listing(
        c,
        goods().filter(
          (one) =>
            (!c.has('promotionType') || one.promotion === c.text('promotionType')) &&
            (!c.has('categoryId') || inCategory(one, c.text('categoryId'))) &&
            matches(one, c.text('keyword')),
        ),
      ),
    '○ GET apis/product/buyer/listing/categories': () =>
      tree<{ id: string }>('', ({ id, name, icon }, children) => ({ id, name, icon, children })).filter(
        ({ id }) => id !== SERVICES,
      ),
    '○ GET apis/product/buyer/listing/categories/:id': (c) =>
      listing(
        c,
        onSale().filter((one) => inCategory(one, c.text('id'))),
      ),
  },
  on: {
    'order.paid': ({ lines }) =>
      lines.forEach(({ skuId, quantity }) =>
        changeSku(skuId, (one, of) => {
          // Counts the sale on the SKU and on the product. Stock isn't touched, since `takeStock`
          // handles that separately.
          one.saleCount += quantity
          of.saleCount += quantity
        }),
      ),
    'order.cancelled': ({ lines }) =>
      lines.forEach(({ skuId, quantity }) => changeSku(skuId, (one) => void (one.stockQty += quantity))),
  },
  controls: {
    'product.set { skuId, price?, stock?, status? }': (args) =>
      changeSku(args.text('skuId'), (one, of) => {
        // Each value falls back to the present one, so a call may change just one of them. The
        // status belongs to the product and so affects all its SKUs.
        one.retailPrice = args.number('price', one.retailPrice)
        one.stockQty = args.number('stock', one.stockQty)
        of.status = args.number('status', of.status)
      }),
  },
  seed(db) {
    db.catalog = { spus: new Map(), categories: new Map() }
    // Returns the id because the next level needs it as its parent; categories are therefore made
    // from the top down.
    const addCategory = (name: string, parentId: string, icon: string, tone: Tone, id = newId()) => {
      const key = picture({ shape: 'icon', icons: [icon], tone })
      db.catalog.categories.set(id, { id, parentId, name, icon: key })
      return id
    }
    for (const [top, { icon, tone, groups }] of Object.entries(catalogue)) {
      const topId = addCategory(top, '', icon, tone)
      for (const [group, leaves] of Object.entries(groups)) {
        // A group has no icon of its own and borrows that of its first product, or the top
        // category's if it has none.
        const first = Object.values(leaves)[0]?.[0]
        const groupId = addCategory(group, topId, first?.icons[0] ?? icon, first?.tone ?? tone)
        for (const [leaf, products] of Object.entries(leaves)) {
          const leafId = addCategory(leaf, groupId, products[0]?.icons[0] ?? icon, products[0]?.tone ?? tone)
          products.forEach((product) => addProduct(product, leafId))
        }
      }
    }
    // The only category with a fixed id, because `goods`, the delivery hint and the category list
    // recognise services by it.
    addCategory('赋能服务', '', 'graduation-cap', 'lilac', SERVICES)
    for (const [group, { icon, tone, items }] of Object.entries(services)) {
      const groupId = addCategory(group, SERVICES, icon, tone)
      items.forEach((item) => addProduct(item, groupId))
    }
  },
})

/**
 * Turns one line of seed data into a stored product. A label gives the product a name, by which
 * other seeds and tests find it, and switches on special traits such as being off sale or limited
 * to some provinces.
 */
function addProduct(seed: ProductSeed, categoryId: string) {
  const { icons, tone, label, unit = '件', storage = 'room', origin = '浙江省 嘉兴市 南湖区' } = seed
  const id = newId()
  if (label) name(`spu.${label}`, id)
  // Read before the product is stored, so the first gets 0. Codes and spread values depend on it,
  // and inserting a product shifts those of all later ones.
  const number = db.catalog.spus.size
  // For the first product 104729 % 4800 is 3929, which makes 3969 sales unless it is the labelled
  // exception, and 104729 % 300 is 29, which dates it 49 days back.
  const spread = (n: number) => (number * 7919 + 104_729) % n // looks random, stays the same
  const saleCount = label === 'document' ? 23_680 : 40 + spread(4800)
  const [province = '', city = '', district = ''] = origin.split(' ')
  // Wholesale is 92 % of retail, rounded to the cent: 12.5 becomes 11.5. Sales fall with the
  // position: of 23680 the first SKU shows 11840, the second 7893.
  const skus = seed.skus.split(', ').map((text, i): Sku => {
    // Splits at "=" or "/" only where a plain number follows, up to the next slash or the end. So
    // "500g/袋=12.5/30" gives "500g/袋", "12.5" and "30", and the slash inside the name survives.
    const [spec = '', price = '', stock = ''] = text.split(/[=/](?=[\d.]+(?:\/|$))/)
    // A taste is optional; without one the SKU has a single specification.
    const [size = '', taste] = spec.split('·')
    return {
      id: newId(),
      skuCode: `SH${String(1001 + number)}${String(i + 1).padStart(2, '0')}`,
      specValues: { 规格: size, ...(taste && { 口味: taste }) },
      skuImages: [picture({ shape: 'product', icons: i ? [...icons].reverse() : icons, tone: toneAfter(tone, i) })],
      retailPrice: Number(price),
      wholesalePrice: Math.round(Number(price) * 92) / 100,
      stockQty: Number(stock),
      saleCount: Math.floor(saleCount / (i + 2)),
    }
  })
  db.catalog.spus.set(id, {
    id,
    spuName: seed.name,
    brandName: seed.brand,
    shopId: named(`shop.${seed.shop}`),
    categoryId,
    mainImages: [
      picture({ shape: 'product', icons, tone }),
      picture({ shape: 'photo', icons: [...icons].reverse(), tone: toneAfter(tone, 1) }),
      picture({ shape: 'photo', icons: icons.slice(0, 1), tone: toneAfter(tone, 2) }),
    ],
    videoUrl: label === 'video' || seed.hasVideo ? 'video/bread.webm' : '',
    skus,
    pricingType: unit === '斤' ? 1 : unit === '个' ? 3 : 2,
    pricingTypeName: `按${unit}计价`,
    minOrderQty: seed.min ?? 1,
    minOrderIncr: seed.step ?? 1,
    status: label === 'off' ? 3 : 4,
    saleCount,
    promotion: seed.promotion,
    isGroupBuy: label === 'group',
    provinces: label === 'frozen' ? frozenProvinces : [],
    deliveryMethods: storage === 'room' ? ['EXPRESS', 'BULK'] : ['EXPRESS', 'SAME_CITY'],
    origin: { province, city, district },
    storage,
    shelfMonths: seed.months ?? 12,
    ...description(seed),
    createdTime: time(clock.now() - (20 + spread(300)) * DAY),
  })
}

/**
 * Wraps round, so the tone after the last is the first. As a `const` at the end it exists only
 * once the module has loaded, so products can't be added before that.
 */
const toneAfter = (tone: Tone, steps: number) => tones[(tones.indexOf(tone) + steps) % tones.length] ?? tone
