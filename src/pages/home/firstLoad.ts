import { watch } from 'vue'
import { getInitialTabPath } from '@/base/navigation/tabPages'
import { HOME_PAGE, toPagePath } from '@/base/pagePath'
import { fetchFinderAhead } from '@/base/place/useLocation'
import { after, inPause, nextTurn } from '@/host/clock'
import { hasFirstPicture } from '@/host/firstPicture'
import { askedPage } from '@/host/start'
import { useProductLocation } from '@/shared/address/useProductLocation'
import { askForBannersAhead } from '@/shared/cms/adSlot'
import { AD_SLOT_CODES } from '@/shared/cms/cms'
import { askForProductAhead } from '@/shared/product/detailAhead'
import { askForCategoriesAhead } from '@/shared/product/useCategoryTree'
import { keptFeeds, refreshProducts } from './useHomeRecommend'

/** ms that the first page waits for its products: drawing it twice would keep a cheap phone busy for longer */
const PATIENCE = 50

const PRODUCT_PAGE = '/pages/product/detail'
const CATEGORY_PAGE = '/pages/category/index'

let begun: Promise<void> | undefined
let products: Promise<unknown> | undefined
let due: Promise<unknown> | undefined

const firstProducts = () =>
  new Promise((resolve) => watch(() => keptFeeds().value.length, resolve, { once: true, flush: 'sync' }))

/** Afterwards the page asks by itself. */
function askForFirstScreen(): void {
  if (hasFirstPicture.value) return
  askForCategoriesAhead()
  askForBannersAhead(AD_SLOT_CODES.HOME_MID)
}

/** Asks for what the first page shows before there is a page: the home page's categories and products, or what a link names. */
export function beginFirstLoad(): void {
  const asked = askedPage()
  const { productLocation } = useProductLocation()
  const route = toPagePath(asked.route)
  if (route === PRODUCT_PAGE && asked.query.id) return askForProductAhead(asked.query.id)
  if (route === CATEGORY_PAGE) {
    askForCategoriesAhead()
    if (!productLocation.value) fetchFinderAhead()
    return
  }
  if ((route !== '' && route !== HOME_PAGE) || getInitialTabPath() !== HOME_PAGE) return
  products = firstProducts()
  begun = refreshProducts(productLocation.value)
  nextTurn(() => inPause(200, askForFirstScreen)) // in a fast network the products are there before, and are drawn first
}

/** When the page had better be drawn: with its first products, or soon without them. */
export const firstDrawingDue = (): Promise<unknown> =>
  (due ??= Promise.race([products, new Promise<void>((resolve) => after(PATIENCE, resolve))]))

/** For the page, once. */
export function takeFirstLoad() {
  const taken = begun
  begun = undefined
  return taken
}
