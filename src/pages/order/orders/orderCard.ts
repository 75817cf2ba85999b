/*
 * Turns an order from the buyer's list into the plain values its card draws. `toOrderCardView`
 * builds the whole view and leaves the logo, the item keys and the pictures to small helpers; no
 * state is kept between calls.
 */
import { formatPrice } from '@/base/format'
import { IMAGE_PLACEHOLDER_PATH } from '@/base/media/packedPictures'
import { buildCdnThumbnailUrl, resolveCdnUrl } from '@/base/media/cdn'
import type { BuyerOrder, OrderItem } from '@/shared/order/orders'
import { normalizeOrderStatus } from '@/shared/order/orderStatus'

const PLATFORM_LOGO = '/static/common/brand/logo.png'

/**
 * Two items without an `id` but with the same `skuId` get the same key.
 */
export const orderItemKey = (item: OrderItem): string => item.id || item.skuId || item.spuId

export const orderItemImage = (item: OrderItem): string => buildCdnThumbnailUrl(item.skuImage) || IMAGE_PLACEHOLDER_PATH

function supplierLogoOf(order: BuyerOrder): string {
  const isSomebodys = order.shopId || order.supplierId || order.shopName || order.supplierName
  // The platform's logo appears only when the order names no shop or supplier at all. With a
  // `supplierId` but no logo the result is '', or a shop's order would carry the platform's mark.
  return resolveCdnUrl(order.shopLogo || order.supplierLogo) || (isSomebodys ? '' : PLATFORM_LOGO)
}

/** An order as its card in the list shows it. */
export function toOrderCardView(order: BuyerOrder) {
  const supplierName = order.shopName || order.supplierName
  return {
    statusText: order.orderStatusText,
    statusClass: normalizeOrderStatus(order.orderStatus).toLowerCase().replaceAll('_', '-') || 'unknown',
    supplierLogo: supplierLogoOf(order),
    supplierName,
    canNavigateShop: supplierName !== '' && order.shopId !== '',
    items: order.items.map((item) => ({
      id: orderItemKey(item),
      image: orderItemImage(item),
      name: item.spuName,
      spec: item.skuSpec,
      priceText: formatPrice(item.unitPrice),
    })),
    payAmountText: formatPrice(order.actualPayAmount),
    totalItemCount: order.items.reduce((sum, { quantity }) => sum + quantity, 0),
  }
}
