/*
 * Loads the banners of one ad slot and derives what to draw from them. `load` replaces `banners`;
 * `pictures` follows from these and the keys of failed images, and `ratio` from the first picture
 * left. Each call of `useAdSlotBanner` has its own state. Callers start with `initialize`, use
 * `refresh` to load again and report a broken image with `dropPicture`.
 */
import { computed, ref, shallowRef } from 'vue'
import { resolveCdnUrl } from '@/base/media/cdn'
import { isValidPagePath, type PageQuery } from '@/base/pagePath'
import { log } from '@/host/log'
import { requestBanners } from './adSlot'
import type { AdBanner } from './cms'

export interface AdPicture {
  key: string
  url: string
  banner: AdBanner
}

/** The page that a banner leads to, if it leads to one. */
export function resolveBannerJump(banner: AdBanner): { path: string; query?: PageQuery } | undefined {
  const target = banner.jumpTarget.trim()
  if (banner.jumpType === 1) {
    // The product id wins over the jump target: `spuId` "7" with target "8" opens product 7, and 8
    // is used only when `spuId` is blank.
    const id = banner.spuId.trim() || target
    return id ? { path: '/pages/product/detail', query: { id } } : undefined
  }
  return banner.jumpType === 5 && isValidPagePath(target) ? { path: target } : undefined
}

export function useAdSlotBanner(slotCode: string) {
  // Being shallow, it reacts only to a new array, so assign one instead of changing the old one in
  // place.
  const banners = shallowRef<AdBanner[]>([])
  const initialized = ref(false)
  const loading = ref(false)
  const error = ref<unknown>()
  const failedPictures = ref(new Set<string>())

  async function load(): Promise<void> {
    loading.value = true
    error.value = undefined
    try {
      banners.value = await requestBanners(slotCode)
    } catch (failure) {
      banners.value = []
      error.value = failure
      log('error', `[AdSlotBanner] 获取广告位 ${slotCode} 失败:`, failure)
    } finally {
      // Set after a failure too, so `initialize` does not try again; only `refresh` does.
      initialized.value = true
      loading.value = false
    }
  }

  const pictures = computed((): AdPicture[] => {
    const all = banners.value.map((banner, i) => {
      const image = banner.bannerImage.trim()
      // The index stands in for an empty id. With the image in the key, as in "0:a.png", a banner
      // that gets a new image is not hidden by the failure of its old one.
      return { key: `${banner.id || i}:${image}`, url: resolveCdnUrl(image), banner }
    })
    // Failed pictures go before the cut to one, so the next picture takes over when a single one
    // fails.
    const left = all.filter(({ key, url }) => url && !failedPictures.value.has(key))
    return left[0]?.banner.displayForm === 1 ? left.slice(0, 1) : left
  })

  /** Height in parts of the width. */
  const ratio = computed(() => {
    const { widthPx = 0, heightPx = 0 } = pictures.value[0]?.banner ?? {}
    // 1000 by 250 gives 0.25; if either size is 0, the ratio is 0.4, which also avoids dividing by
    // zero.
    return widthPx > 0 && heightPx > 0 ? heightPx / widthPx : 0.4
  })

  return {
    banners,
    initialized,
    loading,
    error,
    pictures,
    ratio,
    initialize: async () => {
      if (!initialized.value) await load()
    },
    /** The old pictures stay until the new ones are known, so that the page does not jump. */
    async refresh() {
      failedPictures.value.clear()
      await load()
    },
    dropPicture: (key: string) => void failedPictures.value.add(key),
  }
}
