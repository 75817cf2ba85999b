/*
 * Walks a browser through ordering and paying in the shop's pages, then holds what the screen says
 * against what the server says. Each test opens a road with its own buyer, taps by visible text
 * and uses `control` to lose an answer or to settle a payment from the server's side. The helpers
 * ask the server with the buyer's own token, so they see his orders and cart without going through
 * the app's cache. Waiting for a text is also a check here: if it does not appear, the test fails.
 */
import { expect, test } from 'vitest'
import { logIn } from './phone'
import { openRoad, type Road } from './road'

/** The server's word on the buyer's orders and cart, or on what else is his. */
async function askServer(road: Road, path: string, body?: object, family = 'order/buyer') {
  // A body turns the call into a POST, and without one it is a GET, so a query has to be written
  // into the path itself. `family` picks the group of endpoints; the address test passes its own.
  const answer = await fetch(`http://127.0.0.1:${road.sandbox.port}/api.sandbox.test/apis/${family}/${path}`, {
    method: body ? 'POST' : 'GET',
    headers: { 'content-type': 'application/json', authorization: `Bearer ${road.buyer?.token}` },
    body: body && JSON.stringify(body),
  })
  return (await answer.json()).data
}
/**
 * Relies on the server listing the newest order first, so a page of one is enough. For a buyer
 * without orders the list is empty and the result is undefined, which the address test takes as
 * proof that nothing was ordered.
 */
const newestOrder = async (road: Road) => (await askServer(road, 'pageOrders', { pageNum: 1, pageSize: 1 })).list[0]

/** The lines that stand ticked in the demo buyer's cart. */
async function tickedLines(road: Road): Promise<string[]> {
  // The cart comes in groups, so their items are flattened first. A line that is ticked but not
  // available is left out.
  const { groups } = await askServer(road, 'cart/groupList')
  const items: { id: string; checked: boolean; available: boolean }[] = groups.flatMap(
    ({ items }: { items: [] }) => items,
  )
  return items.filter(({ checked, available }) => checked && available).map(({ id }) => id)
}

/**
 * The cashier is shown as another app inside an iframe, and a locator on the page does not look
 * into frames.
 */
const cashier = ({ page }: Road) => page.frameLocator('iframe[title="其他应用"]')

