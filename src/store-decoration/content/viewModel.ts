import type { DecorationRuntimeAdapters } from '../adapters'
import type { DecorationConfig } from '../format/config'
import { UnsupportedSchemaVersionError } from '../format/errors'
import { validateRuntimeContext, type RuntimeContext, type Viewer } from '../format/runtimeContext'
import { parseDecorationContent } from './parseContent'
import { createProductShelf, PRODUCTS_AT_ONCE, type ProductShelf } from './productShelf'

/** What a shop has to show. */
export type DecorationPage =
  | { status: 'PUBLISHED'; config: DecorationConfig; products: ProductShelf }
  | { status: 'UNPUBLISHED' }
  /** written for another generation of this package */
  | { status: 'UNSUPPORTED'; actual: number; supported: number }

/** The same for one viewer. */
export type DecorationViewModel = DecorationPage & { runtimeContext: RuntimeContext }

/** The answer tells of another shop than the one asked for. */
export class ShopIdentityError extends Error {
  override readonly name = 'ShopIdentityError'

  constructor(fetched: string, requested: string) {
    super(`shop.shopId ${fetched} does not match requested ${requested}`)
  }
}

/** From a shop that the caller knows, or from its bare id. */
export type DecorationRequest = { runtimeContext: RuntimeContext } | { shopId: string; viewer: Viewer }

async function contextOf(request: DecorationRequest, adapters: DecorationRuntimeAdapters): Promise<RuntimeContext> {
  if ('runtimeContext' in request) return validateRuntimeContext(request.runtimeContext)
  const { shopId, viewer } = request
  const shop = await adapters.fetchShopContext(shopId)
  if (shop.shopId !== shopId) throw new ShopIdentityError(shop.shopId, shopId)
  return validateRuntimeContext({ shop, viewer })
}

export async function loadDecorationViewModel(
  request: DecorationRequest,
  adapters: DecorationRuntimeAdapters,
): Promise<DecorationViewModel> {
  const runtimeContext = await contextOf(request, adapters)
  const text = await adapters.fetchDecorationContent(runtimeContext.shop.shopId)
  return { ...readPage(text, runtimeContext, adapters), runtimeContext }
}

/** All products of a usual page, so that one request brings them. */
const firstProducts = ({ components }: DecorationConfig): string[] =>
  components.flatMap((one) => (one.type === 'ProductList' ? one.property.spuIds : [])).slice(0, PRODUCTS_AT_ONCE)

function readPage(text: string, context: RuntimeContext, adapters: DecorationRuntimeAdapters): DecorationPage {
  if (text === '') return { status: 'UNPUBLISHED' }
  try {
    const config = parseDecorationContent(text)
    const products = createProductShelf(context, adapters)
    products.want(firstProducts(config)) // before anything is drawn
    return { status: 'PUBLISHED', config, products }
  } catch (failure) {
    if (!(failure instanceof UnsupportedSchemaVersionError)) throw failure
    return { status: 'UNSUPPORTED', actual: failure.actual, supported: failure.supported }
  }
}
