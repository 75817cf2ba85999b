import { formatPrice } from '@/base/format'
import { IMAGE_PLACEHOLDER_PATH } from '@/base/media/assets'
import { buildCdnThumbnailUrl, resolveCdnUrl } from '@/base/media/cdn'
import { toFiniteNumber, toText, toTrimmedText } from '@/base/values'
import type { BuyerOrder, OrderItem } from '@/shared/order/orders'
import { normalizeOrderStatus } from '@/shared/order/orderStatus'

const PLATFORM_LOGO = '/static/common/brand/logo.png'

export const orderItemKey = (item: OrderItem): string => toText(item.id || item.skuId || item.spuId)

export const orderItemImage = (item: OrderItem): string => buildCdnThumbnailUrl(item.skuImage) || IMAGE_PLACEHOLDER_PATH

function supplierLogoOf(order: BuyerOrder): string {
  const logo = toTrimmedText(order.shopLogo) || toTrimmedText(order.supplierLogo)
  const isSomebodys = order.shopId || order.supplierId || order.shopName || order.supplierName
  return resolveCdnUrl(logo) || (isSomebodys ? '' : PLATFORM_LOGO)
}

/** An order as its card in the list shows it. */
export function toOrderCardView(order: BuyerOrder) {
  const supplierName = toTrimmedText(order.shopName) || toTrimmedText(order.supplierName)
  const items = order.items ?? []
  return {
    statusText: toTrimmedText(order.orderStatusText),
    statusClass: normalizeOrderStatus(order.orderStatus).toLowerCase().replaceAll('_', '-') || 'unknown',
    supplierLogo: supplierLogoOf(order),
    supplierName,
    canNavigateShop: supplierName !== '' && toText(order.shopId) !== '',
    items: items.map((item) => ({
      id: orderItemKey(item),
      image: orderItemImage(item),
      name: toTrimmedText(item.spuName),
      spec: toTrimmedText(item.skuSpec),
      priceText: formatPrice(toFiniteNumber(item.unitPrice)),
    })),
    payAmountText: formatPrice(toFiniteNumber(order.actualPayAmount)),
    totalItemCount: items.reduce((sum, { quantity }) => sum + toFiniteNumber(quantity), 0),
  }
}
