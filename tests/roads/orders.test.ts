/*
 * Holds the buyer's order list and detail pages against a table of statuses, then pays, reorders
 * and pays again through the same screens. The expected texts come from the table, while order
 * number and amount are fetched from the sandbox server beside the page, with the buyer's own
 * token. Both tests need the seed data of the buyer "demo", and both end by checking that the road
 * gathered no errors.
 */
import { expect, test } from 'vitest'
import type { BuyerOrder } from '../../src/shared/order/orders'
import { openRoad, type Road } from './road'

/**
 * The name completes a sandbox name: '8' leads to `order.8` and `order.8.part`. Buttons are
 * compared as one string, so a changed order fails like a missing button.
 */
const statuses: [name: string, text: string, buttons: string][] = [
  ['0', '待支付', '取消订单 立即支付'],
  ['1', '待接单', '申请退款 催发货'],
  ['2', '已接单/待备货', '申请退款 催发货'],
  ['3', '备货中', '申请退款 催发货'],
  ['4', '称重中', '申请退款 催发货'],
  ['5', '待发货', '申请退款 催发货'],
  ['6', '部分发货', '售后 查看物流'],
  ['7', '已发货', '售后 查看物流 确认收货'],
  ['8', '已完成', '评价 售后 再来一单 申请开票'],
  ['10', '已取消', '再来一单'],
  ['11', '已关闭', '再来一单'],
]

async function orderOf({ sandbox, buyer, control }: Road, name: string): Promise<BuyerOrder> {
  const names = (await control('names')) as Record<string, string>
  const query = `orderId=${names[`order.${name}`]}&subOrderId=${names[`order.${name}.part`]}`
  const api = `http://127.0.0.1:${sandbox.port}/api.sandbox.test/apis/order/buyer`
  const answer = await fetch(`${api}/orderDetail?${query}`, { headers: { token: buyer?.token ?? '' } })
  return (await answer.json()).data
}

/** Without the time that runs down. */
const textOf = (buttons: string[]) => buttons.map((text) => text.replace(/\s*\d+:\d+$/, '').trim()).join(' ')

test('an order of every status shows its text, its amounts and what can be done with it', async () => {
  const road = await openRoad({ buyer: 'demo', start: '/pages/order/list' })
  const { page, errors } = road
  for (const [name, text, buttons] of statuses) {
    const { subOrderNo = '', actualPayAmount = 0 } = await orderOf(road, name)
    const card = page.locator('.order-card', { hasText: `¥${actualPayAmount.toFixed(2)}` }).filter({ hasText: text })
    await expect
      .poll(async () => {
        // Cards further down may not be loaded yet, so a miss scrolls on by one visible height
        // before the next poll.
        const isHere = (await card.count()) > 0
        if (!isHere) await page.locator('.orders').evaluate((area) => area.scrollBy(0, area.clientHeight))
        return isHere
      })
      .toBe(true)
    expect(textOf(await card.first().locator('.order-buttons button').allInnerTexts())).toBe(buttons)

    await card.first().tap()
    await page.getByText(subOrderNo).waitFor()
    await page.locator('.nav-bar', { hasText: text }).last().waitFor()
    // The total here has the full-width ￥, the card in the list the narrow ¥.
    expect(await page.locator('.total strong').innerText()).toBe(`￥${actualPayAmount.toFixed(2)}`)
    expect(textOf(await page.locator('.bar .order-buttons button').allInnerTexts())).toBe(buttons)
    await page.goBack()
    // A detail page still in the document would give the next round two matches, and `innerText`
    // throws on those.
    await page.locator('.order-detail').waitFor({ state: 'detached' })
  }
  expect(errors).toEqual([])
})

test('buying an order again and paying it ends with the paid order in the list', async () => {
  const { page, errors, tapOutside } = await openRoad({ buyer: 'demo', start: '/pages/order/list' })
  const payThere = async () => {
    await page.getByText(/^确认支付/).tap()
    await tapOutside('确认支付')
    await page.getByText('支付成功').waitFor()
    await page.getByText('查看订单').tap()
    await page.getByRole('tab', { name: '全部' }).waitFor()
  }
  // A locator is looked up anew at each use, so `card` means the top visible card of whichever
  // list or tab is shown.
  const card = page.locator('.order-card:visible').first() // the paid order's list lies over the one it began in

  const pay = card.getByText('立即支付')
  const timeLeft = await pay.innerText()
  // The button carries the time left, so its text has to change within three seconds if the
  // countdown runs.
  await expect.poll(() => pay.innerText(), { timeout: 3000 }).not.toBe(timeLeft)
  await pay.tap()
  await payThere()
  await card.getByText('待接单').waitFor()

  await page.getByRole('tab', { name: '已完成' }).tap()
  await card.getByText('再来一单').tap()
  await page.getByRole('button', { name: /^支付 ¥/ }).tap()
  await payThere()
  await page.getByRole('tab', { name: '待发货' }).tap()
  await card.getByText('待接单').waitFor()
  expect(errors).toEqual([])
})
