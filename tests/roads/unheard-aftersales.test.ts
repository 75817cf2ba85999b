/*
 * Plays the case where the server has carried out a request but the buyer never hears of it, for
 * refunds, return parcels and reviews. Each test fills in a form, orders the sandbox to lose the
 * answer or the request, submits, and then submits again with the same or corrected words. What
 * counts in the end is what the server holds, so the refund tests compare the number of cases in
 * the sandbox's state before and after.
 */
import { expect, test } from 'vitest'
import type { Aftersale } from '../../sandbox/families/aftersale'
import { openRoad, type Road } from './road'

const AFTERSALES = 'apis/order/buyer/aftersales'
const REVIEWS = 'apis/order/buyer/reviews'

async function casesOf({ control, buyer }: Road): Promise<Aftersale[]> {
  // This reads the sandbox's own state and not an answer to the app, so it is unaffected by the
  // network failures the tests order.
  const { cases } = (await control('state', { family: 'aftersale' })) as { cases: Map<string, Aftersale> }
  return [...cases.values()].filter((one) => one.buyerId === buyer?.id)
}

/** The server acts, its answer is lost, and the look after it finds no network either. */
function loseAnswer({ control }: Road, call: string, look: string): void {
  // Both failures are used up after one call, so the next submit and the look after it get
  // through.
  control('net.fail', { match: call, as: 'lost', times: 1 })
  control('net.fail', { match: look, as: 'drop', times: 1 })
}
const readUnknown = ({ page }: Road): Promise<void> => page.getByText('没有收到结果，请检查网络后查看').waitFor()

/** Asks for one piece of the raisins, up to the last button. */
async function fillRefund({ page }: Road) {
  await page.getByRole('tab', { name: '待收货' }).tap()
  // The order is found by the alt text of its product's picture, and the card around it gives the
  // button that belongs to it.
  const order = page.locator('.order-card', { has: page.getByAltText(/黑加仑葡萄干/) })
  await order.getByText('售后', { exact: true }).tap()
  const sheet = page.getByRole('dialog')
  await sheet.getByRole('checkbox', { name: /黑加仑葡萄干/ }).tap()
  const line = sheet.locator('.item', { hasText: '黑加仑葡萄干' })
  // Two taps bring the quantity down to one, which leaves room for the first test to correct it
  // upwards.
  await line.getByLabel('减少').tap()
  await line.getByLabel('减少').tap()
  await sheet.getByText('下一步').tap()
  await sheet.getByText('申请退款').tap()
  await sheet.getByText('商品破损').tap()
  await sheet.getByText('下一步').tap()
  await sheet.getByText('提交申请').waitFor()
  // These are locators and not elements, so the caller can go on using them after a reload.
  return { sheet, line }
}

test('a refund that was corrected after a lost answer is shown as it stands', async () => {
  const road = await openRoad({ buyer: 'demo', start: '/pages/order/list' })
  const { page } = road
  // The seed may hold cases of this buyer already, so the tests compare with the count at the
  // start.
  const { length } = await casesOf(road)
  const { sheet, line } = await fillRefund(road)
  // The submit reaches the server and makes a case; the list of cases, where the app would look
  // for it, cannot be reached.
  loseAnswer(road, `POST ${AFTERSALES}/applyRefund`, `POST ${AFTERSALES}/page`)
  await sheet.getByText('提交申请').tap()
  await readUnknown(road)
  await sheet.getByText('上一步').tap()
  await sheet.getByText('上一步').tap()
  // The second request asks for one piece more than the case that the server already has.
  await line.getByLabel('增加').tap()
  await sheet.getByText('下一步').tap()
  await sheet.getByText('下一步').tap()
  road.control('net.fail', { match: 'GET apis/order/buyer/orderDetail', as: 'drop', times: 2 }) // the case needs no order
  await sheet.getByText('提交申请').tap()
  await page.getByText('该商品已提交过售后申请，请核对').waitFor()
  await page.getByText('等待商家审核').waitFor()
  // The case shows x1 and not the corrected quantity, because the first request is the one that
  // was carried out.
  await page.getByText('x1', { exact: true }).filter({ visible: true }).waitFor()
  expect(await casesOf(road)).toHaveLength(length + 1)
})

test.each(['reload', 'new tab, without its draft'])(
  'a refund whose answer was lost is found again after a %s, and not asked for twice',
  async (start) => {
    const road = await openRoad({ buyer: 'demo', start: '/pages/order/list' })
    const { page, errors } = road
    const { length } = await casesOf(road)
    const { sheet } = await fillRefund(road)
    loseAnswer(road, `POST ${AFTERSALES}/applyRefund`, `POST ${AFTERSALES}/page`)
    await sheet.getByText('提交申请').tap()
    await readUnknown(road)
    errors.length = 0 // of the lost answers
    if (start === 'reload') {
      await page.reload()
      await page.getByRole('tab', { name: '待收货' }).tap()
      const order = page.locator('.order-card', { has: page.getByAltText(/黑加仑葡萄干/) })
      await order.getByText('售后', { exact: true }).tap()
      // After the reload the sheet goes on with 下一步 straight away: the goods and the reason need
      // not be chosen again.
      await sheet.getByText('下一步').tap()
      await sheet.getByText('商品破损').waitFor()
      await sheet.getByText('下一步').tap()
      await sheet.getByText('提交申请').tap()
      await page.getByText('等待商家审核').waitFor()
    } else {
      // A tab of the same context shares its local storage, so the buyer is still logged in, but
      // the sheet has to be filled in from the start.
      const other = await page.context().newPage()
      await other.goto(`${road.url}pages/order/list`)
      // The helper takes its page from the road, so a copy of the road with the other page makes
      // it work in the new tab.
      await (await fillRefund({ ...road, page: other })).sheet.getByText('提交申请').tap()
      // Here the app does not go to the case by itself but offers it with a button.
      await other.getByRole('button', { name: '查看售后' }).tap()
      await other.getByText('等待商家审核').waitFor()
    }
    expect([(await casesOf(road)).length, errors]).toEqual([length + 1, []])
  },
)

