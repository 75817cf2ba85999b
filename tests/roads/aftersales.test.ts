/*
 * Drives two after-sales cases through the phone app against the sandbox: a refund of one piece
 * that the platform decides, and a whole order that goes back by courier. The page is tapped as
 * the buyer would, while `step` moves the case from the other side. `step` takes the case from the
 * page's address, so the right case must be open at each call. What it changes is then seen
 * through `lookAgain`, which leaves the case and enters it by its new state.
 */
import type { Locator } from 'playwright'
import { expect, test } from 'vitest'
import { openRoad, type Road } from './road'

/**
 * Has no name, because `setFiles` wants one for each file; the test adds `1.svg` and `2.svg` to
 * this one small picture.
 */
const picture = { mimeType: 'image/svg+xml', buffer: Buffer.from('<svg xmlns="http://www.w3.org/2000/svg"/>') }

/** The case on the screen. */
const caseOf = ({ page }: Road) => new URL(page.url()).searchParams.get('aftersaleId')
const step = (road: Road, name: string, text = '') =>
  road.control('aftersale.step', { id: caseOf(road), step: name, text })

/** The order on its way that holds these goods. */
async function orderWith({ page }: Road, goods: RegExp): Promise<Locator> {
  // The locator returned is looked up anew at each use, so it still finds the card after the page
  // has been left and come back to.
  await page.getByRole('tab', { name: '待收货' }).tap()
  return page.locator('.order-card', { has: page.getByAltText(goods) })
}

/** Leaves a case and opens it again from the order, by the state that it has meanwhile come to. */
async function lookAgain({ page }: Road, entry: Locator): Promise<void> {
  // Works only if the case was entered from the page that holds `entry`. The tap waits until a
  // record with the new state's text is there, so it is also the check that the order shows that
  // state.
  await page.goBack()
  await entry.tap()
}

test('one of three pieces is refunded, against the merchant and through the platform', async () => {
  const road = await openRoad({ buyer: 'demo', start: '/pages/order/list' })
  const { page, errors } = road
  // An init script runs only in documents loaded after it, hence the reload. The real `now` is
  // kept first, or the new one would call itself without end.
  await page.addInitScript(() => {
    const { now } = Date
    Date.now = () => now() + 7_200_000 // the phone's clock is fast, and no deadline comes sooner for it
  })
  await page.reload()
  await (await orderWith(road, /黑加仑葡萄干/)).tap()
  await page.locator('.bar').getByText('售后', { exact: true }).tap()
  const sheet = page.getByRole('dialog')
  await sheet.getByRole('checkbox', { name: /黑加仑葡萄干/ }).tap()
  const line = sheet.locator('.item', { hasText: '黑加仑葡萄干' })
  // With the sign left in, `Number` would give NaN, and both comparisons further down would be
  // false. The sheet's total carries a different, full-width sign, so each reading removes its
  // own.
  const price = Number((await line.locator('b').innerText()).replace('¥', ''))
  // Two taps on minus bring three pieces down to one, so the refund may not be more than the price
  // read above.
  await line.getByLabel('减少').tap()
  await line.getByLabel('减少').tap()
  await sheet.getByText('下一步').tap()
  await sheet.getByText('申请退款').tap()
  await sheet.getByText('商品破损').tap()
  await sheet.getByText('下一步').tap()
  await sheet.getByText('确认信息').waitFor()
  await page.goBack() // one step, and nothing is lost
  await sheet.getByText('选择售后原因').waitFor()
  await sheet.getByText('下一步').tap()
  const amount = Number((await sheet.locator('strong').innerText()).replace('￥', ''))
  expect([amount > 0, amount <= price]).toEqual([true, true])
  // Waited for before the tap, since the event could otherwise pass unheard.
  const chooser = page.waitForEvent('filechooser')
  await sheet.getByText('上传凭证').tap()
  await (await chooser).setFiles(['1.svg', '2.svg'].map((name) => ({ name, ...picture })))
  await sheet.getByLabel('查看图片2').waitFor()
  await sheet.getByPlaceholder('请描述售后原因').fill('纸箱压扁了，葡萄干撒了一袋。')
  await sheet.getByText('提交申请').tap()

  await page.getByText('等待商家审核').waitFor()
  await page.getByText('纸箱压扁了，葡萄干撒了一袋。').waitFor()
  expect(await page.getByLabel(/^查看凭证/).count()).toBe(2)
  // Two hours less would stand here, 01 天 21 时, if the app counted the time left by the phone's
  // fast clock.
  await page.getByText(/还剩 01 天 23 时/).waitFor()
  step(road, 'refuse', '外箱完好，签收无异常')
  const record = page.locator('.record', { hasText: '仅退款' })
  await lookAgain(road, record.filter({ hasText: '商家拒绝退款' }))
  await page.getByText('外箱完好，签收无异常').waitFor()
  // The first tap opens the question, and the second one, inside the dialog, answers it with a
  // button of the same words.
  await page.getByText('平台介入', { exact: true }).tap()
  await page.getByRole('dialog').getByText('平台介入', { exact: true }).tap()
  await page.getByText('平台审核中').waitFor()
  step(road, 'platformYes')
  step(road, 'refund')
  await lookAgain(road, record.filter({ hasText: '退款成功' }))
  await page.getByRole('heading', { name: '退款成功' }).waitFor() // the order below says it too
  // Reading the amount as a number dropped its closing zeros: 12.5 has to be looked for as ¥12.50.
  await page.getByText(`¥${amount.toFixed(2)}`).waitFor()
  expect(errors).toEqual([])
})

