import type { DecorationLink } from './format/link'
import type { RuntimeShop, Viewer } from './format/runtimeContext'

/** A product of a list or of the waterfall, as its card needs it. */
export type ProductRow = ValidProductRow | InvalidProductRow

export interface ValidProductRow {
  kind: 'valid'
  /** names it in its list */
  key: string
  spuId: string
  shopId: string
  name: string
  /** a whole address */
  coverImage: string
  /** absent when the server names none, which is not 0 */
  price?: number
  skuCount: number
  minOrderQty?: number
  minOrderIncr?: number
  saleCount?: number
  /** percent */
  goodRate?: number
  deliveryHint?: string
}
/** One that can't be shown: unknown to the server, or with a record that breaks a rule. */
export interface InvalidProductRow {
  kind: 'invalid'
  key: string
}

export interface ShopProductsPageRequest {
  shopId: string
  /** from 1; it names the rows */
  pageNum?: number
  pageSize: number
  cursor?: string
  keyword?: string
  sort?: string
  province?: string
  city?: string
  district?: string
  lng?: number
  lat?: number
}
export interface ShopProductsPage {
  pageSize: number
  size: number
  list: ProductRow[]
  /** null: no further page */
  nextCursor: string | null
  hasMore: boolean
}

/** Everything that a shop's page asks of the app around it. */
export interface DecorationRuntimeAdapters {
  /** An object key becomes an address; addresses and files of the package stay what they are. */
  resolveMediaUrl(path: string): string
  fetchShopContext(shopId: string): Promise<RuntimeShop>
  /** The document as JSON text, "" when the shop has published none. */
  fetchDecorationContent(shopId: string): Promise<string>
  /** One row for each id. */
  resolveProductDetails(request: {
    shopId: string
    spuIds: string[]
    viewer: Viewer
  }): Promise<{ products: ProductRow[] }>
  fetchShopProductsPage(request: ShopProductsPageRequest): Promise<ShopProductsPage>
  /** Rejects, before anything opens, when the link can't be followed. */
  openLink(link: DecorationLink, mode: string): Promise<void>
}
