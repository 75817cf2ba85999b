/*
 * Derives the words, and one yes or no about reviews, that the page shows of a product. The small
 * functions each work out one fact from the product alone and fall back to a fixed text, or to ""
 * for the quantity. `productFacts` gathers them and adds what depends on the chosen kind: price,
 * stock, specification and code. Nothing is kept between calls, so a caller has to call again when
 * the product or the kind changes.
 */
import { formatItemPrice, formatRegion } from '@/base/format'
import {
  formatSkuSpecText,
  getLowestSkuPrice,
  getProductQuantityRule,
  getProductUnit,
  getSkuPrice,
  getSkuStock,
} from '@/shared/product/productFields'
import type { ProductDetail, ProductSku } from '@/shared/product/products'

/** What the page says about a product in words. */
export interface Fact {
  label: string
  value: string
}

/**
 * Trimming comes before the filter, so a part of mere spaces disappears together with its
 * separator: "当天发货" and " " give "当天发货".
 */
const joined = (parts: string[], separator: string) =>
  parts
    .map((part) => part.trim())
    .filter(Boolean)
    .join(separator)

/** "浙江嘉兴", short enough for the row of facts. */
export function shortOrigin({ originProvince, originCity }: ProductDetail): string {
  // Only the ending goes: 浙江省 becomes 浙江, and 广西壮族自治区 becomes 广西.
  const province = originProvince.trim().replace(/([省市]|(维吾尔|壮族|回族)?自治区)$/, '')
  const city = originCity.trim().replace(/市$/, '')
  // 上海市 as province and as city both shorten to 上海, which is then said once. Two empty names are
  // equal too and end in the fallback.
  return (province === city ? province : province + city) || '见包装'
}

export function fullOrigin(product: ProductDetail): string {
  const { originProvince: province, originCity: city, originDistrict: district, originDetail } = product
  return joined([formatRegion({ province, city, district }), originDetail], ' ') || '见包装'
}

export function storageText({ storageConditionName, storageCondition, storageDesc }: ProductDetail): string {
  // The name that the product brings wins over this table. A missing condition is looked up as 0,
  // which has no entry, so the description may stand alone.
  const known: Record<number, string> = { 1: '常温', 2: '冷藏', 3: '冷冻' }
  const name = storageConditionName.trim() || (known[storageCondition ?? 0] ?? '')
  return joined([name, storageDesc], ' ') || '见包装'
}

export function shelfLifeText({
  shelfLifeType: type = 1,
  shelfLifeDays: length = 0,
  shelfLifeDate,
}: ProductDetail): string {
  // Type 2 goes by the date whatever the length says; a length of 0 or less also falls back to the
  // date, if there is one.
  if (type === 2 || length <= 0) return shelfLifeDate ? `至${shelfLifeDate}` : '暂无'
  // The length counts in the unit of its type, despite the field's name: type 3 with 12 is 12个月. A
  // type without a unit here gives 暂无.
  const unit = { 1: '天', 3: '个月', 4: '年' }[type]
  return unit ? `${length}${unit}` : '暂无'
}

export const deliveryText = ({ orderHint, deliveryHint }: ProductDetail): string =>
  joined([orderHint, deliveryHint], '，') || '暂无配送时效'

/** "" when any number can be bought. */
export function quantityText(product: ProductDetail): string {
  const { minQuantity, stepQuantity } = getProductQuantityRule(product)
  const unit = getProductUnit(product)
  // A minimum of 5 with steps of 1 reads "5件起 · 1件递增" if the unit is 件.
  return minQuantity === 1 && stepQuantity === 1 ? '' : `${minQuantity}${unit}起 · ${stepQuantity}${unit}递增`
}

/** Only a known number without any hides the reviews. */
export const hasReviews = ({ reviewCount, reviewSummary }: ProductDetail): boolean =>
  (reviewCount ?? reviewSummary.total ?? 1) > 0

/** Everything that the page shows of a product, of which this kind is chosen. */
export function productFacts(product: ProductDetail, sku: ProductSku | undefined) {
  const spec = formatSkuSpecText(sku, product.packSpec.trim() || undefined)
  const { afterSaleSupported, afterSaleDays } = product
  // The price is that of the chosen kind; where it has none, or 0, the lowest one of the product
  // stands in. The two sets of rows word the origin differently, short for the service and in full
  // for the basics.
  return {
    price: formatItemPrice(getSkuPrice(sku) || getLowestSkuPrice(product)),
    stock: `库存${getSkuStock(sku)}`,
    quantity: quantityText(product),
    delivery: deliveryText(product),
    service: [
      { label: '产地', value: shortOrigin(product) },
      { label: '储存条件', value: storageText(product) },
      { label: '保质期', value: shelfLifeText(product) },
      { label: '配送方式', value: '快递' },
    ],
    basics: [
      { label: '产地', value: fullOrigin(product) },
      { label: '规格', value: spec },
      { label: '商品编码', value: sku?.skuCode || product.id },
    ],
    sheet: {
      basicInfoItems: [
        { label: '规格', value: spec },
        { label: '保质期', value: shelfLifeText(product) },
        { label: '储存条件', value: product.storageConditionName.trim() || '暂无' },
        { label: '品牌', value: product.brandName.trim() || '暂无' },
      ],
      detailSpecs: Object.entries(product.productParams)
        .map(([label, value]) => ({ label: label.trim(), value: value.trim() }))
        .filter(({ label, value }) => label && value),
      afterSaleSupported,
      afterSaleDaysText: afterSaleSupported && afterSaleDays !== undefined ? `${afterSaleDays}天` : '暂无',
      afterSaleDescription: (afterSaleSupported && product.afterSaleDesc.trim()) || '暂无',
    },
  }
}
