import { useCategoryTree } from '@/hooks/useCategoryTree'
import { useProductLocation } from '@/hooks/useProductLocation'
import { askedRoute } from '@/host/start'
import { HOME_PAGE, toPagePath } from '@/utils/pagePath'
import { getInitialTabPath } from '@/utils/tabPages'
import { refreshProducts } from './useHomeRecommend'

const load = () => ({
  products: refreshProducts(useProductLocation().productLocation.value),
  areCategoriesLoaded: useCategoryTree().loadCategories(),
})

let begun: ReturnType<typeof load> | undefined

/** Asks for what the home page shows first, if the app opens there, while the code of the pages is still to come. */
export function beginFirstLoad(): void {
  const route = toPagePath(askedRoute())
  if ((route === '' || route === HOME_PAGE) && getInitialTabPath() === HOME_PAGE) begun = load()
}

/** For the page, once. */
export function takeFirstLoad() {
  const taken = begun
  begun = undefined
  return taken
}
