import { defineStore } from 'pinia'
import { reactive, ref, watch } from 'vue'
import { forgetWithLogin } from '@/base/login/buyerMemory'
import { useSessionStore } from '@/base/login/session'
import { toText } from '@/base/values'

/** Favourite flags of one kind of thing, and which answers may still change them. */
function favoriteFlags() {
  const statusById = reactive(new Map<string, boolean>())
  const pendingIds = reactive(new Set<string>())
  const commitTokens = new Map<string, number>()
  const listRevision = ref(0)
  return {
    statusById,
    pendingIds,
    listRevision,
    sync(id: string, flag: boolean, token: number) {
      if (token >= (commitTokens.get(id) ?? 0)) statusById.set(id, flag)
    },
    commit(id: string, flag: boolean, token: number) {
      statusById.set(id, flag)
      commitTokens.set(id, token)
      listRevision.value++
    },
    clear() {
      statusById.clear()
      pendingIds.clear()
      commitTokens.clear()
      listRevision.value = 0
    },
  }
}

const mark = (ids: Set<string>, id: string, on: boolean) => {
  if (on) ids.add(id)
  else ids.delete(id)
}

/**
 * What is known about favourite products and shops. A page takes a sync token before it asks the server; an answer
 * asked for before the buyer changed the flag, or before another buyer logged in, changes nothing.
 */
export const useFavoriteStore = defineStore('favorite', () => {
  const products = favoriteFlags()
  const shops = favoriteFlags()
  const loadingShopStatusIds = reactive(new Set<string>())
  let syncToken = 0
  let clearedAtToken = 0

  function sync(flags: typeof products, id: string, flag: boolean | undefined, token: number) {
    if (id && flag !== undefined && token >= clearedAtToken) flags.sync(id, flag, token)
  }

  function clearFavoriteState() {
    clearedAtToken = ++syncToken
    products.clear()
    shops.clear()
    loadingShopStatusIds.clear()
  }

  const session = useSessionStore()
  // a visitor's answers knew no favourites
  watch(() => toText(session.userInfo?.userId), clearFavoriteState, { flush: 'sync' })

  return {
    /** Raised by every change the buyer makes, so that favourite lists know to reload. */
    productListRevision: products.listRevision,
    shopListRevision: shops.listRevision,

    captureSyncToken: () => syncToken,
    clearFavoriteState,

    isProductFavorited: (id: string) => products.statusById.get(id) === true,
    isProductFavoriteKnown: (id: string) => products.statusById.has(id),
    isProductFavoritePending: (id: string) => products.pendingIds.has(id),
    isShopFavorited: (id: string) => shops.statusById.get(id) === true,
    isShopFavoriteKnown: (id: string) => shops.statusById.has(id),
    isShopFavoritePending: (id: string) => shops.pendingIds.has(id) || loadingShopStatusIds.has(id),

    syncProductFavoriteStatus: (id: string, flag: boolean | undefined, token = syncToken) =>
      sync(products, id, flag, token),
    syncShopFavoriteStatus: (id: string, flag: boolean | undefined, token = syncToken) => sync(shops, id, flag, token),
    commitProductFavoriteStatus: (id: string, flag: boolean) => products.commit(id, flag, ++syncToken),
    commitShopFavoriteStatus: (id: string, flag: boolean) => shops.commit(id, flag, ++syncToken),

    setProductFavoritePending: (id: string, on: boolean) => mark(products.pendingIds, id, on),
    setShopFavoritePending: (id: string, on: boolean) => mark(shops.pendingIds, id, on),
    setShopStatusLoading: (id: string, on: boolean) => mark(loadingShopStatusIds, id, on),
  }
})

forgetWithLogin(() => useFavoriteStore().clearFavoriteState())
