/*
 * Takes one feed through three layouts on fake timers, in a window 800 high, to check when a video
 * starts and stops.
 */
import { expect, test, vi } from 'vitest'
import type { ElementBox, SystemInfo } from '@/host/system'
import { replaceHost } from '@/host/testing'
import { useRecommendVideo } from './useRecommendVideo'

test('of the videos in view the uppermost plays once the feed rests, and stops when it leaves', async () => {
  vi.useFakeTimers()
  let tops: Record<number, number> = { 3: 100, 6: 500, 9: 900 }
  const undo = replaceHost({
    system: {
      systemInfo: () => ({ windowHeight: 800 }) as SystemInfo,
      measureAll: async () =>
        Object.entries(tops).map(([order, top]) => ({ id: `recommend-video-card-${order}`, top }) as ElementBox),
    },
  })
  const { activeOrder, measureVideoCards, stopVideos } = useRecommendVideo({ isPageVisible: () => true })
  await measureVideoCards()
  vi.advanceTimersByTime(100)
  await measureVideoCards() // still the same one: its time goes on
  // 100 and 80 make up the 180 ms that a video has to stay; a wait begun anew at the second look
  // would not be over yet.
  vi.advanceTimersByTime(80)
  expect(activeOrder.value).toBe(3)

  tops = { 3: -20, 6: 380, 9: 780 }
  await measureVideoCards()
  expect(activeOrder.value).toBeUndefined()
  vi.advanceTimersByTime(180)
  expect(activeOrder.value).toBe(6)

  tops = { 6: -20, 9: 380 }
  await measureVideoCards()
  // Card 9 is still waiting for its turn here, and stopping has to cancel that too.
  stopVideos()
  vi.advanceTimersByTime(180)
  expect(activeOrder.value).toBeUndefined()
  undo()
  vi.useRealTimers()
})
