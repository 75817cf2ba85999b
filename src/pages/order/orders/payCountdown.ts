import { onScopeDispose, ref } from 'vue'
import { pad2 } from '@/base/format'
import { every, now } from '@/host/clock'
import { onPageHide, onPageShow } from '@/host/pages'
import type { BuyerOrder } from '@/shared/order/orders'

/** When the time to pay ends; undefined when the server set none. `receivedAt` is when the order came. */
export function payDeadlineOf({ payRemainingSeconds }: BuyerOrder, receivedAt: number): number | undefined {
  return payRemainingSeconds === undefined ? undefined : receivedAt + Math.max(0, payRemainingSeconds) * 1000
}

export const secondsUntil = (deadline: number, time: number): number => Math.max(0, Math.ceil((deadline - time) / 1000))

/** Minutes and seconds, also from an hour upwards. */
export const formatPayCountdown = (seconds: number): string =>
  `${pad2(Math.floor(seconds / 60))}:${pad2(Math.floor(seconds % 60))}`

/** The time, moving on once a second while the page shows. */
export function useSeconds() {
  const time = ref(now())
  let stop = () => {}
  const tick = () => (time.value = now())
  onPageShow(() => {
    stop()
    tick()
    stop = every(1000, tick)
  })
  onPageHide(() => stop())
  onScopeDispose(() => stop())
  return time
}
