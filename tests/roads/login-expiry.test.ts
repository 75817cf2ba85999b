/*
 * Checks what a buyer meets when the login has ended or was never there, and where he stands after
 * logging in or declining; the last test is about a start without a network. `login.expire` ends
 * the login on the sandbox's side while the browser still holds its copy, so a page learns of it
 * only from a refused request. From there most tests follow the prompt to the login page, use
 * `logIn` and check the page, the rows or the history they come back to. Where a login has to be
 * there without that walk, `storedLogin` gives the entries to write into `localStorage`.
 */
import { expect, test } from 'vitest'
import { db, named, newId } from '../../sandbox/kit'
import { loggedIn, logIn, storedLogin, type Buyer } from './phone'
import { openRoad } from './road'

/** The app's requests wait for `sendHeld`, its own files don't. */
function holdRequests() {
  // `page.evaluate` carries this function into the page as text, so it can use nothing from this
  // module, only its own variables and the browser's globals.
  const send = fetch
  const waiting: (() => void)[] = []
  const statuses: number[] = []
  window.fetch = async (...call) => {
    if (String(call[0]).startsWith(location.origin)) return send(...call) // a page's own files
    // Each held request leaves its resolver here, so the length of `waiting` is the number of
    // requests held so far.
    await new Promise<void>((go) => waiting.push(go))
    const answer = await send(...call)
    // Only held requests are counted. One that failed without an answer would leave `statuses`
    // shorter than `waiting`, and the test that compares them would time out.
    statuses.push(answer.status)
    return answer
  }
  const sendHeld = () => {
    // The real `fetch` comes back first, so that whatever the app asks in response to the answers
    // goes straight out and does not join the queue.
    window.fetch = send
    waiting.forEach((go) => go())
  }
  Object.assign(window, { waiting, statuses, sendHeld })
}

test('a login that has ended is reported once, and the buyer logs in and goes on', async () => {
  const { page, control, buyer } = await openRoad({ buyer: 'demo', start: '/pages/user/index' })
  await page.getByText('已认证').waitFor()
  await page.evaluate(holdRequests)
  // Each round opens the address page and goes back, and the requests made on the way stay held.
  // Thirteen leave room for three that need no login, as at least ten refusals are expected below.
  while ((await page.evaluate<number>('waiting.length')) < 13) {
    // some of them need no login
    await page.getByRole('button', { name: '收货地址' }).tap()
    await page.waitForURL('**/pages/user/address')
    await page.goBack()
  }
  await page.getByText('张小禾').tap()
  await page.waitForURL('**/pages/user/profile')
  // The login ends while the requests are still held, so all of them arrive after it: many
  // refusals at nearly the same time, for one prompt.
  control('login.expire')
  await page.evaluate('sendHeld()')

  const prompt = page.getByText('登录已失效')
  await prompt.waitFor()
  await expect.poll(() => page.evaluate('waiting.length === statuses.length')).toBe(true)
  const refused = await page.evaluate<number>('statuses.filter((status) => status === 401).length')
  expect(refused).toBeGreaterThanOrEqual(10)
  // The stored login has to be gone while the prompt is still up, before the buyer has decided
  // anything.
  expect(await page.evaluate(() => Object.keys(localStorage).filter((key) => /token|user/.test(key)))).toEqual([])
  await page.getByText('重新登录', { exact: true }).tap()
  await page.waitForURL('**/pages/login/index?*')
  await prompt.waitFor({ state: 'detached' })

  await logIn(page, buyer?.phone ?? '')
  await page.waitForURL('**/pages/user/profile')
  await page.getByText('1992-05-18').waitFor()
  // One step back has to reach the user page, so the login page may not be left in the history
  // between the two.
  await page.goBack()
  await page.waitForURL('**/pages/user/index')
  await page.getByText('已认证').waitFor()
  expect(await prompt.count()).toBe(0)
})

