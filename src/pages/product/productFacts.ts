import { formatItemPrice, formatRegion } from '@/base/format'
import { toNumberOrNull, toText, toTrimmedText } from '@/base/values'
import {
  formatSkuSpecText,
  getLowestSkuPrice,
  getProductQuantityRule,
  getProductUnit,
  getSkuPrice,
} from '@/shared/product/productFields'
import type { ProductDetail, ProductSku } from '@/shared/product/products'

/** What the page says about a product in words. */
export interface Fact {
  label: string
  value: string
}

const joined = (parts: unknown[], separator: string) => parts.map(toTrimmedText).filter(Boolean).join(separator)

/** "浙江嘉兴", short enough for the row of facts. */
export function shortOrigin({ originProvince, originCity }: ProductDetail): string {
  const province = toTrimmedText(originProvince).replace(/([省市]|(维吾尔|壮族|回族)?自治区)$/, '')
  const city = toTrimmedText(originCity).replace(/市$/, '')
  return (province === city ? province : province + city) || '见包装'
}

export function fullOrigin(product: ProductDetail): string {
  const { originProvince: province, originCity: city, originDistrict: district, originDetail } = product
  return joined([formatRegion({ province, city, district }), originDetail], ' ') || '见包装'
}

export function storageText({ storageConditionName, storageCondition, storageDesc }: ProductDetail): string {
  const known: Record<number, string> = { 1: '常温', 2: '冷藏', 3: '冷冻' }
  const name = toTrimmedText(storageConditionName) || known[Number(storageCondition)]
  return joined([name, storageDesc], ' ') || '见包装'
}

export function shelfLifeText({ shelfLifeType, shelfLifeDays, shelfLifeDate }: ProductDetail): string {
  const type = toNumberOrNull(shelfLifeType) ?? 1
  const length = toNumberOrNull(shelfLifeDays) ?? 0
  if (type === 2 || length <= 0) return shelfLifeDate ? `至${shelfLifeDate}` : '暂无'
  const unit = { 1: '天', 3: '个月', 4: '年' }[type]
  return unit ? `${length}${unit}` : '暂无'
}

export const deliveryText = ({ orderHint, deliveryHint }: ProductDetail): string =>
  joined([orderHint, deliveryHint], '，') || '暂无配送时效'

/** "" when any number can be bought. */
export function quantityText(product: ProductDetail): string {
  const { minQuantity, stepQuantity } = getProductQuantityRule(product)
  const unit = getProductUnit(product)
  return minQuantity === 1 && stepQuantity === 1 ? '' : `${minQuantity}${unit}起 · ${stepQuantity}${unit}递增`
}

/** Only a known number without any hides the reviews. */
export function hasReviews({ reviewCount, reviewSummary }: ProductDetail): boolean {
  const count = toNumberOrNull(toText(reviewCount ?? reviewSummary?.total).trim())
  return count === null || count > 0
}

/** Everything that the page shows of a product, of which this kind is chosen. */
export function productFacts(product: ProductDetail, sku: ProductSku | undefined) {
  const spec = formatSkuSpecText(sku, toTrimmedText(product.packSpec) || undefined)
  const isAfterSaleSupported = Number(product.afterSaleSupported) === 1
  const afterSaleDays = toNumberOrNull(product.afterSaleDays)
  return {
    price: formatItemPrice(getSkuPrice(sku) || getLowestSkuPrice(product)),
    stock: `库存${toText(sku?.stockQty, '0')}`,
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
      { label: '商品编码', value: toText(sku?.skuCode, toText(product.id)) },
    ],
    sheet: {
      basicInfoItems: [
        { label: '规格', value: spec },
        { label: '保质期', value: shelfLifeText(product) },
        { label: '储存条件', value: storageText(product) },
        { label: '品牌', value: toTrimmedText(product.brandName) || '暂无' },
      ],
      detailSpecs: Object.entries(product.productParams ?? {})
        .map(([label, value]) => ({ label: label.trim(), value: toText(value).trim() }))
        .filter(({ label, value }) => label && value),
      afterSaleSupported: isAfterSaleSupported,
      afterSaleDaysText: isAfterSaleSupported && afterSaleDays !== null ? `${afterSaleDays}天` : '暂无',
      afterSaleDescription: (isAfterSaleSupported && toTrimmedText(product.afterSaleDesc)) || '暂无',
    },
  }
}