test("another phone's refund of the same goods is not taken for this one's", async () => {
  const road = await openRoad({ buyer: 'demo', start: '/pages/order/list' })
  const { page, sandbox, control, buyer } = road
  let goods = {}
  page.on('request', (request) => {
    // The app's own request for the amount names the chosen goods, and the body is kept so that
    // the other phone can ask for exactly the same.
    if (request.url().endsWith('calculateRefundAmount')) goods = request.postDataJSON()
  })
  const { sheet } = await fillRefund(road)
  const { length } = await casesOf(road)
  // Same buyer and same goods, but another reason: that difference is what keeps this case from
  // passing for the one on the page.
  await fetch(`http://127.0.0.1:${sandbox.port}/api.sandbox.test/${AFTERSALES}/applyRefund`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', token: buyer?.token ?? '' },
    body: JSON.stringify({ ...goods, aftersaleType: 'REFUND_ONLY', reason: '106', reasonDesc: '另一台手机' }),
  })
  // Unlike `lost`, `drop` keeps the request from the server, so the other phone's case is the only
  // new one so far.
  control('net.fail', { match: `POST ${AFTERSALES}/applyRefund`, as: 'drop', times: 1 })
  await sheet.getByText('提交申请').tap()
  await page.getByText('网络连接失败，请检查网络').waitFor() // the look has found that it never arrived
  await page.getByText('知道了').tap()
  await sheet.getByText('提交申请').tap()
  await page.getByText('等待商家审核').waitFor()
  await page.getByText('商品破损', { exact: true }).waitFor() // the sheet on the page below names it with its label
  // One case comes from the other phone and one from the second submit on the page.
  expect(await casesOf(road)).toHaveLength(length + 2)
})

test('a parcel and a review that were corrected after a lost answer are not called sent', async () => {
  const road = await openRoad({ buyer: 'demo' })
  const { page, control, open } = road
  // The parcel form is reached from a case in status 1, whose page offers 填写物流.
  const sent = (await casesOf(road)).find(({ status }) => status === 1)
  await open(`/pages/aftersales/detail?aftersaleId=${sent?.id}`)
  await page.getByText('填写物流', { exact: true }).tap()
  await page.getByText('请选择物流公司').tap()
  await page.getByText('确定', { exact: true }).tap()
  const number = page.getByPlaceholder('请输入物流单号')
  await number.fill('SF-WRONG')
  // For a parcel the app looks at the case itself, so getDetail is the call that has to fail.
  loseAnswer(road, `POST ${AFTERSALES}/return-shipment`, `GET ${AFTERSALES}/getDetail`)
  await page.getByText('确认', { exact: true }).tap()
  await readUnknown(road)
  await number.fill('SF-RIGHT')
  await page.getByText('确认', { exact: true }).tap()
  await page.getByText('该商品已提交过退货信息，请核对').waitFor()
  // The number shown is the one the server took first, not the one typed last.
  await page.getByText('SF-WRONG').waitFor()

  const names = (await control('names')) as Record<string, string>
  control('order.step', { subOrderId: names['order.parcels.part'], to: 8 })
  await open('/pages/order/list')
  await page.getByRole('tab', { name: '已完成' }).tap()
  await page.locator('.order-card', { hasText: '共 8 件' }).first().getByText('评价', { exact: true }).tap()
  const row = page.locator('.review-product.selection').first()
  await row.getByText('评价').tap()
  const words = page.getByPlaceholder('请输入不少于10个字的描述')
  await words.fill('起酥层次分明，黄油香很足')
  // For a review the look goes to the buyer's own reviews.
  loseAnswer(road, `POST ${REVIEWS}/create`, `POST ${REVIEWS}/myPage`)
  await page.getByText('发布', { exact: true }).tap()
  await readUnknown(road)
  await words.fill('烤出来是塌的，不会再买了')
  await page.getByText('发布', { exact: true }).tap()
  await page.getByText('该商品已提交过评价，请核对').waitFor()

  // The first review stands on the server, so the row now offers a follow-up instead of a new
  // review.
  await row.getByText('追评').tap()
  await page.getByPlaceholder('补充你的评价内容').fill('又烤了两炉，还是塌的，退货了')
  // The follow-up itself gets through; what fails is the order loaded after it, and just once, so
  // that 重试 succeeds.
  control('net.fail', { match: 'GET apis/order/buyer/orderDetail', as: 'drop', times: 1 })
  await page.getByText('提交追评').tap()
  await page.getByRole('button', { name: '重试' }).waitFor()
  expect(await row.getByText('追评').isDisabled()).toBe(true) // what was done is not offered again
  await page.getByRole('button', { name: '重试' }).tap()
  await row.getByText('已评价').waitFor()
})