test('whatever page finds the login ended, the prompt alone speaks, and nothing below it claims more', async () => {
  const { page, sandbox, control, open } = await openRoad({ buyer: 'demo' })
  for (const position of [1, 2]) control('splash.set', { position, on: false })
  await page.context().grantPermissions(['geolocation'])
  // Runs in each new document before the app's own scripts, so no early message is missed. The set
  // keeps an element even after the page has removed it, and counts it once however often `look`
  // finds it. Notices with a spinner are left out.
  await page.addInitScript(() => {
    const told = new Set<Element>()
    const look = () =>
      document.querySelectorAll('.van-dialog, .notices .notice:not(:has(.spinner))').forEach((one) => told.add(one))
    new MutationObserver(look).observe(document, { subtree: true, childList: true })
    Object.assign(window, { told })
  })
  const part = [...db.order.parts.values()].find(({ status }) => status === 8)
  for (const address of [
    'order/list',
    `order/detail?orderId=${part?.orderId}&subOrderId=${part?.id}`,
    `invoice/apply?subOrderId=${part?.id}`,
    'cart/index',
    'user/address',
    'user/coupon-center',
    `market/publish?mode=edit&id=${db.market.posts.find(({ buyerId }) => buyerId === named('demo'))?.id}`,
    'market/my-publish',
    `content/detail?id=${named('material.full')}`,
    'assistant/index',
    'assistant/record?type=expense',
    'assistant/book-list',
  ]) {
    // The round before has ended its login, so each round needs a new one. It is stored first and
    // ended afterwards: the page starts with a login that looks good and is refused.
    const login = storedLogin(await loggedIn(sandbox, 'demo'))
    await page.evaluate((kept) => kept.forEach(({ name, value }) => localStorage.setItem(name, value)), login)
    control('login.expire')
    await open(`pages/${address}`)
    await page.getByText('登录已失效').waitFor()
    await page.waitForLoadState('networkidle')
    const below = await page.locator('.host-page').allInnerTexts()
    // Five characters are just the length of the expected title, so buttons and further text of
    // the dialog don't matter.
    const told = await page.evaluate<string[]>('[...told].map((one) => one.textContent.trim().slice(0, 5))')
    // A second message would make the first list longer, and a page that had gone elsewhere would
    // show another path.
    expect([told, new URL(page.url()).pathname]).toEqual([['登录已失效'], `/pages/${address.split('?')[0]}`])
    // Words for failure, network, nothing there, not found and cannot: a page below the prompt may
    // not pass off the ended login as one of these.
    expect(below.join()).not.toMatch(/失败|网络|暂无|不存在|无法/)
  }
})

