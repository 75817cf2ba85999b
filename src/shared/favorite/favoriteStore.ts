import { defineStore } from 'pinia'
import { reactive, ref } from 'vue'
import { forgetWithLogin } from '@/base/login/buyerMemory'
import { toBooleanFlag, toTrimmedId } from '@/base/values'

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

const mark = (ids: Set<string>, value: unknown, on: boolean) => {
  const id = toTrimmedId(value)
  if (!id) return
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

  function sync(flags: typeof products, value: unknown, status: unknown, token: number) {
    const id = toTrimmedId(value)
    const flag = toBooleanFlag(status)
    if (id && flag !== undefined && token >= clearedAtToken) flags.sync(id, flag, token)
  }

  function commit(flags: typeof products, value: unknown, status: unknown) {
    const id = toTrimmedId(value)
    const flag = toBooleanFlag(status)
    if (id && flag !== undefined) flags.commit(id, flag, ++syncToken)
  }

  function clearFavoriteState() {
    clearedAtToken = ++syncToken
    products.clear()
    shops.clear()
    loadingShopStatusIds.clear()
  }

  return {
    /** Raised by every change the buyer makes, so that favourite lists know to reload. */
    productListRevision: products.listRevision,
    shopListRevision: shops.listRevision,

    captureSyncToken: () => syncToken,
    clearFavoriteState,

    isProductFavorited: (id: unknown) => products.statusById.get(toTrimmedId(id)) === true,
    isProductFavoriteKnown: (id: unknown) => products.statusById.has(toTrimmedId(id)),
    isProductFavoritePending: (id: unknown) => products.pendingIds.has(toTrimmedId(id)),
    isShopFavorited: (id: unknown) => shops.statusById.get(toTrimmedId(id)) === true,
    isShopFavoriteKnown: (id: unknown) => shops.statusById.has(toTrimmedId(id)),
    isShopFavoritePending: (id: unknown) =>
      shops.pendingIds.has(toTrimmedId(id)) || loadingShopStatusIds.has(toTrimmedId(id)),

    syncProductFavoriteStatus: (id: unknown, flag: unknown, token = syncToken) => sync(products, id, flag, token),
    syncShopFavoriteStatus: (id: unknown, flag: unknown, token = syncToken) => sync(shops, id, flag, token),
    commitProductFavoriteStatus: (id: unknown, flag: unknown) => commit(products, id, flag),
    commitShopFavoriteStatus: (id: unknown, flag: unknown) => commit(shops, id, flag),

    setProductFavoritePending: (id: unknown, on: boolean) => mark(products.pendingIds, id, on),
    setShopFavoritePending: (id: unknown, on: boolean) => mark(shops.pendingIds, id, on),
    setShopStatusLoading: (id: unknown, on: boolean) => mark(loadingShopStatusIds, id, on),
  }
})

forgetWithLogin(() => useFavoriteStore().clearFavoriteState())
