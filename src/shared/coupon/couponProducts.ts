/*
 * Requests one page of the products for a coupon, by cursor. The coupon's own fields are cleaned
 * first, then joined with the region by `productListRequest`, and the answer passes through
 * `withProductImages`.
 */
import type { CursorPage } from '@/base/lists/paging'
import type { RegionRecord } from '@/base/place/region'
import { httpClient, quiet } from '@/base/request/request'
import { families } from '@/config/families'
import { productListRequest, withProductImages, type ProductSummary } from '@/shared/product/products'

export interface CouponProductsQuery extends RegionRecord {
  couponId: string
  pageSize: number
  cursor?: string | null
  keyword?: string
}

/** The products that the coupon applies to. */
export function requestCouponProductsPage(query: CouponProductsQuery): Promise<CursorPage<ProductSummary>> {
  // A null or empty cursor and a blank keyword both become undefined, so neither is sent as an
  // empty value.
  const members = {
    couponId: query.couponId,
    pageSize: query.pageSize,
    cursor: query.cursor || undefined,
    keyword: query.keyword?.trim() || undefined,
  }
  const body = productListRequest(members, query)
  return withProductImages(httpClient.query(`${families.productPages}/coupon-products/page`, body, quiet))
}