test('who loses his login in a long list finds his tab, his rows and his place again, and nobody else sees them', async () => {
  const { page, control, buyer } = await openRoad({ buyer: 'demo' })
  for (const position of [1, 2]) control('splash.set', { position, on: false })
  // Spread into an array first: a Map's iterator also visits entries added on the way, and each
  // copy has status 8 itself, so the loop would never end.
  for (const part of [...db.order.parts.values()].filter(({ status }) => status === 8)) {
    for (let i = 0; i < 9; i++) {
      const id = newId()
      db.order.parts.set(id, { ...part, id, subOrderNo: id })
    }
  }
  const list = page.locator('.orders')
  const place = () => list.evaluate((area) => area.scrollTop)
  const selectedTab = () => page.getByRole('tab', { selected: true }).textContent()
  // More than ten rows, so the one at index 9, used below, is there as well.
  const isLoaded = async () => (await page.locator('[data-row]').count()) > 10
  await page.goto(new URL('/pages/order/list', page.url()).href)
  await page.getByRole('tab', { name: '已完成' }).tap()
  // Every poll scrolls another 400 px, which is what makes the list load on.
  const scrollOn = async () => {
    await list.evaluate((area) => area.scrollBy(0, 400))
    return isLoaded()
  }
  await expect.poll(scrollOn).toBe(true)
  const row = page.locator('[data-row]').nth(9)
  // A tap scrolls its target into view by itself. Doing that beforehand keeps the noted place the
  // one the buyer leaves from.
  await row.scrollIntoViewIfNeeded()
  const before = await place()
  control('login.expire')
  await row.tap()
  await page.getByText('重新登录', { exact: true }).tap()
  await logIn(page, buyer?.phone ?? '')
  await page.waitForURL('**/pages/order/detail*')
  await page.getByText('订单编号').waitFor()
  await page.goBack()
  await page.waitForURL('**/pages/order/list')
  expect([await isLoaded(), await place()]).toEqual([true, before])

  control('login.expire')
  // False until enough rows are there, then the number of prompts. The scrolling itself asks for
  // more rows and so runs into the ended login.
  await expect.poll(async () => (await scrollOn()) && page.getByText('重新登录', { exact: true }).count()).toBe(1)
  // Counted while the prompt stands. More rows than this after the login mean that the interrupted
  // loading was taken up again.
  const rows = await page.locator('[data-row]').count()
  await page.getByText('重新登录', { exact: true }).tap()
  await logIn(page, buyer?.phone ?? '')
  await page.waitForURL('**/pages/order/list')
  await expect.poll(() => page.locator('[data-row]').count()).toBeGreaterThan(rows) // what he was waiting for
  expect(await place()).toBeGreaterThan(before)
  expect(await selectedTab()).toBe('已完成')

  control('login.expire')
  await page.getByRole('tab', { name: '待付款' }).tap()
  await page.getByText('重新登录', { exact: true }).tap()
  // Another number, so another buyer: he gets neither the rows nor the chosen tab of the one
  // before, but an empty list under the first tab.
  await logIn(page, '13912345678')
  await page.getByText('暂无相关订单').waitFor()
  expect([await page.locator('[data-row]').count(), await selectedTab()]).toEqual([0, '全部'])
})

test('a new buyer logs in where a page asks for it, and is there', async () => {
  const { page, errors } = await openRoad({ start: '/pages/user/index' })
  await page.getByText('我的优惠券').tap()
  await page.getByText('去登录').tap()
  await logIn(page, '13912345678')
  await page.waitForURL('**/pages/user/coupon')
  await page.goBack()
  await page.getByText('烘焙主理人5678').waitFor()
  expect(errors).toEqual([])
})

test('a visitor who logs in to buy comes back to what they searched for last', async () => {
  const { page } = await openRoad({ start: `/pages/search/result?keyword=${encodeURIComponent('奶油')}` })
  await page.getByText('我知道了').tap()
  const field = page.getByPlaceholder('搜索商品名称')
  await field.fill('麻薯预拌粉')
  await field.press('Enter')
  await page.getByLabel('加入购物车').tap()
  await page.getByText('去登录').tap()
  await logIn(page, '13912345678')
  await page.waitForURL('**/pages/search/result?*')
  await page.getByLabel('加入购物车').waitFor()
  // The address at the start named another keyword. The way back has to lead to the last search,
  // not to the one the page was opened with.
  expect(await field.inputValue()).toBe('麻薯预拌粉')
})

test('what everybody may read opens although the login has ended, and the buyer hears of that once', async () => {
  const { page, control } = await openRoad({ buyer: 'demo', start: '/pages/market/index' })
  await page.getByText('剩余').waitFor()
  control('login.expire')
  await page.getByText('玻璃展示柜').tap()
  await page.waitForURL('**/pages/market/detail?*')
  // Declined once, for the first post. The second post opens under the same ended login and may
  // not bring the prompt up again.
  await page.getByText('暂不').tap()
  await page.getByRole('heading', { name: '玻璃展示柜' }).waitFor()
  await page.goBack()
  await page.getByText('收二手发酵箱').tap()
  await page.getByRole('heading', { name: '收二手发酵箱' }).waitFor()
  expect(await page.getByText('登录已失效').count()).toBe(0)
})

