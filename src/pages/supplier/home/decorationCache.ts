import { createShopCache } from '@/shared/shop/shopCaches'
import type { DecorationPage } from '@/store-decoration/content/viewModel'
import { viewerRegion, type RuntimeContext } from '@/store-decoration/format/runtimeContext'

/** Pages shown lately: one that is opened again stands before any answer. */
export const decorationViewModelCache = createShopCache<DecorationPage>({
  size: 10,
  freshFor: 60_000,
  keptFor: 300_000,
})

/** The shop and its viewer, without the place that the viewer looks from. */
export const buyerKey = ({ shop, viewer }: RuntimeContext): string =>
  [shop.shopId, viewer.mode, 'userType' in viewer ? viewer.userType : ''].join()

/** Everything that the page depends on; what the shop is called and whether it is followed are not among it. */
export function decorationCacheKey(context: RuntimeContext): string {
  const { viewer } = context
  const { province = '', city = '', district = '', lng = null, lat = null } = viewerRegion(viewer) ?? {}
  const addressId = 'addressId' in viewer ? viewer.addressId : ''
  return JSON.stringify([buyerKey(context), addressId, province, city, district, lng, lat])
}
