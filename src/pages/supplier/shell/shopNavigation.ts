import { goBack, logFailure, openPage } from '@/base/navigation/router'
import { pages, replace } from '@/host/pages'
import { parseShopId } from './shopIdentity'

export const SHOP_SEARCH_ROUTE = '/pages/supplier/search'
const SHOP_HOME = 'pages/supplier/home'

/** Throws for a shop without a usable id, before anything opens. */
export function openShopSearch(shopId: unknown, open: typeof openPage = openPage): Promise<void> {
  return open(SHOP_SEARCH_ROUTE, { shopId: parseShopId(shopId) })
}

/**
 * Back to the shop's home where it lies below, so that it isn't opened twice; else the home takes this page's place.
 * `url` is "/pages/supplier/home?id=" with the encoded id; without one any shop's home will do.
 */
export async function returnToShopHome(url = ''): Promise<void> {
  const [, wanted = ''] = /[?&]id=([^&]*)/.exec(url) ?? []
  const stack = pages()
  const home = stack.findIndex(({ route, query }) => {
    const id = encodeURIComponent(query.id ?? '')
    return route === SHOP_HOME && (!wanted || !id || id === wanted)
  })
  const above = stack.length - 1 - home
  if (home >= 0 && above > 0) return goBack(above)
  if (!url) return goBack()
  await replace({ url }).catch(logFailure('redirectTo'))
}
