/*
 * Runs the app on a simulated phone and checks what it asks of that phone: files and addresses to
 * open, rights, and preferences that outlive a start. Requests gather in `phone.opened` in their
 * order, so the counts and indexes in a test build on the steps before them. A login or a last
 * buyer has to be put into the preferences before `start`, as the app meets them there when it
 * begins.
 */
import { expect, test } from 'vitest'
import { newPhone } from './nativePhone'
import { loggedIn, logIn, storedLogin } from './phone'

const backFromCashier = 'kelvpay://router/'

const patience = { timeout: 120_000 } // a long road, begun twice

test.each([
  ['Android 9', 'android', 28],
  ['Android 13', 'android', 33],
  ['iOS', 'ios', undefined],
] as const)('%s: an invoice goes into a file that the phone opens', async (_, system, sdk) => {
  const { phone, sandbox } = await newPhone(system, { sdk })
  // The values are JSON text, as `storedLogin` makes them, so a plain string keeps its quotes.
  for (const { name, value } of storedLogin(await loggedIn(sandbox, 'demo'))) phone.preferences.set(name, value)
  const page = await phone.start()
  await page.getByText('跳过').tap()
  await page.getByText('需要位置权限').waitFor()
  await page.getByText('取消', { exact: true }).last().tap()
  await page.getByText('我的', { exact: true }).last().tap()
  await page.getByText('发票中心').tap()
  const invoice = page.getByText('70.5%黑巧克力币')
  await invoice.waitFor()
  // this phone's web view begins below the status bar, and tells no room for it
  expect((await page.getByLabel('返回').last().boundingBox())?.y).toBeLessThan(20)
  await invoice.tap()
  await page.getByText('点击预览发票').tap()
  // The whole list is compared, so a second file opened by the same tap would fail too.
  await expect.poll(() => phone.opened.map(({ path }) => path)).toEqual([expect.stringMatching(/\/invoice\.pdf$/)])
  // A PDF begins with these characters; an error answer saved under the right name would not pass.
  expect(phone.files.get(String(phone.opened[0]?.path))?.toString()).toContain('%PDF-')
  expect(phone.unanswered).toEqual([])
})

test.each(['android', 'ios'] as const)('%s: from the login to a paid order and a chat', patience, async (system) => {
  const { phone, sandbox } = await newPhone(system)

  // Reassigned further down, because the phone gives a new page when the app is started again.
  let page = await phone.start()
  await page.getByText('跳过').tap()
  await page.getByText('需要位置权限').waitFor() // refused: the shop can be used without
  await page.getByText('去设置').tap()
  await expect.poll(() => phone.opened).toEqual([{ optionAndroid: 'application_details', optionIOS: 'app' }])

  await page.getByText('购物车', { exact: true }).last().tap()
  await page.getByText('去登录').last().tap()
  await logIn(page, '13800138000')
  await page.getByText(/^结算\(/).tap()
  await page.getByRole('button', { name: /^支付 ¥/ }).tap()
  await page.getByText(/^确认支付/).tap()
  // The settings were the first thing opened, the cashier is the second; the second attempt to pay
  // makes it three.
  await expect.poll(() => phone.opened.length).toBe(2)
  // The way back is part of the cashier's address, percent-encoded: it decodes to
  // `backFromCashier`.
  expect(phone.opened[1]?.url).toMatch(/^alipays:.*thirdPartSchema=kelvpay%3A%2F%2Frouter%2F$/)
  await phone.leave()
  // Nothing was paid in the meantime, so the return has to end in the question about the
  // unfinished payment.
  await phone.comeBack(backFromCashier)
  await page.getByText('尚未完成支付').waitFor()

  // the phone ends the app while the buyer pays
  await page.getByText('立即支付').tap()
  await expect.poll(() => phone.opened.length).toBe(3)
  await phone.leave()
  // Takes the first payment number out of the kept text, and gives undefined when nothing is kept.
  const newestPayment = () => /ZF\d+/.exec(phone.preferences.get('pending_payment') ?? '')?.[0]
  const paying = newestPayment()
  // Set before the new start, so that the app finds the changed state when it comes back.
  sandbox.control('cashier.set', { payStatus: 2 })
  page = await phone.start(backFromCashier)
  // The number noted before the app ended has to go from the preferences, which shows that the new
  // start took up the kept payment.
  await expect.poll(newestPayment).not.toBe(paying)
  await page.getByText('我的', { exact: true }).last().tap()
  await page.getByText('全部订单').tap()
  await page.locator('.order-card').first().getByText('待接单').waitFor()
  await page.getByLabel('返回').last().tap()

  // without the camera the album is left
  phone.rights.photos = 'granted'
  await page.getByText('138****8000').tap()
  await page.getByText('点击更换').tap()
  await page.getByText('拍照').tap()
  await page.getByText('需要相机权限').waitFor()
  await page.getByText('取消', { exact: true }).last().tap()
  // After the refusal the same tap leads to a new picture without a further choice.
  await page.getByText('点击更换').tap()
  const avatar = page.locator('.photo img')
  await expect.poll(() => avatar.getAttribute('src')).toContain('avatar')
  // The address alone proves little: the width stays 0 until the picture has really loaded.
  await expect.poll(() => avatar.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0)
  await page.getByLabel('返回').last().tap()

  await page.getByText('消息/会话').tap()
  const chat = page.frameLocator('iframe')
  await chat.locator('.row', { hasText: '麦田物语烘焙原料' }).tap()
  await chat.locator('input[type=file]').setInputFiles('sandbox/media/files/file/invoice.png')
  await chat.getByText('已收到您发来的[图片]').waitFor()
  await chat.getByPlaceholder('在这里输入您的消息').fill('今天能到吗？')
  await chat.getByPlaceholder('在这里输入您的消息').press('Enter')
  await chat.getByText('您好，消息已收到').waitFor()
  expect(phone.unanswered).toEqual([])
})

test('a phone has kept the login when the app starts anew for another buyer, and leads where he wanted to go', async () => {
  const { phone } = await newPhone('android')
  // The quotes belong to the value, which is JSON. It differs from the id of the buyer who logs in
  // below, and that makes the app start anew.
  phone.preferences.set('last_buyer_id', '"7"')
  const page = await phone.start()
  await page.getByText('跳过').tap()
  await page.getByText('需要位置权限').waitFor()
  await page.getByText('取消', { exact: true }).last().tap()
  await page.getByText('我的', { exact: true }).last().tap()
  await page.getByText('我的优惠券').tap()
  await page.getByText('去登录').last().tap()
  // Listening begins before the login, since the page may load again before `logIn` returns.
  const newStart = page.waitForEvent('load')
  await logIn(page, '13912345678')
  await newStart
  await newStart
  await page.getByText('暂无待使用的优惠券').waitFor()
})
