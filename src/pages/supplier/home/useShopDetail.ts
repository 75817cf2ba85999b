import { ref, shallowRef } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { withCdnDomains } from '@/base/media/qiniuDomains'
import { toTrimmedId } from '@/base/values'
import { cacheShopDetail, readCachedShopDetail } from '@/shared/shop/shopCaches'
import { getShopDetail, type ShopDetail } from '@/shared/shop/shops'

const shopDetailRequests = new Map<string, Promise<ShopDetail>>()

/** Pages that ask for the same shop share the answer. */
function requestShopDetail(shopId: string): Promise<ShopDetail> {
  const running = shopDetailRequests.get(shopId)
  if (running) return running
  const request = withCdnDomains(getShopDetail(shopId))
    .then((detail) => {
      cacheShopDetail(shopId, detail)
      return detail
    })
    .finally(() => shopDetailRequests.delete(shopId))
  shopDetailRequests.set(shopId, request)
  return request
}

/** The record of a page's shop. One that was loaded within five minutes is there at once. */
export function useShopDetail() {
  const shopDetail = shallowRef<ShopDetail>()
  const loading = ref(false)
  const error = shallowRef<unknown>()
  const loads = newestWins()

  /** undefined: it failed, or a newer load has taken its place */
  async function fetchShopDetail(value: unknown, { force = false } = {}): Promise<ShopDetail | undefined> {
    const isNewest = loads.start()
    error.value = undefined
    const shopId = toTrimmedId(value)
    if (!shopId) {
      shopDetail.value = undefined
      error.value = new Error('缺少店铺 ID')
      return undefined
    }
    const known = force ? undefined : readCachedShopDetail(shopId)
    if (known) {
      loading.value = false
      return (shopDetail.value = known)
    }
    loading.value = true
    try {
      const detail = await requestShopDetail(shopId)
      return isNewest() ? (shopDetail.value = detail) : undefined
    } catch (failure) {
      if (!isNewest()) return undefined
      const shown = shopDetail.value?.id === shopId ? shopDetail.value : undefined
      const older = readCachedShopDetail(shopId, { allowStale: true }) ?? shown
      if (!older) error.value = failure
      else shopDetail.value = older
      return older
    } finally {
      if (isNewest()) loading.value = false
    }
  }

  return { shopDetail, loading, error, fetchShopDetail }
}
