import { useProductLocation } from '@/hooks/useProductLocation'
import { askedRoute } from '@/host/start'
import { HOME_PAGE, toPagePath } from '@/utils/pagePath'
import { getInitialTabPath } from '@/utils/tabPages'
import { refreshProducts } from './useHomeRecommend'

let begun: Promise<void> | undefined

/** Asks for the home page's products, if the app opens there, while the code of the pages is still to come. */
export function beginFirstLoad(): void {
  const route = toPagePath(askedRoute())
  if ((route === '' || route === HOME_PAGE) && getInitialTabPath() === HOME_PAGE) {
    begun = refreshProducts(useProductLocation().productLocation.value)
  }
}

/** For the page, once. */
export function takeFirstLoad() {
  const taken = begun
  begun = undefined
  return taken
}
