/*
 * Checks on seven pages that nothing of one buyer survives when another logs in on the same phone.
 * A wrapped `fetch` in the page holds back answers, so the first buyer's can be made to arrive
 * after the second has logged in. The test refuses one request to force a new login, releases the
 * old answers, and searches page and storage for the first buyer's data. It searches again once
 * the next buyer's own answers have come.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { partsOf } from '../../sandbox/families/order'
import { named } from '../../sandbox/kit'
import { UNANSWERED_KEYS } from '../../src/base/storageKeys'
import { showPlace } from './chaos/hurriedPhone'
import { logIn } from './phone'
import { openRoad } from './road'

const NEXT_PHONE = '13912345678'

/** From `hold` on answers for a buyer wait for `letGo`. A login needs its profile. */
function prepareToHold(his: string) {
  // Runs inside the page at each load, so it can use nothing from this module but its argument.
  const send = fetch
  const held: { token: string; go: (answer?: Response) => void }[] = []
  // The flag lies in `sessionStorage` because the app reloads after the login, and holding has to
  // go on in the new document. The list itself starts empty there.
  let isHolding = sessionStorage.getItem('test:hold') !== null
  window.fetch = async (address, init) => {
    const answer = await send(address, init)
    const token = new Headers(init?.headers).get('token') ?? ''
    // The real answer is already here when it is held. `go()` passes it on, and `go(response)`
    // puts another in its place.
    if (!isHolding || !token || (token !== his && String(address).includes('profile/context'))) return answer
    return (await new Promise<Response | undefined>((go) => held.push({ token, go }))) ?? answer
  }
  /** The page is shown again, and asks again. */
  function hold() {
    isHolding = true
    sessionStorage.setItem('test:hold', '')
    for (const isHidden of [true, false]) {
      Object.defineProperty(document, 'hidden', { value: isHidden, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }
  }
  const refuseOne = () => held.shift()?.go(new Response('', { status: 401 }))
  const letGo = (isHis: boolean) => {
    // `splice(0)` empties the list first, so those pushed back aren't visited again. With one
    // answer of each buyer waiting, `letGo(true)` frees his and keeps the other. `letGo(false)`
    // also ends the holding in this document.
    for (const one of held.splice(0)) {
      if ((one.token === his) === isHis) one.go()
      else held.push(one)
    }
    if (!isHis) isHolding = false
  }
  Object.assign(window, { held, hold, refuseOne, letGo })
}

/** What the page shows, and all that the phone keeps but for the ids of payments without an answer. */
const everythingOn = (page: Page) =>
  page.evaluate((unanswered) => {
    const kept = [...Object.entries(localStorage), ...Object.entries(sessionStorage)]
    return document.body.outerHTML + JSON.stringify(kept.filter(([key]) => !unanswered.includes(key)))
  }, UNANSWERED_KEYS)

test.each([
  ['home/index', /推荐商品/, /首页/],
  ['user/index', /张小禾/, /烘焙主理人5678/],
  ['cart/index', /结算\([1-9]/, /辛苦忙碌一天/],
  ['order/list', /立即支付/, /暂无相关订单/],
  ['order/detail', /订单编号/, /首页/],
  ['user/address', /文三路/, /暂无收货地址/],
  ['assistant/index', /记一笔/, /首页/],
])(
  'another buyer logs in at %s, and what the last one had or was waiting for reaches nobody',
  async (address, his, next) => {
    const { page, control, open, buyer } = await openRoad({ buyer: 'demo' })
    for (const position of [1, 2]) control('splash.set', { position, on: false })
    await showPlace(page)
    await page.addInitScript(prepareToHold, buyer?.token ?? '')
    const [part] = partsOf(named('demo'))
    const query = address === 'order/detail' ? `?orderId=${part?.orderId}&subOrderId=${part?.id}` : ''
    await open(`pages/${address}${query}`)
    await page.getByText(his).first().waitFor()
    await page.waitForTimeout(1500) // a return within a second is the same one
    await page.evaluate('hold()')
    if (address.startsWith('assistant/')) await page.getByText('记一笔').tap() // its first page asks once
    await expect.poll(() => page.evaluate('held.length')).toBeGreaterThan(0)
    await page.evaluate('refuseOne()')
    await page.getByText('重新登录', { exact: true }).tap()
    await logIn(page, NEXT_PHONE)
    await page.getByText('登录成功').waitFor()
    // His late answers arrive while the next buyer is already logged in, which is the moment this
    // test is about.
    await page.evaluate('letGo(true)')
    await page.waitForEvent('load') // the app has started anew
    // The next buyer's requests now wait, so the first check sees only what was left behind,
    // before fresh data could cover it.
    await expect.poll(() => page.evaluate('held.length')).toBeGreaterThan(0)
    await page.evaluate('letGo(true)')
    await page.waitForTimeout(300)

    const orders = partsOf(named('demo')).flatMap(({ id, orderId, subOrderNo }) => [id, orderId, subOrderNo])
    const things = ['张小禾', '愚园路', '文三路', '幸福烘焙店', buyer?.phone, buyer?.id, buyer?.token, ...orders]
    const isLeft = async () => {
      const left = await everythingOn(page)
      // An undefined value can't be searched for, and an empty text would be found in everything.
      return things.filter((text) => text && left.includes(text))
    }
    expect(await isLeft()).toEqual([])
    await page.evaluate('letGo(false)')
    await page.getByText(next).first().waitFor()
    expect(await isLeft()).toEqual([])
  },
)
