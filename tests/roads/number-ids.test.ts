/*
 * Walks one buyer through coupon, cart, payment, refund and bookkeeping while the sandbox's
 * `net.careless` switch is on. The same walk runs in a plain browser and on both simulated phones.
 * Only the payment differs, so each test passes in its own way of finishing it. The steps build on
 * each other: the refund starts from the order list reached after paying.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { newPhone } from './nativePhone'
import { loggedIn, storedLogin } from './phone'
import { openRoad } from './road'

/** `pay` ends the payment in the other app, which the cashier has opened. */
async function claimBuyRefundAndNote(page: Page, pay: () => Promise<unknown>) {
  // Looks for the text anew at each use. Of several visible matches it takes the last in the
  // document.
  const text = (exact: string) => page.getByText(exact, { exact: true }).filter({ visible: true }).last()
  await page.getByText('需要位置权限').waitFor()
  await page
    .getByText(/^(取消|我知道了)$/)
    .last()
    .tap()

  await page.locator('article', { hasText: '全脂纯牛奶' }).first().tap()
  await text('领券').tap()
  await text('领取').tap()
  await text('已领取').waitFor()
  await page.getByLabel('关闭', { exact: true }).tap()

  await text('加入购物车').tap()
  await text('确认加购').tap()
  await text('已加入购物车').waitFor()
  await page.locator('.badge').filter({ visible: true }).tap()
  const line = page.locator('.cart-line', { hasText: '全脂纯牛奶' })
  await line.getByLabel('增加').tap()
  // Waits until the line holds two pieces, so that the checkout doesn't start with the old
  // quantity.
  await expect.poll(() => line.locator('input').inputValue()).toBe('2')
  await page.getByText(/^结算\(/).tap()
  await page.getByText('全脂纯牛奶').last().waitFor()
  await page.getByRole('button', { name: /^支付 ¥/ }).tap()
  await page.getByText(/^确认支付¥/).tap()
  await pay()
  await text('支付成功').waitFor()

  await text('查看订单').tap()
  await page.locator('.order-card', { hasText: '天然可可粉' }).first().tap()
  await page.locator('.bar').getByText('申请退款').tap()
  await text('全选').tap()
  await text('下一步').tap()
  await text('不想要了').tap()
  await text('下一步').tap()
  await text('提交申请').tap()
  await text('等待商家审核').waitFor()

  // Loads the app afresh at its root, leaving the pages opened during the refund.
  await page.goto(new URL('/', page.url()).href)
  await text('经营记账').tap()
  await text('本月预算(元)').waitFor()
  await text('记一笔').tap()
  await page.locator('.category-tile', { hasText: '鸡蛋' }).tap()
  for (const key of ['8', '8', '完成']) await text(key).tap()
  // The locator is evaluated at each use, so it still finds the row after the amount changes. One
  // more 8 is appended to the stored 88, which gives 888.
  const bill = page.locator('.ledger-bill-row', { hasText: '鸡蛋' }).first()
  await bill.getByText('−¥88', { exact: true }).tap()
  for (const key of ['8', '完成']) await text(key).tap()
  await bill.getByText('−¥888', { exact: true }).waitFor()
}

const withoutAdvertisement = { position: 1, on: false }

test('in a browser a buyer buys, gets money back and keeps his books though ids are numbers', async () => {
  const { page, control, tapOutside } = await openRoad({ buyer: 'demo', start: '/pages/login/index' })
  control('splash.set', withoutAdvertisement)
  control('net.careless', { on: true })
  // The switches are set while the login page is open, and this load starts the walk with them in
  // effect.
  await page.goto(new URL('/', page.url()).href)
  await claimBuyRefundAndNote(page, () => tapOutside('确认支付'))
})

test.each(['android', 'ios'] as const)('%s: the same through the phone', { timeout: 120_000 }, async (system) => {
  const { phone, sandbox } = await newPhone(system)
  // The login has to be among the preferences before `start`, as the app then begins as a
  // logged-in buyer.
  for (const { name, value } of storedLogin(await loggedIn(sandbox, 'demo'))) phone.preferences.set(name, value)
  sandbox.control('splash.set', withoutAdvertisement)
  sandbox.control('net.careless', { on: true })
  await claimBuyRefundAndNote(await phone.start(), async () => {
    // Leaving before the cashier was opened would return from nowhere. The payment is marked in
    // the sandbox while the app is in the background, and the return link comes after it.
    await expect.poll(() => phone.opened.length).toBe(1)
    await phone.leave()
    sandbox.control('cashier.set', { payStatus: 2 })
    await phone.comeBack('kelvpay://router/')
  })
  // Each plugin call made during the walk must have had a handler here.
  expect(phone.unanswered).toEqual([])
})
