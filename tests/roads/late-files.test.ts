/*
 * Browser tests for files the app fetches only after its start: each test makes such a file fail,
 * hang or stay away and then checks what the buyer sees. The first four run in a page from
 * `openRoad`, where a route handler reads flags or sets that change while the test goes on. The
 * last two start a sandbox and a server of their own, whose `lost` option matches the URLs
 * concerned, and drive the page through `openIphone`; they are skipped where `findWebKit` finds
 * nothing.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { serveApp, startSandbox } from '../../sandbox/serve'
import { testedApp } from '../../scripts/build.mjs'
import { startFiles } from '../../scripts/startSize.mjs'
import { findWebKit } from '../../scripts/webkit.mjs'
import { before, openIphone } from './iphone'
import { loggedIn, storedLogin } from './phone'
import { openRoad } from './road'

test('a start that loses each late file once misses nothing in the end', async () => {
  const { page, open, control } = await openRoad({ buyer: 'demo', start: '/pages/search/index' })
  await page.context().grantPermissions(['geolocation'])
  await page.context().setGeolocation({ latitude: 30.27, longitude: 120.15 })
  for (const position of [1, 2]) await control('splash.set', { position, on: false })
  await control('version.offer', { forceUpdate: true })

  await page.waitForLoadState('networkidle') // what the search page still waits for, the next start never asks for
  const first = startFiles(testedApp)
  const lost = new Set<string>()
  const missing = new Set<string>()
  await page.route('**/assets/*.{js,css}', async (route) => {
    const { pathname } = new URL(route.request().url())
    // Only the first request for a file is lost, and only if the file is not among the start
    // files. `first` is asked without the leading slash, `lost` with it.
    const isLost = !first.has(pathname.slice(1)) && !lost.has(pathname)
    if (isLost) lost.add(pathname)
    // `missing` holds what was lost and has not been asked for again: the first request adds the
    // path, the second takes it out. For a start file the delete changes nothing, as it was never
    // added.
    missing[isLost ? 'add' : 'delete'](pathname)
    await (isLost ? route.abort() : route.continue())
  })
  await open('/?p=77')
  await page.getByText('版本过低，请立即更新').waitFor()
  await page.getByText('凤起路与延安路交叉口').waitFor()
  await page.locator('.banner img').first().waitFor()
  // Second requests may still be under way when the banner shows, hence the polling. Comparing
  // with an empty list names the leftover paths when it fails.
  await vi.waitFor(() => expect([...missing]).toEqual([]), { timeout: 15_000, interval: 200 })
  // Without this the test could pass with nothing lost, since `missing` would be empty then too.
  expect(lost.size).toBeGreaterThan(10)

  const names = (control('analytics.list') as { event_name: string }[]).map((event) => event.event_name)
  expect(names.filter((name) => name.startsWith('app_'))).toEqual(['app_launch', 'app_show'])
})

// The columns after the title are the page to start from, the text to tap, the file to lose and
// the text that proves the thing has opened.
test.each([
  ['a popup', 'pages/search/result?keyword=面粉', '筛选', /FilterPopup/, '价格区间'],
  ['a chooser', 'pages/user/profile', '性别', /Wheels/, '选择性别'],
])('%s whose file is lost is offered again, as often as the buyer wants it', async (_, start, name, file, opened) => {
  const { page, open } = await openRoad({ buyer: 'demo' })
  await page.context().grantPermissions(['geolocation']) // or the app has a word to say about it
  // The route handler reads both flags at each request, so flipping them changes the network in
  // mid-test: not lost gives the real file, lost alone an aborted request, and lost with a new
  // release an HTML document where a script was asked for.
  let isLost = true
  let isNewRelease = false
  await page.route(file, (route) => {
    if (!isLost) return route.continue()
    return isNewRelease ? route.fulfill({ contentType: 'text/html', body: '<!doctype html>' }) : route.abort()
  })
  await open(start)
  const wanted = page.getByText(name, { exact: true }).first()
  const offer = page.getByText('打开失败，请重试')
  const retry = page.getByRole('button', { name: '重试' })
  // Two rounds, because the offer has to come again after it was dismissed, not just the first
  // time.
  for (let tap = 1; tap <= 2; tap++) {
    await wanted.tap()
    await offer.waitFor()
    await page.touchscreen.tap(187, 4) // nothing else lies there
    await offer.waitFor({ state: 'detached' })
  }
  await wanted.tap()
  await offer.waitFor()
  isLost = false
  await retry.tap()
  await page.getByText(opened).waitFor()

  isLost = true
  isNewRelease = true
  await open(start)
  // A property of `window` lives as long as its document. When `old` is gone, the retry has loaded
  // the page anew, and only then may the file be had again.
  await page.evaluate(() => Object.assign(window, { old: true }))
  await wanted.tap()
  await retry.tap()
  await page.waitForFunction(() => !('old' in window))
  isLost = false
  await wanted.tap()
  await page.getByText(opened).waitFor()
})

test('a file whose connection has died comes over another one, and the tap counts', async () => {
  const { page, open } = await openRoad()
  await page.context().grantPermissions(['geolocation']) // or the app has a word to say about it
  await open('pages/search/result?keyword=面粉')
  let isDead = true
  // The first request is neither continued, answered nor aborted, so it hangs without an error.
  // The flag falls at once, so the popup can open only if the app asks a second time without being
  // told of a failure.
  await page.route(/FilterPopup.*js/, (route) => {
    if (!isDead) return route.continue()
    isDead = false
  })
  await page.getByText('筛选', { exact: true }).first().tap()
  await page.getByText('价格区间').waitFor()
  expect(await page.getByText('打开失败，请重试').count()).toBe(0)
})

test('the chat counts as loading until its own script has come', async () => {
  const { page } = await openRoad({ buyer: 'demo', start: 'pages/user/index' })
  let bring = () => {}
  // The executor runs at once, so `bring` is already the real resolver when the route is set up.
  // The script is held until it is called.
  const isWanted = new Promise<void>((resolve) => (bring = resolve))
  await page.route(/chat\/main/, (route) => isWanted.then(() => route.continue()))
  await page.getByText('联系客服').tap()
  await page.frameLocator('iframe').locator('#chat').waitFor({ state: 'attached' })
  await page.waitForTimeout(2000)
  expect(await page.getByText('正在连接客服').isVisible()).toBe(true)
  bring()
  await page.frameLocator('iframe').getByText('企业认证需要多久').waitFor()
  expect(await page.getByText('正在连接客服').count()).toBe(0)
})

test.skipIf(!findWebKit())("late files come in an iPhone's engine too, which remembers what was lost", async () => {
  const sandbox = await startSandbox()
  onTestFinished(() => sandbox.close())
  const served = await serveApp({ sandbox, before, lost: /(FilterPopup|chat\/main).*js/ })
  onTestFinished(() => served.close())
  const phone = await openIphone()
  await phone.go(`${served.url}pages/search/result?keyword=面粉`)
  await phone.tap('筛选')
  await phone.find('价格区间')

  // `localStorage` belongs to an origin, so a page of the served app has to be open before the
  // login can be put there.
  await phone.run(
    'for (const { name, value } of arguments[0]) localStorage.setItem(name, value)',
    storedLogin(await loggedIn(sandbox, 'demo')),
  )
  await phone.go(`${served.url}pages/user/index`)
  await phone.tap('联系客服')
  await phone.intoFrame()
  await phone.find('在这里输入您的消息')
})

test.skipIf(!findWebKit())('an iPhone that comes back by a link gets over a lost style', async () => {
  const sandbox = await startSandbox()
  onTestFinished(() => sandbox.close())
  let isBack = false
  // A plain object with a `test` method can read `isBack` at each request, which a regular
  // expression could not. The first visit thus gets its style, and the second one meets the loss.
  const served = await serveApp({ sandbox, before, lost: { test: (url) => isBack && /shared-.*css/.test(url) } })
  onTestFinished(() => served.close())
  const phone = await openIphone()
  await phone.go(`${served.url}pages/category/index`)
  await phone.find('高筋面粉')
  isBack = true
  await phone.go(`${served.url}pages/category/index`)
  await phone.find('高筋面粉')
})
