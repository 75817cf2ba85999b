/*
 * Turns a shop's server record into the shape its decorated page works with. The strict conversion
 * throws when the id, the name or an expected id does not fit; the wrapper catches that and hands
 * back a message, so a computed value can call it without a throw.
 */
import { resolveCatalogImageUrl } from '@/base/media/cdn'
import { errorMessageOr } from '@/host/error'
import type { ShopDetail } from '@/shared/shop/shops'
import type { RuntimeShop } from '@/store-decoration/format/runtimeContext'
import { parseShopId, requireText } from '../shell/shopIdentity'

/** The shop's record as its decorated page takes it. A record that can't be one throws the reason. */
export function adaptShopContext(detail: ShopDetail, expectedId?: string): RuntimeShop {
  const shopId = parseShopId(detail.id)
  if (expectedId !== undefined && shopId !== expectedId) throw new Error('店铺 ID 与请求不一致')
  return {
    shopId,
    name: requireText(detail.shopName, '店铺缺少名称'),
    logoUrl: resolveCatalogImageUrl(detail.shopLogo),
    supplierId: detail.supplierId.trim() || undefined,
    rating: detail.score,
    followerCount: detail.fanCount,
    status: detail.status,
    isFollowed: detail.isFollowed,
  }
}

export function normalizeShopDetail(detail: ShopDetail | undefined): { shop?: RuntimeShop; error: string } {
  // No record yet is no failure: the shop is missing and the message stays empty.
  if (!detail) return { error: '' }
  try {
    return { shop: adaptShopContext(detail), error: '' }
  } catch (failure) {
    return { error: errorMessageOr(failure, '店铺缺少店铺 ID') }
  }
}
