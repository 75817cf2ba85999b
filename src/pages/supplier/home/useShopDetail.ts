import { withCdnDomains } from '@/base/media/qiniuDomains'
import { useAnswer } from '@/base/useAnswer'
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
  const {
    value: shopDetail,
    loading,
    failure: error,
    reload,
    reset,
  } = useAnswer(
    async (shopId: string): Promise<ShopDetail> => {
      if (!shopId) throw new Error('缺少店铺 ID')
      try {
        return await requestShopDetail(shopId)
      } catch (failure) {
        const shown = shopDetail.value?.id === shopId ? shopDetail.value : undefined
        const older = readCachedShopDetail(shopId, { allowStale: true }) ?? shown
        if (older) return older
        throw failure
      }
    },
    { logText: '[ShopDetail] 获取店铺详情失败:' },
  )

  /** undefined: it failed, or a newer load has taken its place */
  async function fetchShopDetail(value: unknown, { force = false } = {}): Promise<ShopDetail | undefined> {
    const shopId = toTrimmedId(value)
    const known = force ? undefined : readCachedShopDetail(shopId)
    if (!known) return reload(shopId)
    reset()
    return (shopDetail.value = known)
  }

  return { shopDetail, loading, error, fetchShopDetail }
}
