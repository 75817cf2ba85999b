import { ref, watch } from 'vue'
import { onPageHide, onPageShow } from '@/host/pages'
import { invalidateEveryPage } from './refreshGate'

const renewals = ref(0)

/** What pages show may be older than what the server has by now. The others load anew on their next show. */
export function renewPageInSight(): void {
  invalidateEveryPage()
  renewals.value++
}

/**
 * In a page's setup. The buyer has asked for nothing: `renew` shows no loading, tells no failure and leaves alone what he
 * is typing.
 */
export function onRenewal(renew: () => unknown): void {
  let isInSight = true
  onPageShow(() => (isInSight = true))
  onPageHide(() => (isInSight = false))
  watch(renewals, () => isInSight && void renew())
}
