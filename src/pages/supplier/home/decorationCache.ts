import { createShopCache } from '@/shared/shop/shopCaches'
import type { DecorationPage } from '@/store-decoration/content/viewModel'

/** Pages shown lately, by shop: one that is opened again stands before any answer. */
export const decorationViewModelCache = createShopCache<DecorationPage>({
  size: 10,
  freshFor: 60_000,
  keptFor: 300_000,
})