test('a whole order goes back by courier, and its buttons follow every step', async () => {
  const road = await openRoad({ buyer: 'demo', start: '/pages/order/list' })
  const { page, errors } = road
  const order = await orderWith(road, /阳极活底戚风模/)
  // Takes the button to begin with, because a case can be opened from the order's card and from
  // the order's own page. It ends on the page of the new case, where `step` finds its id.
  const ask = async (button: Locator) => {
    await button.tap()
    const sheet = page.getByRole('dialog')
    await sheet.getByText('全选', { exact: true }).tap()
    await sheet.getByText('下一步').tap()
    await sheet.getByText('规格买错了').tap()
    await sheet.getByText('下一步').tap()
    await sheet.getByText('提交申请').tap()
    await page.getByText('等待商家审核').waitFor()
  }
  await ask(order.getByText('售后', { exact: true }))
  await page.goBack()
  // While the case is open the card offers no 售后. Comparing the whole text also catches a button
  // too many, and polling gives the list time to load again.
  await expect.poll(() => order.locator('.order-buttons').innerText()).toBe('查看物流\n确认收货')
  await order.tap()
  await page.locator('.record', { hasText: '待商家审核' }).tap()
  await page.getByText('取消申请').tap()
  await page.getByText('确定取消', { exact: true }).tap()
  await page.getByText('售后已关闭').first().waitFor()
  await page.goBack()
  await ask(page.locator('.bar').getByText('售后', { exact: true })) // the goods are free again

  // The second case is on the screen now, so this agrees to that one and not to the cancelled one.
  step(road, 'agree')
  await lookAgain(road, page.locator('.record', { hasText: '待买家退货' }))
  await page.getByText('填写物流', { exact: true }).tap()
  await page.getByText('请选择物流公司').tap()
  await page.getByText('确定', { exact: true }).tap()
  // Blanks around the number must not keep the form from being accepted.
  await page.getByPlaceholder('请输入物流单号').fill(' SF1234567890 ')
  await page.getByText('确认', { exact: true }).tap()
  await page.getByText('等待商家收货').waitFor()
  await page.getByText('SF1234567890').waitFor()
  for (const name of ['receive', 'pass', 'refund']) step(road, name)
  await lookAgain(road, page.locator('.record', { hasText: '退款成功' }))
  await page.getByText('返回首页').waitFor()
  await page.goBack()
  await page.getByText('已关闭').first().waitFor()
  expect(errors).toEqual([])
})