test('from the cart through coupon, order and cashier to a paid order', async () => {
  const road = await openRoad({ buyer: 'demo', start: '/pages/cart/index' })
  const { page } = road
  await page.getByText(/^结算\(/).tap()

  const pay = page.getByRole('button', { name: /^支付 ¥/ })
  await pay.waitFor()
  // Read before paying, because the order takes these lines out of the cart and they could not be
  // counted afterwards.
  const ordered = await tickedLines(road)
  // The button's label carries the amount, so comparing labels is enough to see that giving up the
  // coupon changed the price.
  const withCoupon = await pay.innerText()
  await page.getByText('优惠券', { exact: true }).tap()
  // The coupon is already chosen when the page opens; tapping its mark gives it up.
  await page.getByAltText('已选择').tap()
  await page.getByText('确定', { exact: true }).tap()
  await page.getByText('未使用').waitFor()
  expect(await pay.innerText()).not.toBe(withCoupon)
  // Everything up to the last ¥ is cut away, so "支付 ¥128.50" becomes the number 128.5.
  const amount = Number((await pay.innerText()).replace(/^.*¥/, ''))
  await pay.tap()

  // The app's button is matched with the bare number, the cashier with two decimals: for 128.5
  // these are ¥128.5 and ¥128.50.
  await page.getByText(`确认支付¥${amount}`).tap()
  await cashier(road)
    .getByText(`¥${amount.toFixed(2)}`)
    .waitFor()
  await road.tapOutside('确认支付')
  await page.getByText('支付成功').waitFor()
  // The amount may stand in several places, and waiting on a locator with more than one match
  // would throw, so one is picked.
  await page
    .getByText(`¥${amount.toFixed(2)}`)
    .last()
    .waitFor()

  const { orderId } = await newestOrder(road)
  const order = await askServer(road, `orderDetail?orderId=${orderId}&subOrderId=`)
  // The server has to agree with both choices made on the page: the amount on the button is what
  // was paid, and no coupon was used up.
  expect(order).toMatchObject({ orderStatus: 1, actualPayAmount: amount, couponAmount: 0 })
  // The first value guards the second: had only one line been ticked, an empty cart would not show
  // that an order clears several lines at once.
  expect([ordered.length > 1, await tickedLines(road)]).toEqual([true, []])

  // the pages below know it too: the order is made, the lines are gone
  await page.goBack()
  await page.getByText('订单已提交').waitFor()
  await page.goBack()
  await page.getByText('结算(0)').waitFor()
  expect(road.errors).toEqual([])
})

test('a payment may fail, be closed or be left waiting, and the app may end meanwhile', async () => {
  const road = await openRoad({ buyer: 'demo' })
  const { page, open, control } = road
  // The sandbox gives the ids of its records by name, so no product id is written down here.
  const names = (await control('names')) as Record<string, string>
  await open(`/pages/product/detail?id=${names['spu.single']}`)
  await page.getByText('立即购买').tap()
  await page.getByRole('button', { name: /^支付 ¥/ }).tap()
  await page.getByText('微信').tap()
  await page.getByText('确认支付').tap()
  await road.tapOutside('支付失败')
  await page.getByText('余额不足').waitFor()

  await page.getByText('重新支付').tap()
  // He comes back from the cashier without a result, which the app has to tell apart from the
  // failed payment above.
  await road.tapOutside('返回商家')
  await page.getByText('尚未完成支付').waitFor()

  await page.getByText('立即支付').tap()
  await road.tapOutside('处理中')
  await page.getByText('支付处理中').waitFor()

  // Picks the payment's number out of the record the app keeps in localStorage. Without a record
  // the result is undefined, which also differs from the earlier number, so the last check accepts
  // a record that was removed as well as one that was replaced.
  const newestPayment = async () =>
    /ZF\d+/.exec((await page.evaluate(() => localStorage.getItem('pending_payment'))) ?? '')?.[0]
  const paying = await newestPayment()
  // Leaving the app's origin ends its scripts but keeps its localStorage. The number has to be
  // read before this, since the blank page has no access to that storage.
  await page.goto('about:blank')
  // The payment changes while no page is running, so the app can learn of it only by asking after
  // its next start.
  control('cashier.set', { payStatus: 2 })
  await open('/pages/order/list')
  const newest = page.locator('.order-card').first()
  await newest.getByText('待接单').waitFor()
  await newest.getByText('韩式麻薯预拌粉').waitFor()
  // Polled, because the order list may be drawn before the app has dealt with its old record.
  await expect.poll(newestPayment).not.toBe(paying)
})

test('an order without an answer is asked about after a cleared cache and a new login', async () => {
  const { page, open, control, buyer } = await openRoad({ buyer: 'demo' })
  const names = (await control('names')) as Record<string, string>
  const buy = async () => {
    await open(`/pages/product/detail?id=${names['spu.single']}`)
    await page.getByText('立即购买').tap()
    await page.getByRole('button', { name: /^支付 ¥/ }).tap()
  }
  // Only the first submit goes without an answer; `times: 1` leaves later ones alone.
  control('net.fail', { match: 'POST apis/order/buyer/submitOrder', as: 'lost', times: 1 })
  await buy()
  await page.getByText('留在本页').waitFor()

  await open('/pages/user/settings')
  await page.getByText('清除缓存').tap()
  await page.getByText('确定', { exact: true }).tap()
  await page.getByText('缓存已清除').waitFor()
  await page.getByRole('button', { name: '退出登录' }).tap()
  await page.getByText('确定', { exact: true }).tap()
  await page.waitForURL('**/pages/login/index*')
  // The same phone number logs in again, so what the app remembers of the unanswered order still
  // concerns this buyer.
  await logIn(page, buyer?.phone ?? '')
  await page.waitForURL('**/pages/home/index*')
  await buy()
  // This warning can come only if the trace of the first order outlived both the cleared cache and
  // the logout. Without it, the second purchase would go straight on to payment.
  await page.getByText('订单可能已提交').waitFor()
})

test('an address that was edited on another phone is seen before the order goes there', async () => {
  // A new buyer has no orders yet, so one that was made too early would show up at once.
  const road = await openRoad({ buyer: 'new' })
  const { page, open, control } = road
  const place = { province: '浙江省', city: '杭州市', district: '西湖区', detailAddress: '文三路1号' }
  const address = { ...place, receiverName: '王麦', receiverPhone: '13900139006' }
  const { addressId } = await askServer(road, 'add', address, 'user/buyer/address')
  const names = (await control('names')) as Record<string, string>
  await open(`/pages/product/detail?id=${names['spu.single']}`)
  await page.getByText('立即购买').tap()
  const pay = page.getByRole('button', { name: /^支付 ¥/ })
  // The page must have shown the old city before the edit; otherwise it might load the new one at
  // once and the first tap would rightly order.
  await page.getByText('杭州市').waitFor()

  // Written straight to the server, so the open page is not told.
  await askServer(road, 'update', { ...address, addressId, city: '乌鲁木齐市' }, 'user/buyer/address')
  // The first tap only brings up the changed address and makes no order. The second one, given
  // with the new city in sight, does.
  await pay.tap()
  await page.getByText('乌鲁木齐市').waitFor()
  expect(await newestOrder(road)).toBeUndefined()
  await pay.tap()
  await page.getByText(/^确认支付¥/).waitFor()
  expect(await newestOrder(road)).toBeDefined()
})

test('a payment that is still open bars another one, even when the app has lost its cache and was started anew', async () => {
  const road = await openRoad({ buyer: 'demo' })
  const { page, open, control } = road
  const names = (await control('names')) as Record<string, string>
  await open(`/pages/product/detail?id=${names['spu.single']}`)
  await page.getByText('立即购买').tap()
  await page.getByRole('button', { name: /^支付 ¥/ }).tap()
  await page.getByText('确认支付').tap()
  control('net.fail', { match: 'GET apis/order/buyer/cashier/getPaymentResult', as: 'lost', times: 1 })
  await road.tapOutside('处理中')
  await page.getByText('支付处理中').waitFor() // asked again
  // The id is taken from the server because the cache is about to be cleared.
  const { orderId } = await newestOrder(road)

  await open('/pages/user/settings')
  await page.getByText('清除缓存').tap()
  await page.getByRole('button', { name: '确定' }).tap()
  await page.getByText('缓存已清除').waitFor()
  await open(`/pages/payment/index?orderId=${orderId}`)
  await page.getByText('确认支付').tap()
  await page.getByText('支付处理中').waitFor()
  // No cashier was opened, so no second payment was begun. The count does not wait by itself,
  // hence it is taken only after the waiting text has appeared.
  expect(await page.locator('iframe[title="其他应用"]').count()).toBe(0)
})

test('a reload takes nothing from an order, and makes no second one of it', async () => {
  const road = await openRoad({ buyer: 'demo' })
  const { page, open, control } = road
  const names = (await control('names')) as Record<string, string>
  const pay = page.getByRole('button', { name: /^支付 ¥/ })
  await open(`/pages/product/detail?id=${names['spu.single']}`)
  await page.getByText('立即购买').tap()
  await page.getByText('文三路').tap()
  await page.waitForURL('**/pages/user/address*')
  // The reload falls into the middle of choosing, so the address page must still know that its
  // choice belongs to the open order.
  await page.reload()
  await page.getByText('愚园路').tap()
  await page.waitForURL('**/pages/order/confirm*')
  await page.getByText('愚园路').waitFor()
  await page.getByPlaceholder('填写备注信息').fill('早上送')
  const before = await pay.innerText()

  // What must outlive a reload: address, remark and price. The remark is polled because
  // `inputValue` reads at once and would not wait for the draft to be put back.
  const expectAll = async () => {
    await page.getByText('愚园路').waitFor()
    await expect.poll(() => page.getByPlaceholder('填写备注信息').inputValue()).toBe('早上送')
    expect(await pay.innerText()).toBe(before)
  }
  await page.reload()
  await expectAll()

  // Only the total matters, so one order per page is enough. With 12 orders before, there must be
  // 13 at the end, although the pay button is tapped twice.
  const { total } = await askServer(road, 'pageOrders', { pageNum: 1, pageSize: 1 })
  control('net.fail', { match: 'POST apis/order/buyer/submitOrder', as: 'lost', times: 1 })
  await pay.tap()
  await page.getByText('留在本页').waitFor()
  await page.reload()
  await expectAll()
  await pay.tap()
  await page.getByText(/^确认支付¥/).waitFor()
  expect(await askServer(road, 'pageOrders', { pageNum: 1, pageSize: 1 })).toMatchObject({ total: total + 1 })

  await page.reload()
  await page.getByText(/^确认支付¥/).waitFor()
  await page.goBack()
  await page.getByText('订单已提交，请在“我的订单”中查看').waitFor()
  await page.waitForURL('**/pages/home/index')
})
