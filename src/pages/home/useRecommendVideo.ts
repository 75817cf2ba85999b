import { ref } from 'vue'
import { after } from '@/host/clock'
import { measureAll, systemInfo } from '@/host/system'

/** ms that a video stays in view before it plays: a feed that flies past starts none */
const SETTLE_TIME = 180
const ANCHOR = 'recommend-video-card-'

/** Of the product videos in view only the uppermost one plays. A video is known by its place in the feed. */
export function useRecommendVideo({ isPageVisible }: { isPageVisible: () => boolean }) {
  const activeOrder = ref<number>()
  let pendingOrder: number | undefined
  let cancelPending = () => {}

  function setPending(order: number | undefined): void {
    cancelPending()
    pendingOrder = order
    if (order === undefined) return
    cancelPending = after(SETTLE_TIME, () => {
      activeOrder.value = order
      pendingOrder = undefined
    })
  }

  async function measureVideoCards(): Promise<void> {
    const cards = await measureAll(`[id^="${ANCHOR}"]`)
    if (!isPageVisible()) return
    const { windowHeight } = systemInfo()
    const orders = cards
      .filter(({ top }) => top >= 0 && top < windowHeight)
      .map(({ id }) => Number(id.slice(ANCHOR.length)))
    const candidate = orders.length ? Math.min(...orders) : undefined

    if (activeOrder.value !== undefined && !orders.includes(activeOrder.value)) activeOrder.value = undefined
    if (candidate === activeOrder.value) setPending(undefined)
    else if (candidate !== pendingOrder) setPending(candidate)
  }

  return {
    activeOrder,
    measureVideoCards,
    videoAnchorId: (order: number): string => ANCHOR + order,
    stopVideos(): void {
      setPending(undefined)
      activeOrder.value = undefined
    },
  }
}
