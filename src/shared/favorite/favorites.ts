/*
 * Sends the requests for favourite products and followed shops and turns the answers into typed
 * rows. Both page loaders go the same way: a record reader shapes the raw answer, image keys
 * become URLs, and toPageResult combines the rows with the query. The four changes send a single
 * id and hand the answer back unread, so a caller learns the outcome from whether the promise
 * resolves or rejects. Nothing here touches the favourite store; that is left to the caller.
 */
import { pageOf, toPageResult, type PageQuery, type PageResult } from '@/base/lists/paging'
import { resolveCdnUrl } from '@/base/media/cdn'
import { withCdnDomains } from '@/base/media/qiniuDomains'
import { list, number, record, text, type Read } from '@/base/records'
import { httpClient, optionalLogin, quiet } from '@/base/request/request'
import { families } from '@/config/families'
import { normalizeProductStatus } from '@/shared/product/products'

const readProductRow = record({
  id: text,
  spuId: text,
  spuName: text,
  shopId: text,
  shopName: text,
  supplierId: text,
  mainImages: list(text),
  minPrice: number,
  saleCount: number,
  avgScore: number,
  status: normalizeProductStatus,
  createdTime: text,
})
type FavoriteProductRow = Read<typeof readProductRow>
/** `id` is the product's. */
export interface FavoriteProduct extends Omit<FavoriteProductRow, 'spuId' | 'createdTime'> {
  favoriteId: string
  favoriteCreatedTime: string
}
const readShop = record({
  id: text,
  shopId: text,
  shopName: text,
  shopLogo: text,
  score: number,
  followerCount: number,
})
export type FavoriteShop = Read<typeof readShop>

/**
 * Swaps the ids: a row { id: '9', spuId: '1' } becomes { id: '1', favoriteId: '9' }. Callers use
 * `id` as the key of the product's flag, so passing the row's own id through would mark the wrong
 * product.
 */
export function toFavoriteProduct({ id, spuId, createdTime, mainImages, ...row }: FavoriteProductRow): FavoriteProduct {
  return {
    ...row,
    id: spuId,
    mainImages: mainImages.map(resolveCdnUrl),
    favoriteId: id,
    favoriteCreatedTime: createdTime,
  }
}

export async function fetchFavoriteProductPage(
  query: PageQuery & { spuName?: string },
): Promise<PageResult<FavoriteProduct>> {
  const path = `${families.favorites}/products/page`
  const page = pageOf(readProductRow)(await withCdnDomains(httpClient.get(path, query, quiet)))
  return toPageResult(page, query, page.list.map(toFavoriteProduct))
}

export async function fetchFavoriteShopPage(
  query: PageQuery & { shopName?: string },
): Promise<PageResult<FavoriteShop>> {
  const path = `${families.favorites}/shops/page`
  const page = pageOf(readShop)(await withCdnDomains(httpClient.get(path, query, quiet)))
  // Unlike a product row, a shop row keeps its own `id`; the shop itself is identified by
  // `shopId`.
  const shops = page.list.map((shop) => ({ ...shop, shopLogo: resolveCdnUrl(shop.shopLogo) }))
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
  // The comparison is strict, so '1', true or null all read as not followed.
  return (await httpClient.get(`${families.followStatus}/isFollowedShop`, { shopId }, optionalLogin)) === 1
}