test('a visitor who declines to log in lands on a page that is open to everybody', async () => {
  const { page } = await openRoad({ start: '/pages/order/list' })
  await page.getByText('暂不').click()
  await page.waitForURL('**/pages/home/index')
})

test('a login is no dead end where a reload has taken away the page that waited for an answer', async () => {
  const { page, control, open } = await openRoad({ buyer: 'demo' })
  const names = (await control('names')) as Record<string, string>
  await open(`/pages/product/detail?id=${names['spu.single']}`)
  await page.getByText('立即购买').tap()
  await page.getByText('文三路').tap()
  await page.getByText('愚园路').waitFor()
  control('login.expire')
  // The address page was opened to choose an address for the order page. After the reload nothing
  // in memory waits for that choice any more, so going back from the login has to end at home.
  await page.reload()
  await page.getByText('重新登录', { exact: true }).tap()
  await page.waitForURL('**/pages/login/index?*')
  await page.getByRole('button', { name: '返回' }).tap()
  await page.waitForURL('**/pages/home/index')
})

test('two tabs share the login: neither ends what the other has begun, and no page shows the last buyer', async () => {
  const { page, url, control, buyer } = await openRoad({ buyer: 'demo', start: '/pages/order/list' })
  await page.getByText('立即支付').first().waitFor()
  // A page of the same context shares `localStorage` with the first one, as two tabs of one
  // browser do.
  const other = await page.context().newPage()
  await other.goto(`${url}pages/user/index`)
  await other.getByText('已认证').waitFor()

  control('login.expire')
  await other.getByRole('button', { name: '收货地址' }).tap()
  // Nobody touches this tab: it has to notice by itself that the login ended in the other one, and
  // further down that it is there again.
  await page.waitForURL('**/pages/login/index?*')
  await other.getByText('重新登录', { exact: true }).tap()
  await logIn(other, buyer?.phone ?? '')
  await other.waitForURL('**/pages/user/address')
  await page.waitForURL('**/pages/order/list')
  await page.getByText('立即支付').first().waitFor()
  expect(await page.getByText('登录已失效').count()).toBe(0) // the other tab has told him
  await other.reload()
  await other.getByText('愚园路546号').waitFor()

  const next = storedLogin((await control('buyer.create')) as Buyer)
  // Another buyer's login is written over the old one. The browser sends `storage` events to the
  // other tabs of the origin, not to the one that writes, so it is the first tab that has to react
  // and leave the orders.
  await other.evaluate((kept) => kept.forEach(({ name, value }) => localStorage.setItem(name, value)), next)
  await page.waitForURL('**/pages/home/index')
  expect(await page.getByText('张小禾').count()).toBe(0)
})

test('an app that starts offline goes on by itself as soon as there is a network', async () => {
  const { page, open } = await openRoad()
  await page.addInitScript(() => {
    let isOnline = false
    // Defined on the prototype and before the app's scripts run, so the app reads "offline" from
    // its very first look.
    Object.defineProperty(Navigator.prototype, 'onLine', { get: () => isOnline })
    addEventListener('test:online', () => {
      // The flag changes before the event goes out, so a listener that asks `navigator.onLine`
      // already gets true.
      isOnline = true
      dispatchEvent(new Event('online'))
    })
  })
  const asked: string[] = []
  page.on('request', (request) => {
    if (request.url().startsWith('https://api.')) asked.push(request.url())
  })
  await open('/pages/home/index')
  await page.getByText('首页').waitFor()
  // The page stands, yet no request has gone to the API. After the event the prices have to come
  // without a reload or a tap.
  expect(asked).toEqual([])
  await page.evaluate(() => dispatchEvent(new Event('test:online')))
  await page
    .getByText(/^[¥￥]/)
    .first()
    .waitFor()
})
