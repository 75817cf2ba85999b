import { resolveCdnUrl } from '@/base/media/cdn'
import { openPage } from '@/base/navigation/router'
import { toProductLocation } from '@/base/place/region'
import { listProductsBySpuIds } from '@/shared/product/products'
import { getShopDetail, requestShopProductsPage } from '@/shared/shop/shops'
import type { DecorationRuntimeAdapters } from '@/store-decoration/adapters'
import type { DecorationLink } from '@/store-decoration/format/link'
import { viewerRegion, type RuntimeShop } from '@/store-decoration/format/runtimeContext'
import { parseShopId, requireSupplierId } from '../shell/shopIdentity'
import { fetchDecorationContent } from './decorationContent'
import { normalizeProductRow } from './productRow'
import { adaptShopContext } from './shopContext'

const resolveMediaUrl = (path: string): string =>
  /^(data:|shop-logo-fallback:)/i.test(path) ? path : resolveCdnUrl(path)

export async function openDecorationLink(link: DecorationLink, mode: string, shop?: RuntimeShop): Promise<void> {
  if (mode === 'preview' || link.type === 'none') return
  if (link.type === 'external') return openPage('/pages/web-view/index', { url: link.url })
  if (link.target === 'productDetail') return openPage('/pages/product/detail', { id: link.params.spuId })
  const shopId = parseShopId(shop?.shopId)
  const id = requireSupplierId(shop?.supplierId)
  return openPage('/pages/supplier/category-products', { id, shopId, categoryId: link.params.categoryId })
}

/** Everything that a shop's decorated page asks of this app. `getShop` is the shop in sight when a link is tapped. */
export function createRuntimeAdapters(getShop: () => RuntimeShop | undefined): DecorationRuntimeAdapters {
  return {
    resolveMediaUrl,
    fetchDecorationContent,
    openLink: (link, mode) => openDecorationLink(link, mode, getShop()),

    async fetchShopContext(value) {
      const shopId = parseShopId(value)
      return adaptShopContext(await getShopDetail(shopId), shopId)
    },

    async resolveProductDetails({ shopId: value, spuIds: asked, viewer }) {
      const shopId = parseShopId(value)
      const spuIds = [...new Set(asked)]
      if (spuIds.length === 0) return { products: [] }
      const answer = await listProductsBySpuIds({ spuIds, ...toProductLocation(viewerRegion(viewer)) })
      const byId = new Map(answer.map((product) => [product.id, product] as const).reverse()) // the first counts
      const products = spuIds.map((id) => {
        const product = byId.get(id)
        return product ? normalizeProductRow(product, id, shopId) : ({ kind: 'invalid', key: id } as const)
      })
      return { products }
    },

    async fetchShopProductsPage({ pageNum = 1, ...request }) {
      const shopId = parseShopId(request.shopId)
      const page = await requestShopProductsPage({ ...request, shopId })
      const rowOf = (product: (typeof page.list)[number], i: number) =>
        normalizeProductRow(product, `${pageNum}:${i}`, shopId)
      return { ...page, list: page.list.map(rowOf) }
    },
  }
}
