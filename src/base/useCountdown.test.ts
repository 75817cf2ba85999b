/*
 * Checks the countdown on a fake clock, with page events that the tests fire themselves. The
 * replaced host puts the hook's show and hide handlers into `page`, and the number of pending
 * timers tells whether it still ticks.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { replaceHost } from '@/host/testing'
import { useCountdown, type CountdownTarget } from './useCountdown'

let page: { show(): void; hide(): void }
let undo = () => {}
let scope = effectScope()

beforeEach(() => {
  scope = effectScope()
  // Months count from 0, so this is 1 May, 10:00, the instant from which the dates below are
  // reckoned.
  vi.useFakeTimers({ now: new Date(2024, 4, 1, 10) })
  page = { show: () => {}, hide: () => {} }
  undo = replaceHost({
    pages: { onPageShow: (fn) => void (page.show = fn), onPageHide: (fn) => void (page.hide = fn) },
  })
})
afterEach(() => {
  undo()
  vi.useRealTimers()
})
/**
 * The scope stands in for a component: stopping it runs the hook's cleanup.
 */
const countdown = (target: Parameters<typeof useCountdown>[0]) => {
  const hook = scope.run(() => useCountdown(target))
  if (!hook) throw new Error('The scope has ended')
  return hook
}

test.each<[CountdownTarget, string, boolean]>([
  ['2024-05-02 11:01:01', '1天 01:01:01', false],
  ['2024-05-01 10:00:09', '00:00:09', false],
  ['2024-05-01 09:00:00', '00:00:00', true],
  ['soon', '00:00:00', true],
  [null, '00:00:00', true],
])('until %s: %s', (target, text, isFinished) => {
  const hook = countdown(target)
  expect([hook.formattedTime.value, hook.isFinished.value]).toEqual([text, isFinished])
})

test('it ends at the first tick after the deadline, and a new deadline starts it again', async () => {
  // 1500 ms show as 1 second. After one tick 500 ms are left, which show as 0 but have not ended;
  // the second tick passes the deadline and stops the timer.
  const target = ref(Date.now() + 1500)
  const { formattedTime, isFinished } = countdown(target)
  expect(formattedTime.value).toBe('00:00:01')
  vi.advanceTimersByTime(1000)
  expect([formattedTime.value, isFinished.value]).toEqual(['00:00:00', false])
  vi.advanceTimersByTime(1000)
  expect([isFinished.value, vi.getTimerCount()]).toEqual([true, 0])

  target.value = Date.now() + 5000
  // The watcher of the target runs in the next flush, not at the assignment.
  await nextTick()
  expect([formattedTime.value, vi.getTimerCount()]).toEqual(['00:00:05', 1])
  scope.stop()
  expect(vi.getTimerCount()).toBe(0)
})

test('a covered page does not tick, and is up to date when it shows again', () => {
  const { formattedTime } = countdown(Date.now() + 60_000)
  page.hide()
  expect(vi.getTimerCount()).toBe(0)
  vi.advanceTimersByTime(20_000)
  page.show()
  expect([formattedTime.value, vi.getTimerCount()]).toEqual(['00:00:40', 1])
})
