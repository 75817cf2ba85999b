import { IMAGE_PLACEHOLDER_PATH } from '@/base/media/assets'
import { buildCdnThumbnailUrl, resolveCdnUrl } from '@/base/media/cdn'
import { toText } from '@/base/values'
import { cartAvailableQuantity, type CartGroup, type CartItem } from '@/shared/cart/cart'
import {
  cartItemIdOf,
  cartItemPrice,
  cartItemQuantity,
  isCartItemAvailable,
  isCartItemSelected,
} from '@/shared/cart/cartLines'
import {
  buildQuantityRule,
  formatQuantityRuleText,
  resolveQuantityUnit,
  type QuantityRule,
} from '@/shared/product/quantityRules'

export const ruleOf = (item: CartItem): QuantityRule => buildQuantityRule(item.minOrderQty, item.minOrderIncr)

export const unitOf = (item: CartItem): string =>
  resolveQuantityUnit(item.pricingType, item.pricingTypeName, Boolean(item.weighing))

const getGroupItems = (group: CartGroup) => group.items ?? []

/** 12 shows as "12", 12.5 as "12.5". */
const formatItemPrice = (price: number) => (Number.isFinite(price) ? String(Number(price.toFixed(2))) : '0.00')

/** How the page reads the shops and lines of the cart. */
export const cartAccessors = {
  getGroupItems,
  getGroupId: (group: CartGroup) => toText(group.supplierId || group.shopId || group.shopName),
  getGroupName: (group: CartGroup) => group.shopName || '店铺',
  getGroupLogo: (group: CartGroup) => resolveCdnUrl(group.shopLogo) || IMAGE_PLACEHOLDER_PATH,
  isGroupValid: (group: CartGroup) => getGroupItems(group).every(isCartItemAvailable),
  isGroupSelected(group: CartGroup) {
    const available = getGroupItems(group).filter(isCartItemAvailable)
    return available.length > 0 && available.every(isCartItemSelected)
  },

  getItemId: cartItemIdOf,
  isItemAvailable: isCartItemAvailable,
  isItemSelected: isCartItemSelected,
  getItemImage: (item: CartItem) => buildCdnThumbnailUrl(item.mainImage) || IMAGE_PLACEHOLDER_PATH,
  getItemName: (item: CartItem) => item.productName || '商品',
  getItemSpecText: (item: CartItem) => item.specName ?? '',
  getItemPrice: cartItemPrice,
  getItemQuantity: cartItemQuantity,
  getItemQuantityMetaText: (item: CartItem) => formatQuantityRuleText(ruleOf(item), unitOf(item)),
  isItemAtMaximumQuantity: (item: CartItem) =>
    cartItemQuantity(item) + ruleOf(item).stepQuantity > cartAvailableQuantity(item),

  formatItemPrice,
  getItemPriceParts(price: number) {
    const [integer = '0', decimal = '00'] = formatItemPrice(price).split('.')
    return { integer, decimal }
  },
}
