import { defineAsyncComponent } from 'vue'
import { fetchedLater } from '@/host/fetchedLater'
import { fetchQuietly } from '@/host/fetchQuietly'
import { firstScreen } from '@/host/firstPicture'

/**
 * What a buyer scrolls or taps to. Who comes from a link has picture, price and buttons before it; within the app it comes
 * ahead with the page's file.
 */
const story = firstScreen().then(() => fetchQuietly(() => import('./ProductStory.vue')))
const player = firstScreen().then(() => fetchQuietly(() => import('@/components/video/AppInlineVideo.vue')))

export const ProductStory = defineAsyncComponent(() => story)
export const ProductPlayer = defineAsyncComponent(() => player)
export const SkuSelectorPopup = fetchedLater(() => import('@/shared/cart/SkuSelectorPopup.vue'), { isLikely: true })
export const ProductCouponPopup = fetchedLater(() => import('./ProductCouponPopup.vue'), { isLikely: true })
export const ProductInfoPopup = fetchedLater(() => import('./ProductInfoPopup.vue'), { isLikely: true })
