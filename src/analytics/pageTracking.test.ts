/*
 * Drives page and lifecycle tracking through a simulated phone and reads the outcome from the
 * stored queue. Before each test a new phone and freshly loaded modules replace the old ones, so
 * the current page and the remembered product sources never pass from one test to the next.
 * `phone.open` plays a whole navigation: interceptors, stack, interceptors again, then one turn of
 * the fake clock.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { names, Phone } from './testing'

let phone: Phone
let app: Awaited<ReturnType<Phone['openApp']>>

beforeEach(async () => {
  vi.useFakeTimers()
  phone = new Phone()
  phone.networkType = 'none' // the queue shows what was recorded
  phone.storage.setItem('analytics:consent_granted', true)
  app = await phone.openApp()
  app.installNavigationTracking('push')
})

const sources = () => phone.queued.filter((e) => e.event_name === 'page_view').map((e) => e.properties?.page_source)

test('each page is seen once and left with the time spent', async () => {
  app.trackAppShowStep()
  await phone.wait(2000)
  await phone.open('/pages/product/list?type=1')
  // The same full path gives the same key, so this opening adds nothing. The next one differs in
  // its query and counts as a new page, whose source is then its own path.
  await phone.open('/pages/product/list?type=1')
  await phone.open('/pages/product/list?type=2')
  expect(names(phone.queued)).toEqual([
    ...['app_show', 'page_view'],
    ...['page_leave', 'page_view'],
    ...['page_leave', 'page_view'],
  ])
  expect(phone.queued[2]?.properties).toEqual({ page_name: '/pages/home/index', duration_ms: 2000 })
  expect(sources()).toEqual(['app_launch', '/pages/home/index', '/pages/product/list'])
})

// Steps closer than 300 ms to the last accepted one are dropped. Accepted are the show at 0, the
// hide at 1100, the show at 2100 and the show at 3399; dropped are those at 100, the second at
// 1100, and the hide at 2399.
test('one step for each return to the app, however often it is reported', async () => {
  app.trackAppShowStep()
  await phone.wait(100)
  app.trackAppShowStep()
  await phone.wait(1000)
  app.trackAppHideStep()
  app.trackAppHideStep()
  await phone.wait(1000)
  app.trackAppShowStep()
  await phone.wait(299)
  app.trackAppHideStep() // too soon after the show: the page stays open
  await phone.wait(1000)
  app.trackAppShowStep()
  await phone.wait(0)
  // The last view has no `page_leave` before it: the dropped hide left the page current, and a
  // forced view of the same page sends no leave.
  expect(names(phone.queued)).toEqual([
    ...['app_show', 'page_view'],
    ...['page_leave', 'app_hide', 'session_end'],
    ...['app_show', 'page_view'],
    ...['app_show', 'page_view'],
  ])
  expect(sources()).toEqual(['app_launch', 'app_show', 'app_show'])
})

test("pages are counted after the phone's clock was set back", async () => {
  app.trackAppShowStep()
  await phone.wait(1000)
  app.trackAppHideStep()
  // An hour back makes the plain difference to the last step negative, which is below 300 and
  // would pass for a repeated step.
  vi.setSystemTime(Date.now() - 3_600_000)
  app.trackAppShowStep()
  await phone.wait(0)
  expect(sources()).toEqual(['app_launch', 'app_show'])
})

test('a product remembers the page that led to it last', async () => {
  expect(app.productPageSource('7')).toBe('app_launch')
  await phone.open('/pages/search/result?keyword=%E9%BB%84%E6%B2%B9')
  // The first `id` counts, decoded and without its space, so the source is kept under "7" and not
  // "8".
  await phone.open('/pages/product/detail?from=list&id=%207&id=8#top')
  expect(app.productPageSource('7')).toBe('/pages/search/result')
  await phone.open('/pages/home/index')
  await phone.open('/pages/product/detail?id=7')
  expect(app.productPageSource('7')).toBe('/pages/home/index')
  // An empty id does not match the product link, hence two clicks for three openings.
  await phone.open('/pages/product/detail?id=')
  expect(names(phone.queued).filter((name) => name === 'product_click')).toHaveLength(2)
})

// The first three rows lose single pairs by key, and what remains keeps its encoding; the other
// pages lose their whole query.
test.each([
  ['/pages/search/result?keyword=a&sort=sales', '/pages/search/result?sort=sales'],
  ['/pages/assistant/join-team-book?inviteCode=AB12', '/pages/assistant/join-team-book'],
  ['/pages/x?id=7&access_token=t&contactPhone=1&name=%E4%B8%80', '/pages/x?id=7&name=%E4%B8%80'],
  ['/pages/chat-web-view/index?src=x%3Ftoken%3Da.b.c', '/pages/chat-web-view/index'],
  ['/pages/media/preview?kind=image&source=https%3A%2F%2Foss%3FSignature%3Ds', '/pages/media/preview'],
  ['/pages/location/picker?longitude=120.1', '/pages/location/picker'],
  ['/pages/login/index?redirect=%2Fpages%2Forder%2Flist', '/pages/login/index'],
])('%s is recorded as %s', async (url, recorded) => {
  await phone.open(url)
  expect(phone.queued[0]?.page_path).toBe(recorded)
})
