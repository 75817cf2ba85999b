import { toTrimmedId } from '@/base/values'

/** Which shop a page shows, and whose it is. */
export interface ShopIdentity {
  supplierId: string
  shopId: string
}

export function requireText(value: unknown, message: string): string {
  const text = toTrimmedId(value)
  if (!text) throw new Error(message)
  return text
}

/** Goes before every request and every way on that takes a shop's id along. */
export function parseShopId(value: unknown): string {
  const id = requireText(value, '店铺缺少店铺 ID')
  if (!/^[1-9]\d*$/.test(id)) throw new Error('店铺 ID 必须为十进制数字')
  return id
}

export const requireSupplierId = (value: unknown): string => requireText(value, '店铺缺少供应商 ID')

/** Of a page's query, where `id` is the supplier's. */
export function parseShopIdentity({ id, shopId }: { id?: unknown; shopId?: unknown }): ShopIdentity {
  return { supplierId: requireSupplierId(id), shopId: parseShopId(shopId) }
}
