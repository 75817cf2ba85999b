import { IMAGE_PLACEHOLDER_PATH } from '@/base/media/packedPictures'
import { buildCdnThumbnailUrl, resolveCdnUrl } from '@/base/media/cdn'
import type { CartGroup, CartItem } from '@/shared/cart/cart'
import { isCartItemSelected } from '@/shared/cart/cartLines'
import {
  buildQuantityRule,
  formatQuantityRuleText,
  resolveQuantityUnit,
  type QuantityRule,
} from '@/shared/product/quantityRules'

export const ruleOf = (item: CartItem): QuantityRule => buildQuantityRule(item.minOrderQty, item.minOrderIncr)

export const unitOf = (item: CartItem): string =>
  resolveQuantityUnit(item.pricingType, item.pricingTypeName, item.weighing)

const isItemAvailable = (item: CartItem) => item.available

/** 12 shows as "12", 12.5 as "12.5". */
const formatItemPrice = (price: number) => String(Number(price.toFixed(2)))

/** How the page reads the shops and lines of the cart. */
export const cartAccessors = {
  getGroupItems: (group: CartGroup) => group.items,
  // `||` also passes over empty strings, so a group without either id is told apart by its shop
  // name.
  getGroupId: (group: CartGroup) => group.supplierId || group.shopId || group.shopName,
  getGroupName: (group: CartGroup) => group.shopName || '店铺',
  getGroupLogo: (group: CartGroup) => resolveCdnUrl(group.shopLogo) || IMAGE_PLACEHOLDER_PATH,
  isGroupValid: (group: CartGroup) => group.items.every(isItemAvailable),
  // Lines that can't be bought don't count: one ticked line beside an unavailable one makes the
  // group selected. The length check keeps a group with nothing available from passing as
  // selected.
  isGroupSelected(group: CartGroup) {
    const available = group.items.filter(isItemAvailable)
    return available.length > 0 && available.every(isCartItemSelected)
  },

  getItemId: (item: CartItem) => item.id,
  isItemAvailable,
  isItemSelected: isCartItemSelected,
  getItemImage: (item: CartItem) => buildCdnThumbnailUrl(item.mainImage) || IMAGE_PLACEHOLDER_PATH,
  getItemName: (item: CartItem) => item.productName || '商品',
  getItemSpecText: (item: CartItem) => item.specName,
  getItemPrice: (item: CartItem) => item.unitPrice,
  getItemQuantity: (item: CartItem) => item.quantity,
  getItemQuantityMetaText: (item: CartItem) => formatQuantityRuleText(ruleOf(item), unitOf(item)),
  // Asks whether one more step would exceed the stock: with 8 in the cart, a step of 2 and 9
  // available, 10 > 9 makes this the maximum.
  isItemAtMaximumQuantity: (item: CartItem) => item.quantity + ruleOf(item).stepQuantity > item.availableQty,

  formatItemPrice,
  getItemPriceParts(price: number) {
    // A whole price has no part after the point, so 12 gives "12" and "00", while 12.5 gives "12"
    // and "5".
    const [integer = '0', decimal = '00'] = formatItemPrice(price).split('.')
    return { integer, decimal }
  },
}
