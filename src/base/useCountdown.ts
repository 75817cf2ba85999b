/*
 * Turns a deadline into days, hours, minutes, seconds and a text. Each tick reckons `remaining`
 * anew from the clock, so a late or skipped tick adds no error, and all that is returned derives
 * from it. A new target or a page that shows again goes through `start`; hiding the page, reaching
 * the deadline or ending the scope stops the timer.
 */
import { computed, onScopeDispose, ref, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { every } from '@/host/clock'
import { onPageHide, onPageShow } from '@/host/pages'
import { pad2, parseDate } from './format'
import { serverTime } from './request/serverTime'

/** ms or a date text; what can't be read has passed. */
export type CountdownTarget = number | string | null | undefined

const SECOND = 1000
const DAY = 86_400

function instantOf(target: CountdownTarget): number {
  // `Number(null)` is 0 and `Number(undefined)` is NaN; both end as 0, an instant long past.
  const instant = typeof target === 'string' ? parseDate(target).getTime() : Number(target)
  return Number.isFinite(instant) ? instant : 0
}

/** Counts down once a second while its page shows. `clock` is the one that the target is measured on. */
export function useCountdown(target: MaybeRefOrGetter<CountdownTarget>, clock = serverTime) {
  const remaining = ref(0)
  const seconds = computed(() => Math.floor(remaining.value / SECOND))
  // Looks at the ms, not at `seconds`: with 500 ms left the text is 00:00:00, yet the countdown
  // goes on.
  const isFinished = computed(() => remaining.value <= 0)
  const days = computed(() => Math.floor(seconds.value / DAY))
  const parts = computed(() => ({
    hours: Math.floor((seconds.value % DAY) / 3600),
    minutes: Math.floor((seconds.value % 3600) / 60),
    seconds: seconds.value % 60,
  }))
  const formattedTime = computed(() => {
    // Relies on the order of the keys in `parts`.
    const time = Object.values(parts.value).map(pad2).join(':')
    return days.value > 0 ? `${days.value}天 ${time}` : time
  })

  // These two must stand above the watch, which calls `start` at once.
  let isCovered = false
  let stopTimer = () => {}
  function tick(): void {
    remaining.value = Math.max(0, instantOf(toValue(target)) - clock())
    if (isFinished.value) stopTimer()
  }
  function start(): void {
    // Ends the former timer first, so that no two ever tick together.
    stopTimer()
    tick()
    if (!isFinished.value && !isCovered) stopTimer = every(SECOND, tick)
  }

  watch(() => toValue(target), start, { immediate: true })
  onPageShow(() => {
    isCovered = false
    start()
  })
  onPageHide(() => {
    isCovered = true
    stopTimer()
  })
  onScopeDispose(() => stopTimer())

  return {
    days,
    hours: computed(() => parts.value.hours),
    minutes: computed(() => parts.value.minutes),
    seconds: computed(() => parts.value.seconds),
    isFinished,
    formattedTime,
  }
}
