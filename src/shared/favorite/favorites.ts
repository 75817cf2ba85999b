import { listOf, toPageResult, type PageQuery, type PageResult, type ServerPage } from '@/base/lists/paging'
import { resolveCdnUrl } from '@/base/media/cdn'
import { withCdnDomains } from '@/base/media/qiniuDomains'
import { httpClient, optionalLogin, quiet } from '@/base/request/request'
import { families } from '@/config/families'
import { normalizeProductStatus } from '@/shared/product/products'

interface FavoriteProductRow {
  id: string
  spuId: string
  spuName?: string
  shopId?: string
  shopName?: string
  supplierId?: string
  mainImages?: string[] | null
  minPrice?: number
  saleCount?: number
  avgScore?: number
  status?: number
  createdTime?: string
}
/** `id` is the product's. */
export interface FavoriteProduct extends Omit<FavoriteProductRow, 'spuId' | 'mainImages' | 'status' | 'createdTime'> {
  mainImages: string[]
  status: number
  favoriteId: string
  favoriteCreatedTime?: string
}
export interface FavoriteShop {
  id: string
  shopId: string
  shopName?: string
  shopLogo: string
  score?: number
  followerCount?: number
}

export function toFavoriteProduct(row: FavoriteProductRow): FavoriteProduct {
  return {
    id: row.spuId,
    spuName: row.spuName,
    shopId: row.shopId,
    shopName: row.shopName,
    supplierId: row.supplierId,
    mainImages: listOf(row.mainImages).map(resolveCdnUrl),
    minPrice: row.minPrice,
    saleCount: row.saleCount,
    avgScore: row.avgScore,
    status: normalizeProductStatus(row.status),
    favoriteId: row.id,
    favoriteCreatedTime: row.createdTime,
  }
}

export async function fetchFavoriteProductPage(
  query: PageQuery & { spuName?: string },
): Promise<PageResult<FavoriteProduct>> {
  const path = `${families.favorites}/products/page`
  const page = await withCdnDomains(httpClient.get<ServerPage<FavoriteProductRow> | null>(path, query, quiet))
  return toPageResult(page, query, listOf(page?.list).map(toFavoriteProduct))
}

export async function fetchFavoriteShopPage(
  query: PageQuery & { shopName?: string },
): Promise<PageResult<FavoriteShop>> {
  const path = `${families.favorites}/shops/page`
  const page = await withCdnDomains(httpClient.get<ServerPage<FavoriteShop> | null>(path, query, quiet))
  const shops = listOf(page?.list).map((shop) => ({ ...shop, shopLogo: resolveCdnUrl(shop.shopLogo) }))
  return toPageResult(page, query, shops)
}

export function addProductFavorite({ spuId }: { spuId: string }): Promise<unknown> {
  return httpClient.post(`${families.favorites}/favoriteProduct`, { spuId }, quiet)
}

export function removeProductFavorite({ spuId }: { spuId: string }): Promise<unknown> {
  return httpClient.post(`${families.favorites}/unfavoriteProduct`, { spuId }, quiet)
}

export function addShopFollow({ shopId }: { shopId: string }): Promise<unknown> {
  return httpClient.post(`${families.favorites}/followShop`, { shopId }, quiet)
}

export function removeShopFollow({ shopId }: { shopId: string }): Promise<unknown> {
  return httpClient.post(`${families.favorites}/unfollowShop`, { shopId }, quiet)
}

/** A visitor follows none. */
export async function fetchShopFollowStatus({ shopId }: { shopId: string }): Promise<boolean> {
  return (await httpClient.get(`${families.followStatus}/isFollowedShop`, { shopId }, optionalLogin)) === 1
}
