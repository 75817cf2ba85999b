/** The entries of the bar below a shop's pages. */
export const SHOP_TABS = [
  { key: 'home', text: '店铺首页', icon: 'home' },
  { key: 'cart', text: '商品分类', icon: 'category' },
  { key: 'phone', text: '联系客服', icon: 'service' },
] as const

export type ShopTabKey = (typeof SHOP_TABS)[number]['key']
