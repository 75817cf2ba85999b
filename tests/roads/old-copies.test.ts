/*
 * Tests what a buyer sees when reads lag behind writes, and when the answer to a write is lost.
 * `openLate` opens a page with the delay switched on and adds helpers for tapping and for losing
 * an answer. The tests then compare the page with the sandbox's own records, which show whether an
 * action was carried out once or repeated.
 */
import { expect, test } from 'vitest'
import { partsOf } from '../../sandbox/families/order'
import { db } from '../../sandbox/kit'
import { openRoad } from './road'

/** The platform answers from copies that are three seconds old: what a buyer has done is done once, and stays done. */
async function openLate(buyer: 'demo' | 'new', start: string) {
  const road = await openRoad({ buyer, start })
  road.control('lag.set', { ms: 3000, money: 1000, order: 1000 })
  const { page, control } = road
  return {
    ...road,
    buyerId: road.buyer?.id ?? '',
    names: control('names') as Record<string, string>,
    tap: (text: string | RegExp) => page.getByText(text).filter({ visible: true }).first().tap(),
    // Must be called before the tap that sends the request, since it prepares the failure for a
    // matching call.
    lose: (match: string) => control('net.fail', { match, as: 'lost' }),
  }
}

test('a paid order asks for no money, neither right after the return nor among the orders', async () => {
  const { page, buyerId, tap, tapOutside } = await openLate('demo', '/pages/order/list')
  // Counts the unpaid parts in the sandbox's records, so the delay of the page's answers doesn't
  // matter. The first count is taken before paying.
  const due = () => partsOf(buyerId).filter(({ status }) => status === 0).length
  const before = due()
  await tap(/^立即支付/)
  await tap(/^确认支付¥/)
  await tapOutside('确认支付')
  await page.getByText('支付结果确认中').waitFor()
  // Counted at once, while the result is still being confirmed: waiting here would hide a pay
  // button that shows briefly.
  expect(await page.getByText('立即支付').filter({ visible: true }).count()).toBe(0)
  await page.getByText('支付成功').waitFor()
  await tap('查看订单')
  // `count` doesn't wait, so the list has to be there first. This needs at least two unpaid parts
  // at the start, as one is paid and another must still show.
  await page
    .getByText(/^立即支付/)
    .first()
    .waitFor()
  expect([due(), await page.getByText(/^立即支付/).count()]).toEqual([before - 1, before - 1])
  await expect.poll(() => page.locator('.host-page').count()).toBe(1) // no second list lies over the first
})

test('an order leads to its cashier though the platform does not know it yet', async () => {
  const { page, tap } = await openLate('demo', '/pages/cart/index')
  await tap(/^结算\([1-9]/)
  await tap(/^支付 ¥/)
  await page.getByText('提交中...').waitFor()
  // The first digit must be 1 to 9, so a cashier showing a zero amount doesn't pass.
  await page.getByText(/^确认支付¥[1-9]/).waitFor()
})

test('an address whose answer was lost is changed when the app says so, and reads so in the book', async () => {
  const { page, tap, lose, buyerId } = await openLate('demo', '/pages/user/address')
  await tap('编辑')
  await page.getByLabel('收货人').fill('王麦')
  lose('POST apis/user/buyer/address/update')
  await tap('保存地址')
  await page.getByText('保存成功').waitFor()
  await page.waitForURL('**/pages/user/address')
  await page.getByText('王麦').waitFor()
  await tap('删除')
  await page.getByRole('dialog').getByText('删除', { exact: true }).tap()
  await page.getByText('已删除').waitFor()
  // Read after the deletion, so the reloaded page must show exactly this many addresses and none
  // with the new name.
  const left = db.address.get(buyerId)?.length
  await page.reload()
  await page.getByText('编辑').first().waitFor()
  expect([await page.getByText('编辑').count(), await page.getByText('王麦').count()]).toEqual([left, 0])
})

test('a bill whose answer was lost is written once, and stands in the book that follows', async () => {
  const { page, tap, lose } = await openLate('demo', '/pages/assistant/index')
  await tap('记一笔')
  await page.getByText('当前记入').waitFor()
  // The keys spell 88.8. The page shows it as 88.80, and the record holds 8880, in hundredths.
  for (const text of ['鸡蛋', '8', '8', '.', '8']) await page.getByText(text, { exact: true }).last().click()
  lose('POST apis/ledger/buyer/bill/add')
  await tap('完成')
  await page.getByText('保存中').waitFor()
  await page.getByText('保存成功').waitFor()
  await page.getByText('88.80').first().waitFor()
  // A repeat that wrote the bill again would make this two.
  expect(db.ledger.bills.filter(({ amount }) => amount === 8880)).toHaveLength(1)
})

test('goods whose answer was lost are in the cart once', async () => {
  const { page, open, names, tap, lose, buyerId } = await openLate('new', '/')
  await open(`/pages/product/detail?id=${names['spu.single']}`)
  await tap('加入购物车')
  lose('POST apis/order/buyer/cart/add')
  await tap('确认加购')
  await page.getByText('加购中...').waitFor()
  await page.getByText('已加入购物车').waitFor()
  await tap('购物车')
  await page.getByText('结算(1)').waitFor()
  // One line with quantity 1: adding again would give either `[2]` or a second line. A missing
  // cart gives undefined and fails too.
  expect(db.cart.get(buyerId)?.map(({ quantity }) => quantity)).toEqual([1])
})
