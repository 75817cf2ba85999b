import { resolveCdnUrl } from '@/base/media/cdn'
import { toTrimmedId } from '@/base/values'
import type { ShopDetail } from '@/shared/shop/shops'
import type { RuntimeShop } from '@/store-decoration/format/runtimeContext'
import { parseShopId, requireText } from '../shell/shopIdentity'

type Given = { [K in keyof ShopDetail]?: unknown }

function optionalNumber(value: unknown): number | undefined {
  if (value === undefined || value === null || value === '') return undefined
  const number = Number(value)
  if (!Number.isFinite(number)) throw new Error('店铺评分数值无效')
  return number
}

function optionalInteger(value: unknown): number | undefined {
  const number = optionalNumber(value)
  if (number !== undefined && !Number.isInteger(number)) throw new Error('店铺整数字段无效')
  return number
}

function optionalFlag(value: unknown): boolean | undefined {
  if (value === undefined || value === null || value === '') return undefined
  if (value !== 0 && value !== 1) throw new Error('店铺收藏状态无效')
  return value === 1
}

/** The shop's record as its decorated page takes it. A record that can't be one throws the reason. */
export function adaptShopContext(detail: Given, expectedId?: string): RuntimeShop {
  const shopId = parseShopId(detail.id)
  if (expectedId !== undefined && shopId !== expectedId) throw new Error('店铺 ID 与请求不一致')
  const logo = toTrimmedId(detail.shopLogo)
  const shop: RuntimeShop = {
    shopId,
    name: requireText(detail.shopName, '店铺缺少名称'),
    logoUrl: logo && resolveCdnUrl(logo),
    supplierId: toTrimmedId(detail.supplierId) || undefined,
    rating: optionalNumber(detail.score),
    followerCount: optionalInteger(detail.fanCount),
    status: optionalInteger(detail.status),
    isFollowed: optionalFlag(detail.isFollowed),
  }
  return shop
}

export function normalizeShopDetail(detail: ShopDetail | undefined): { shop?: RuntimeShop; error: string } {
  if (!detail) return { error: '' }
  try {
    return { shop: adaptShopContext(detail), error: '' }
  } catch (failure) {
    return { error: (failure instanceof Error && failure.message) || '店铺缺少店铺 ID' }
  }
}
