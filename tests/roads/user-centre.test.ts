/*
 * Covers what a buyer does in the user centre: claiming coupons, applying for certification,
 * updating the app, closing the account and sharing a poster. The page is driven like a phone,
 * while the sandbox's control plays the other side, such as the office that refuses or the release
 * that is offered. A change made there is often followed by a reload or a fresh start, because the
 * page learns of it by asking again.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from 'playwright'
import { decodeQR } from 'qr/decode.js'
import { expect, test } from 'vitest'
import { DAY } from '../../sandbox/kit'
import { openRoad } from './road'

test('a coupon in three copies is claimed once by two quick taps, and is there at the checkout', async () => {
  const { page, control, open } = await openRoad({ buyer: 'demo', start: '/pages/user/coupon-center' })
  const claims: string[] = []
  page.on('request', (request) => {
    if (request.method() === 'POST' && request.url().includes('/claim')) claims.push(request.url())
  })
  const card = page.locator('.coupon-card', { hasText: '可可里会员折扣券' })
  await card.getByText('领取', { exact: true }).waitFor()
  // Both clicks run in one piece of script inside the page, so no answer can arrive between them
  // and the app itself has to ignore the second.
  await card.getByRole('button', { name: '领取' }).evaluate((button: HTMLElement) => {
    button.click()
    button.click()
  })
  await card.getByText('已领取').waitFor()
  // One claim brings all three copies, which are counted at the checkout below.
  expect(claims.length).toBe(1)

  // The server's clock and the browser's have to move by the same day, or the two would disagree
  // on whether the coupon is valid yet.
  control('clock.advance', { ms: DAY }) // it begins tomorrow
  await page.clock.setSystemTime(Date.now() + DAY)
  await open('/pages/user/coupon')
  await page.locator('.coupon-card', { hasText: '可可里会员折扣券' }).first().getByText('去使用').tap()
  await page.getByText('距活动结束').waitFor()
  await page.getByText('我知道了').tap() // this browser tells no position
  await page.locator('.product-list article', { hasText: '榛子巧克力酱' }).tap()
  await page.getByText('立即购买').tap()
  await page.getByRole('dialog').getByText('5kg/桶').tap()
  await page.getByText('确认购买').tap()
  await page.getByText('优惠券', { exact: true }).tap()
  // count does not wait, so it is polled, and :visible leaves out cards on pages that lie below.
  await expect.poll(() => page.locator('.coupon-card:visible', { hasText: '可可里会员折扣券' }).count()).toBe(3)
})

/** Chooses a picture in the file dialog that the tap opens. */
async function upload(page: Page, paper: string) {
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: `上传${paper}` }).tap()
  // The path starts from this module and so does not depend on the folder the tests are run from.
  const buffer = await readFile(new URL('../../src/public/static/common/brand/logo.png', import.meta.url))
  await (await chooser).setFiles({ name: '1.png', mimeType: 'image/png', buffer })
  // The picture's own button appears when the upload is done, so the next paper or the submit does
  // not overtake it.
  await page
    .getByRole('button', { name: `查看${paper}` })
    .locator('img')
    .waitFor()
}

test('a shop applies for certification, is refused, mends it and is approved', async () => {
  const { page, control, errors, buyer } = await openRoad({ buyer: 'new', start: '/pages/user/index' })
  await page.getByText('成为认证店铺').tap()
  await page.getByLabel('门店名称').fill('小禾面包房')
  // This first submit lacks the address and has to be stopped with a message before anything is
  // sent for review.
  await page.getByText('提交认证').tap()
  await page.getByText('请输入经营详细地址').waitFor()
  await page.getByLabel('门店地址').fill('文三路477号')
  await page.getByText('烘焙店').tap()
  for (const paper of ['营业执照', '身份证头像面', '身份证国徽面']) await upload(page, paper)
  await page.getByText('提交认证').tap()
  await page.getByText('预计1-3个工作日完成审核').waitFor()

  // The refusal is made while the page still holds the earlier state: going back shows 审核中, and
  // the reload brings 审核驳回.
  control('certification.step', { id: buyer?.id, step: 'refuse', text: '营业执照不清晰' })
  await page.goBack()
  await page.getByText('审核中').waitFor()
  await page.reload()
  await page.getByText('审核驳回').tap()
  await page.getByText('审核未通过：营业执照不清晰').waitFor()
  await page.getByText('修改并重新提交').tap()
  await page.getByRole('button', { name: '删除营业执照' }).tap()
  await upload(page, '营业执照')
  // Mending keeps what was entered before, so only the refused paper has to be replaced.
  expect(await page.getByLabel('门店名称').inputValue()).toBe('小禾面包房')
  await page.getByText('重新提交认证').tap()
  await page.getByText('预计1-3个工作日完成审核').waitFor()

  control('certification.step', { id: buyer?.id, step: 'pass' })
  await page.reload()
  await page.getByText('店铺认证已通过').waitFor()
  expect(errors).toEqual([])
})

