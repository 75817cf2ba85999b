/*
 * Joins the favourite requests to the favourite store and tells the buyer how each change ended.
 * Products and shops share one path, `change`, which differs only in the table of functions it is
 * given. A change writes its flag to the store after the server has confirmed it, so a failure
 * needs no rollback. Reads take a sync token before they ask and hand it in with the answer, which
 * lets the store drop what a later change has overtaken.
 */
import { storeToRefs } from 'pinia'
import type { PageQuery } from '@/base/lists/paging'
import { sendChange } from '@/base/request/sendChange'
import { showError } from '@/base/request/showError'
import { log } from '@/host/log'
import { toast } from '@/host/ui'
import { fetchProductDetail } from '@/shared/product/products'
import {
  addProductFavorite,
  addShopFollow,
  fetchFavoriteProductPage,
  fetchFavoriteShopPage,
  fetchShopFollowStatus,
  removeProductFavorite,
  removeShopFollow,
} from './favorites'
import { useFavoriteStore } from './favoriteStore'

/** The one place that changes what the buyer has put among the favourites. */
export function useFavorite() {
  const store = useFavoriteStore()

  /** What products and shops do differently. */
  const products = {
    name: 'product',
    missing: '商品信息异常',
    logText: (action: string) => `[商品收藏] ${action}商品失败:`,
    send: (spuId: string, flag: boolean) => (flag ? addProductFavorite({ spuId }) : removeProductFavorite({ spuId })),
    // Asked when it is unclear whether a change arrived; the shops' counterpart below asks for the
    // follow status instead.
    look: async (spuId: string) => (await fetchProductDetail(spuId, null, true)).isFavorite,
    isFavorited: store.isProductFavorited,
    isKnown: store.isProductFavoriteKnown,
    isPending: store.isProductFavoritePending,
    setPending: store.setProductFavoritePending,
    commit: store.commitProductFavoriteStatus,
  }
  const shops: typeof products = {
    name: 'shop',
    missing: '店铺信息异常',
    logText: (action) => `[店铺收藏] ${action}失败:`,
    send: (shopId, flag) => (flag ? addShopFollow({ shopId }) : removeShopFollow({ shopId })),
    look: (shopId) => fetchShopFollowStatus({ shopId }),
    isFavorited: store.isShopFavorited,
    isKnown: store.isShopFavoriteKnown,
    isPending: store.isShopFavoritePending,
    setPending: store.setShopFavoritePending,
    commit: store.commitShopFavoriteStatus,
  }

  /** True when the wanted state holds afterwards. */
  async function change(kind: typeof products, id: string, flag: boolean): Promise<boolean> {
    if (!id) return refuse(kind.missing)
    if (kind.isPending(id)) return false
    // An unknown id also reads as not favourited. Without the isKnown check, removing such a
    // favourite would report success without asking the server.
    if (kind.isKnown(id) && kind.isFavorited(id) === flag) return true
    // Set before the first await, so a second tap finds it and stops above.
    kind.setPending(id, true)
    try {
      await sendChange({
        of: `${kind.name} ${id}`,
        to: flag ? 'favourite' : 'none',
        send: () => kind.send(id, flag),
        isDone: async () => (await kind.look(id)) === flag,
      })
      // The token is raised now, not when the request left, so reads that began while the change
      // was under way count as outdated too. This also raises the list revision.
      kind.commit(id, flag)
      toast({ title: flag ? '收藏成功' : '已取消收藏' })
      return true
    } catch (failure) {
      const action = flag ? '收藏' : '取消收藏'
      log('error', kind.logText(action), failure)
      showError(failure, `${action}失败`)
      return false
    } finally {
      kind.setPending(id, false)
    }
  }

  function refuse(title: string): false {
    toast({ title })
    return false
  }

  const setProductFavorite = (id: string, flag: boolean) => change(products, id, flag)
  const setShopFavorite = (id: string, flag: boolean) => change(shops, id, flag)

  /** The product's state comes with its page, so it is never asked for here. */
  async function toggleProductFavorite(id: string): Promise<boolean> {
    // An empty id passes on to `change`, which refuses it with the message for a missing product.
    if (id && !store.isProductFavoriteKnown(id)) return refuse('收藏状态加载中')
    return setProductFavorite(id, !store.isProductFavorited(id))
  }

  async function toggleShopFavorite(id: string): Promise<boolean> {
    if (!id) return refuse(shops.missing)
    if (store.isShopFavoritePending(id)) return false
    // Undefined means the state could not be learnt. Going on would treat the shop as not followed
    // and might send the opposite of what the buyer wanted.
    if (!store.isShopFavoriteKnown(id) && (await fetchShopFavoriteStatus(id)) === undefined) return false
    return setShopFavorite(id, !store.isShopFavorited(id))
  }

  async function fetchShopFavoriteStatus(shopId: string): Promise<boolean | undefined> {
    if (!shopId || store.isShopFavoritePending(shopId)) return undefined
    // Must come before the request: a token taken after the answer would let an old state
    // overwrite a newer change.
    const token = store.captureSyncToken()
    store.setShopStatusLoading(shopId, true)
    try {
      store.syncShopFavoriteStatus(shopId, await fetchShopFollowStatus({ shopId }), token)
      // Returns what the store holds, not the answer, since the store may have refused the answer
      // as outdated.
      return store.isShopFavorited(shopId)
    } catch (failure) {
      log('error', '[店铺收藏] 获取收藏状态失败:', failure)
      return undefined
    } finally {
      // Shops count as pending while their status loads, so this has to be cleared before
      // toggleShopFavorite goes on to `change`, which would otherwise return false.
      store.setShopStatusLoading(shopId, false)
    }
  }

  async function getFavoriteProductsPage(query: PageQuery & { spuName?: string }) {
    const token = store.captureSyncToken()
    const page = await fetchFavoriteProductPage(query)
    // Being listed is what proves the flag, so each row syncs as true. `id` is the product's by
    // now.
    page.list.forEach(({ id }) => store.syncProductFavoriteStatus(id, true, token))
    return page
  }

  async function getFavoriteShopsPage(query: PageQuery & { shopName?: string }) {
    const token = store.captureSyncToken()
    const page = await fetchFavoriteShopPage(query)
    page.list.forEach(({ shopId }) => store.syncShopFavoriteStatus(shopId, true, token))
    return page
  }

  // storeToRefs keeps these reactive; destructuring the store itself would yield plain numbers
  // that never change.
  const { productListRevision, shopListRevision } = storeToRefs(store)
  return {
    productListRevision,
    shopListRevision,
    isProductFavorited: store.isProductFavorited,
    isProductFavoriteKnown: store.isProductFavoriteKnown,
    isProductFavoritePending: store.isProductFavoritePending,
    isShopFavorited: store.isShopFavorited,
    isShopFavoriteKnown: store.isShopFavoriteKnown,
    isShopFavoritePending: store.isShopFavoritePending,
    clearFavoriteState: store.clearFavoriteState,
    captureFavoriteSyncToken: store.captureSyncToken,
    syncProductFavoriteStatus: store.syncProductFavoriteStatus,
    syncShopFavoriteStatus: store.syncShopFavoriteStatus,
    setProductFavorite,
    toggleProductFavorite,
    setShopFavorite,
    toggleShopFavorite,
    fetchShopFavoriteStatus,
    getFavoriteProductsPage,
    getFavoriteShopsPage,
  }
}
