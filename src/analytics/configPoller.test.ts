/*
 * Checks how the poller times its questions and what the answers do to the recording. The first
 * tests give a bare poller their own functions; the later ones open the whole app on a simulated
 * phone. Timers are fake, so an hour passes at once.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createRuntimeConfigPoller, readRuntimeConfig } from './configPoller'
import { names, Phone } from './testing'

beforeEach(() => void vi.useFakeTimers())

// Intervals are held between 30 s and 3600 s and cut to whole seconds; what is no number becomes
// 60 s.
test.each([
  [10, 30],
  [7200, 3600],
  [45.9, 45],
  ['abc', 60],
  [undefined, 60],
])('an interval of %s asks again after %i s', async (pollIntervalSeconds, seconds) => {
  const fetchConfig = vi.fn(async () => readRuntimeConfig({ enabled: true, pollIntervalSeconds }))
  createRuntimeConfigPoller({ fetchConfig, applyConfig() {} }).start()
  await vi.advanceTimersByTimeAsync(seconds * 1000 - 1)
  expect(fetchConfig).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(1)
  expect(fetchConfig).toHaveBeenCalledTimes(2)
})

test('one question at a time; after a stop its answer still counts but none follows', async () => {
  let answer: (config: object) => void = () => {}
  const fetchConfig = vi.fn(() => new Promise<object>((resolve) => (answer = resolve)))
  const applyConfig = vi.fn()
  const poller = createRuntimeConfigPoller({ fetchConfig, applyConfig })
  poller.start()
  // The first question is still open, so this second start must not ask again.
  poller.start()
  poller.stop()
  answer({ enabled: false })
  // As long as the longest interval, so a poll that survived the stop would show.
  await vi.advanceTimersByTimeAsync(3600_000)
  expect(fetchConfig).toHaveBeenCalledTimes(1)
  expect(applyConfig).toHaveBeenCalledWith({ enabled: false })
})

test('the collector switches the recording off and on, also for the next start', async () => {
  const phone = new Phone()
  phone.config = { enabled: 0, pollIntervalSeconds: 30 }
  phone.storage.setItem('analytics:consent_granted', true)
  let app = await phone.openApp()
  app.analytics.track('lost')
  app.startAnalyticsConfigPolling()
  await phone.wait(0)
  // 0 switches off just as false does, and the event tracked before the answer is gone from the
  // queue too.
  expect(phone.queued).toEqual([])

  phone.config = { enabled: false }
  await phone.wait(30_000)
  app = await phone.openApp()
  // The new start has not asked yet, so the earlier switch-off must have been remembered.
  app.analytics.track('not_recorded')
  // A text such as 'yes' switches the recording on again.
  phone.config = { enabled: 'yes' }
  app.startAnalyticsConfigPolling()
  await phone.wait(0)
  app.analytics.track('recorded')
  await phone.wait(10_000)
  expect(names(phone.received)).toEqual(['recorded'])
})

test('an answer that is no configuration changes nothing', async () => {
  const phone = new Phone()
  // A network's login page can arrive in place of the answer; it must not switch the recording
  // off.
  phone.config = '<html>请登录此网络</html>'
  phone.storage.setItem('analytics:consent_granted', true)
  const app = await phone.openApp()
  app.analytics.track('kept')
  app.startAnalyticsConfigPolling()
  await phone.wait(0)
  expect(names(phone.queued)).toEqual(['kept'])
})
