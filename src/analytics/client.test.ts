/*
 * Drives the analytics client through a simulated phone on fake timers and checks when events are
 * sent, kept or dropped. Each test starts with a new `Phone` that has already consented, opens the
 * app on it and takes the app's client. `phone.queued` holds the events still waiting,
 * `phone.received` those the collector took; tests set its answers and the network type.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { AnalyticsClient } from './client'
import { names, Phone } from './testing'

let phone: Phone
let client: AnalyticsClient

beforeEach(async () => {
  vi.useFakeTimers()
  phone = new Phone()
  // Must come before the app is opened, as `getAnalytics()` gives no client without it.
  phone.storage.setItem('analytics:consent_granted', true)
  const app = await phone.openApp()
  client = app.getAnalytics() as AnalyticsClient
})

const track = (count: number) => {
  for (let i = 0; i < count; i++) client.track(`event_${i}`)
}

// The batch size is 10 and the timer ticks every 10 s: nine events still wait at 9999 ms, and the
// tenth sends them at once.
test('ten events make a batch, fewer wait for the timer', async () => {
  track(9)
  await phone.wait(9999)
  expect(phone.requests).toHaveLength(0)
  track(1)
  await phone.wait(0)
  expect(phone.received).toHaveLength(10)
  expect(phone.queued).toEqual([])
  track(1)
  await phone.wait(10_000)
  expect(phone.received).toHaveLength(11)
})

// 429, 5xx and silence are tried again, three attempts in all; another 4xx or a redirect drops the
// event at the first.
test.each([
  { answers: [429], attempts: 2, received: 1 },
  { answers: ['silent', 503], attempts: 3, received: 1 },
  { answers: [500, 500, 500], attempts: 3, received: 0 },
  { answers: [404], attempts: 1, received: 0 },
  { answers: [302], attempts: 1, received: 0 },
] as const)('a collector that answers $answers', async ({ answers, attempts, received }) => {
  phone.answers = [...answers]
  track(1)
  // Long enough for the first tick at 10 s and the rests of 5 s and 30 s before the second and
  // third attempts.
  await phone.wait(120_000)
  expect([phone.requests.length, phone.received.length]).toEqual([attempts, received])
  expect(phone.queued).toEqual([])
})

test('a failed batch rests for five seconds while newer events pass', async () => {
  phone.answers = [429]
  client.track('first', {}, { flush: true })
  // One millisecond short of the first retry delay, so the next flush must pass over the resting
  // event.
  await phone.wait(4999)
  client.track('second', {}, { flush: true })
  await phone.wait(0)
  expect(names(phone.received)).toEqual(['second'])
  expect(names(phone.queued)).toEqual(['first'])
})

test('events cleared while they are under way do not come back', async () => {
  phone.answers = [503]
  track(10)
  // Empties the queue just as the collector answers 503. That status would normally put the batch
  // back, but the raised generation prevents it.
  vi.spyOn(phone.answers, 'shift').mockImplementation(() => {
    client.clearPendingEvents()
    return 503
  })
  await phone.wait(0)
  expect(phone.requests).toHaveLength(1)
  expect(phone.queued).toEqual([])
})

test('a full queue keeps the newest events, and none for longer than a week', async () => {
  phone.networkType = 'none'
  track(201)
  expect(phone.queued).toHaveLength(200)
  // The queue holds 200, so the 201st event pushes out `event_0`.
  expect(phone.queued[0]?.event_name).toBe('event_1')
  // One millisecond past the greatest age of an event.
  vi.setSystemTime(Date.now() + 7 * 24 * 3600_000 + 1)
  phone.networkType = 'wifi'
  track(1)
  await phone.wait(60_000)
  // The long pause has ended the session too, hence the first two names. `event_0` is the new
  // event here, since the helper counts from 0 on each call.
  expect(names(phone.received)).toEqual(['session_end', 'session_start', 'event_0'])
})

test('switched off it records and sends nothing, and keeps what it has', async () => {
  track(1)
  client.disable()
  track(20)
  await phone.wait(60_000)
  expect(phone.requests).toHaveLength(0)
  expect(phone.queued).toHaveLength(1)
})

test('a consent that is taken back empties the queue', () => {
  track(1)
  client.setConsent(false)
  track(1)
  expect(phone.queued).toEqual([])
})

// Exactly 30 minutes of silence keeps the session, one millisecond more ends it. `session_end`
// must still carry the old id and `session_start` the new one.
test('half an hour without events ends a session', async () => {
  client.track('before')
  vi.setSystemTime(Date.now() + 1800_000)
  client.track('same_session')
  vi.setSystemTime(Date.now() + 1800_001)
  client.track('after')
  const [first, ...later] = phone.queued.map(({ event_name, session_id }) => [event_name, session_id])
  const oldSession = first?.[1]
  const newSession = later.at(-1)?.[1]
  expect(newSession).not.toBe(oldSession)
  expect(later).toEqual([
    ['same_session', oldSession],
    ['session_end', oldSession],
    ['session_start', newSession],
    ['after', newSession],
  ])
})

test('an event names the buyer until the logout', () => {
  client.identify('42', { user_type: 2, phone: '13800138000' })
  client.track('shared', { sku_id: '1' })
  client.logout()
  client.track('alone')
  const [shared, logout, alone] = phone.queued
  expect(shared).toMatchObject({ login_id: '42', is_login: true, properties: { user_type: 2, sku_id: '1' } })
  expect(shared?.properties).not.toHaveProperty('phone')
  // The logout itself still names the buyer, because it is recorded before the identity is
  // cleared.
  expect(logout).toMatchObject({ event_name: 'logout', login_id: '42' })
  expect(alone).toMatchObject({ is_login: false, anonymous_id: shared?.anonymous_id, login_id: undefined })
})

test('an event has at most 8192 bytes', () => {
  client.track('probe', { text: '' })
  // The empty probe shows what everything around the text costs; the rest of the 8192 bytes is
  // room for it.
  const room = 8192 - new TextEncoder().encode(JSON.stringify(phone.queued[0])).length
  // The character takes 3 bytes in UTF-8, so this many just fit, and one more goes over the limit
  // and is dropped.
  client.track('probe', { text: '酥'.repeat(Math.floor(room / 3)) })
  client.track('probe', { text: '酥'.repeat(Math.floor(room / 3) + 1) })
  expect(phone.queued).toHaveLength(2)
})

test('a blocked storage stops neither the page nor the sending', async () => {
  const { replaceHost } = await import('@/host/testing')
  replaceHost({
    storage: {
      setItem() {
        throw new Error('full')
      },
    },
  })
  track(10)
  await phone.wait(0)
  expect(phone.received).toHaveLength(10)
})
