/*
 * Checks how the built app starts: without trouble, without its first script, in an old engine,
 * from a link, and under the document's content policy. Since openRoad has already opened the app
 * once, most tests set their routes and listeners afterwards and then open it again, and only that
 * second start is judged. The last test needs no browser and measures the size of what the start
 * loads.
 */
import { expect, test } from 'vitest'
import { onSale } from '../../sandbox/families/catalog'
import { testedApp } from '../../scripts/build.mjs'
import { startSize } from '../../scripts/startSize.mjs'
import { openRoad } from './road'

test('the app opens on its home page without an error', async () => {
  const { page, errors } = await openRoad()
  await page.waitForURL('**/pages/home/index')
  expect(errors).toEqual([])
})

test('a start whose first script does not arrive offers another one after a while', async () => {
  const { page, open } = await openRoad()
  await page.route('**/assets/index-*.js', (route) => route.abort())
  await open('')
  const retry = page.getByText('网络不佳？点此重试')
  // isVisible answers at once without waiting, so this catches the page before the offer is due.
  expect(await retry.isVisible()).toBe(false)
  // The offer appears by way of an animation, and finishing it saves the test the wait.
  await page.evaluate(() => document.getAnimations().forEach((wait) => wait.finish()))
  // The script has to be let through before the tap, or the new start would fail like the first.
  await page.unroute('**/assets/index-*.js')
  await retry.tap()
  await page.locator('.host-page').waitFor()
  expect(await retry.count()).toBe(0)
})

test('an engine that is too old for the app says what to update', async () => {
  const { page, open } = await openRoad()
  // The advice is generated content of ::after and not text in the document, so it is read from
  // the computed style, which says `none` where there is nothing.
  const advice = () =>
    page.locator('.host-launch').evaluate((launch) => getComputedStyle(launch, '::after').content.slice(0, 40))
  // `a ??? b` is a syntax error in any engine, so the scripts arrive but cannot run.
  await page.route('**/assets/*.js', (route) => route.fulfill({ contentType: 'text/javascript', body: 'a ??? b' }))
  await open('')
  // Broken scripts alone must not blame the engine: this one passes the document's check, so
  // nothing is advised.
  expect(await advice()).toBe('none')

  // The pattern takes addresses that end in a slash, which the document has and its files do not.
  await page.route('**/', async (route) => {
    const answer = await route.fetch()
    // No engine knows a property called not-yet, so the document's check fails here as it would in
    // an old engine.
    await route.fulfill({ response: answer, body: (await answer.text()).replace('(inset:0)', '(not-yet:0)') })
  })
  await page.reload()
  expect(await advice()).toContain('版本过低')
})

test('what the home page shows first is asked for once, and only where the app opens there', async () => {
  const { page, open } = await openRoad()
  const asked: string[] = []
  page.on('request', (request) => {
    const [name] = /findByRecommendations|search\/page|product-categories/.exec(request.url()) ?? []
    // The name alone is not enough: only calls to a .test host count, not files from the app's own
    // address.
    if (name && new URL(request.url()).hostname.endsWith('.test')) asked.push(name)
  })
  await open('pages/search/index')
  await page.getByText('热门推荐').waitFor()
  // By now the search page has shown its content, so calls made ahead for the home page would have
  // been heard.
  expect(asked).toEqual([])

  await open('')
  await page.locator('.buyer-product-card').nth(5).waitFor()
  await page.getByText('面粉谷物').waitFor()
  // The calls may go out in any order, hence the sort. A call made twice would make the list
  // longer than three.
  expect(asked.sort()).toEqual(['findByRecommendations', 'product-categories', 'search/page'])
})

test('who comes from a link gets the files of the page beside the first script', async () => {
  const { page, open } = await openRoad()
  const asked = page.waitForRequest(/assets\/BarTool-.*js/)
  // The first script is held back until the page's own file has been asked for. If that request
  // came from the first script, both would wait for each other and the test would time out.
  await page.route('**/assets/index-*.js', async (route) => {
    await asked
    await route.continue()
  })
  await open('pages/product/detail?id=1')
  await page.getByText('商品不存在').waitFor()
})

test('a page looks the same from a link as from within the app', async () => {
  const { page, open } = await openRoad({ buyer: 'demo', start: '/pages/user/index' })
  const width = async () => (await page.getByText(/^结算\(/).boundingBox())?.width
  await page.getByText('购物车').last().tap()
  const within = await width()
  await open('pages/cart/index')
  // Styles that arrive in another order or not at all would give the button another width.
  expect(await width()).toBe(within)
})

test.each([undefined, 'demo'])(
  'the document asks ahead in the words of the app, and never for a buyer (%s)',
  async (buyer) => {
    const { page, open } = await openRoad({ buyer })
    const asked: Record<string, string>[] = []
    page.on('request', (request) => {
      const { hostname, pathname } = new URL(request.url())
      // The greedy pattern cuts everything up to the last slash, so /a/b/getDetail becomes
      // getDetail. The name comes after the headers and so wins over one of the same key.
      if (hostname === 'api.sandbox.test') asked.push({ ...request.headers(), name: pathname.replace(/.*\//, '') })
    })
    await open(`pages/product/detail?id=${onSale()[0]?.id}`)
    await page.getByText('买家评价').waitFor()
    const named = (name: string) => asked.filter((one) => one.name === name)
    // A request without the header would add undefined to the set and make it two.
    expect(new Set(asked.map((one) => one['x-client-platform'])).size).toBe(1)
    expect(named('getQiniuDomains')).toHaveLength(1)
    // A request without a token is one the document made ahead: one for a visitor, none for a
    // logged-in buyer, whose request the app makes itself.
    expect(named('getDetail').filter(({ token }) => !token)).toHaveLength(buyer ? 0 : 1)
  },
)

test('a script that gets into the page does not run, and nothing can be sent to a stranger', async () => {
  const { page } = await openRoad()
  const refused = await page.evaluate(async () => {
    const kinds: string[] = []
    const areBothRefused = new Promise<void>((resolve) =>
      document.addEventListener('securitypolicyviolation', ({ effectiveDirective }) => {
        // push returns the new length, so the promise resolves with the second violation.
        if (kinds.push(effectiveDirective) === 2) resolve()
      }),
    )
    document.body.append(Object.assign(document.createElement('script'), { textContent: 'window.ran = true' }))
    // The refused fetch also rejects, and without the catch that would be an unhandled rejection.
    void fetch('https://stranger.test/').catch(() => {})
    await areBothRefused
    // The script would have set window.ran, so its absence shows that it was not merely reported
    // but kept from running.
    return [...kinds, 'ran' in window]
  })
  expect(refused).toEqual(['script-src-elem', 'connect-src', false])
})

/** KB, compressed. Whatever makes it grow by more than 3 belongs behind the first screen: `npm run build` tells the size. */
const START = 81

test('the start loads what the first screen needs, and no more', () => {
  // The limit is 81 + 3, so the test fails from 84 KB on.
  expect(startSize(testedApp) / 1024).toBeLessThan(START + 3)
})