test('an update is offered, put off, taken later, and one day forced', async () => {
  const { page, control } = await openRoad({ buyer: 'demo' })
  // Going to the address loads the document anew, and with that start the app looks for an update
  // again.
  const reopen = () => page.goto(new URL('/pages/user/settings', page.url()).href)
  // The code 10_100 appears to the buyer as v1.0.100.
  control('version.offer', { versionCode: 10_100, forceUpdate: false })
  await reopen()
  await page.getByText('发现新版本 v1.0.100').waitFor()
  await page.getByText('稍后更新').tap()
  await page.getByText('有新版本').tap()
  // The update opens a page of its own in the same context, and the wait has to begin before the
  // tap.
  const download = page.context().waitForEvent('page')
  await page.getByText('立即更新').tap()
  await download

  // An offer that was put off does not come up again at the next start, but the settings still
  // mention it.
  await reopen()
  await page.getByText('有新版本').waitFor()
  await page.waitForTimeout(600) // the offer would be there by now
  expect(await page.getByText('发现新版本').count()).toBe(0)

  // It is the same version as before, so having put it off must not silence a forced update.
  control('version.offer', { versionCode: 10_100, forceUpdate: true })
  await reopen()
  await page.getByText('版本过低，请立即更新').waitFor()
  expect(await page.getByText('稍后更新').count()).toBe(0)
})

/**
 * Names without values, and sorted, so that two states compare equal whatever the order in which
 * the keys were written.
 */
const storedKeys = (page: Page) => page.evaluate(() => Object.keys(localStorage).sort())

test('an account with an open order stays; one without is closed, and the phone forgets as after a logout', async () => {
  const { page, control, open } = await openRoad({ buyer: 'demo', start: '/pages/user/settings' })
  await page.getByText('注销账户').tap()
  await page.getByText('当前暂不能注销：仍有未完成订单、仍有进行中的售后。').waitFor()
  await page.goBack()
  await page.getByText('退出登录').tap()
  await page.getByText('确定', { exact: true }).tap()
  await page.waitForURL('**/pages/login/index')
  // What a logout leaves behind is the measure for the closed account at the end.
  const afterLogout = await storedKeys(page)

  const { token, buyerId } = control('buyer.create') as { token: string; buyerId: string }
  // The function runs in the page and cannot see the test's variables, so both values are handed
  // over as an argument.
  await page.evaluate(
    ([token, userId]) => {
      localStorage.setItem('token', JSON.stringify(token))
      // The user is encoded twice, so one decoding gives a string that holds JSON, while the token
      // is encoded once.
      localStorage.setItem('user_info', JSON.stringify(JSON.stringify({ userId, userType: 2, username: 'x' })))
    },
    [token, buyerId],
  )
  // The app is started anew so that it reads the login that was just put into storage.
  await open('/pages/user/account-cancellation')
  await page.getByText('获取验证码').tap()
  await page.getByText('继续', { exact: true }).tap()
  await page.getByText('验证码已发送').waitFor()
  await page.getByLabel('验证码').fill('123456')
  await page.getByRole('button', { name: '确认注销账户' }).tap()
  await page.getByText('确认注销', { exact: true }).tap()
  await page.getByText('账户已注销').waitFor()
  await page.waitForURL('**/pages/login/index')
  expect(await storedKeys(page)).toEqual(afterLogout)
})

test('a promoter saves a poster whose code can be scanned', async () => {
  const { page, buyer, errors } = await openRoad({ buyer: 'demo', start: '/pages/user/invitation' })
  await page.getByText('累计邀请12人').waitFor()
  await page.getByAltText('我的邀请二维码').waitFor()
  await page.getByText('立即邀请').tap()
  const poster = page.getByAltText('邀请海报')
  await poster.waitFor()
  // The list begins with the poster's width and height; the rest are the pixels, four values each,
  // so 300 × 300 gives 360,000.
  const [width = 0, height = 0, ...data] = await poster.evaluate((image: HTMLImageElement) => {
    const copy = document.createElement('canvas')
    copy.width = copy.height = 300
    const context = copy.getContext('2d')
    // The offsets move the poster so that the canvas holds its square from x 150 to 450 and y 340
    // to 640, where the code is. With a width of 600 that leaves 150 on either side.
    context?.drawImage(image, -150, -340)
    return [image.naturalWidth, image.naturalHeight, ...(context?.getImageData(0, 0, 300, 300).data ?? [])]
  })
  expect([width, height]).toEqual([600, 900])
  // The decoded text has to name this buyer, so a code that can be read but carries another id
  // fails as well.
  expect(decodeQR({ width: 300, height: 300, data: Uint8Array.from(data) })).toBe(`p=${buyer?.id}`)
  const download = page.waitForEvent('download')
  await page.getByText('保存图片').tap()
  expect((await download).suggestedFilename()).toMatch(/\.png$/)
  await page.getByText('已保存到相册').waitFor()
  expect(errors).toEqual([])
})
