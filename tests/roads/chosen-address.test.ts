/*
 * Checks which address an order goes to when logins end, tabs are reloaded or the server answers
 * with older data. Each test chooses an address in the cart, disturbs the app, then goes on to the
 * order page and reads the receiver there. The last test reaches into the sandbox's database and
 * lag directly, so the order of its steps decides which copy the app gets to see.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { db, newId } from '../../sandbox/kit'
import { copyRecords, lag } from '../../sandbox/lag'
import { logIn } from './phone'
import { openRoad } from './road'

const DEFAULT = '文三路'
const CHOSEN = '愚园路'
/**
 * It is not the default, so it can only be used because it was chosen.
 */
const NEW = { detailAddress: '龙井路1号', isDefault: 0 as const }

/**
 * Either of the two known addresses may be the current one, so the pattern takes both. It does not
 * match NEW, so after choosing that one this cannot be called again in the same test.
 */
async function chooseInCart(page: Page, place: string): Promise<void> {
  await page
    .locator('.host-page:visible')
    .getByText(/文三路|愚园路/)
    .first()
    .tap()
  await page.getByRole('article').getByText(place).tap()
  await page.waitForURL('**/cart/index')
}
const pay = (page: Page) => page.getByRole('button', { name: /^支付 ¥/ })

/** Where the goods go, as he reads it when he may pay. */
async function orderCart(page: Page): Promise<string> {
  // Waits for a count that is not zero: "结算(2)" matches, while "结算(0)" of a cart still without
  // ticked lines does not.
  await page.getByText(/^结算\([1-9]/).tap()
  // The button is there before he may pay, but dimmed. Read earlier, the receiver might not be the
  // final one.
  await pay(page).and(page.locator(':not(.dimmed)')).waitFor()
  return page.locator('.receiver').innerText()
}

test('goods go to the chosen address after a new login, though its page was loaded anew, and from another tab too', async () => {
  const { page, control, url, buyer } = await openRoad({ buyer: 'demo', start: '/pages/cart/index' })
  await chooseInCart(page, CHOSEN)
  // A second tab of the same context shares localStorage with the first one, but not its memory.
  const other = await page.context().newPage()
  await other.goto(`${url}pages/order/list`)
  await other.getByText('立即支付').first().waitFor()
  control('login.expire')
  await other.getByRole('tab', { name: '待付款' }).tap()
  await other.getByText('重新登录', { exact: true }).tap()
  await other.waitForURL('**/login/index*')
  await page.waitForURL('**/login/index*')
  // Wipes the tab's memory, so what happens after the login must rest on what was stored.
  await other.reload()
  await logIn(other, buyer?.phone ?? '')
  await page.waitForURL('**/cart/index')
  expect(await orderCart(page)).toContain(CHOSEN)
  await other.goto(`${url}pages/cart/index`)
  expect(await orderCart(other)).toContain(CHOSEN)
})

test('an order that a login has interrupted goes to the address that was chosen since', async () => {
  const { page, control, open, buyer } = await openRoad({ buyer: 'demo', start: '/pages/cart/index' })
  await chooseInCart(page, CHOSEN)
  await orderCart(page)
  control('login.expire')
  await pay(page).tap()
  // He declines to log in, which leaves the order unfinished with the address CHOSEN. The choice
  // made later has to win over it.
  await page.getByText('暂不').tap()
  await page.waitForURL('**/home/index')
  await open('/pages/user/index')
  await page.getByText('点击登录').tap()
  await logIn(page, buyer?.phone ?? '')
  await page.waitForURL('**/user/index')
  await page.getByText('购物车').last().tap()
  await chooseInCart(page, DEFAULT)
  expect(await orderCart(page)).toContain(DEFAULT)
})

test('goods go to a new address, though the next list comes from an older copy', async () => {
  const { page, buyer } = await openRoad({ buyer: 'demo', start: '/pages/cart/index' })
  await page.getByText(DEFAULT).first().waitFor()
  // The copy is taken before the address is added, so it lacks it. The lag is lifted while he
  // chooses, so that the cart can offer the new address, and set again for the order page, whose
  // list then comes without it.
  lag.ms = 4500
  copyRecords()
  const addresses = db.address.get(buyer?.id ?? '') ?? []
  // Clones his first address under a new id; a buyer without any would get none.
  addresses.push(...addresses.slice(0, 1).map((one) => ({ ...one, ...NEW, addressId: newId() })))
  lag.ms = 0
  await chooseInCart(page, NEW.detailAddress)
  lag.ms = 4500
  expect(await orderCart(page)).toContain(NEW.detailAddress)
})
