/*
 * Follows two long roads through the ledger: a new buyer who types a bill and imports a paid
 * order, and a partner who joins a team's book, gets more rights, loses them and is put out. The
 * pages are used as a buyer would, while `db` and `control` set up budgets, rights and failures
 * behind their back. In the second test two phones share one road, and what the admin or the
 * sandbox changes has to reach the partner's page by a pull, a reload or the next tap.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { db } from '../../sandbox/kit'
import { openPhone, openRoad } from './road'

const HOME = 'pages/assistant/index'
const tap = (page: Page, text: string) => page.getByText(text, { exact: true }).last().click()

/** A finger draws the page down, and the page is through with loading. */
async function pullDown(page: Page): Promise<void> {
  const area = page.locator('.assistant-page .scroller')
  const { x, y } = (await area.boundingBox()) ?? { x: 0, y: 0 }
  // Playwright's touchscreen can only tap, so the drag is sent through the Chrome DevTools
  // Protocol, which ties this helper to Chromium.
  const finger = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', down?: number) =>
    finger.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: down === undefined ? [] : [{ x: x + 150, y: y + down }],
    })
  await touch('touchStart', 200)
  // From 200 to 460 the finger travels 260 px down, in steps, as a real drag would. `touchEnd`
  // comes without `down` and so sends an empty list of points.
  for (const down of [230, 300, 380, 460]) await touch('touchMove', down)
  await touch('touchEnd')
  await area.locator('[data-state="resting"]').waitFor({ state: 'attached' })
}

test('eggs for 12.5 take seven taps, and a paid order is noted once', { timeout: 90_000 }, async () => {
  const { page, open, buyer, sandbox, tapOutside } = await openRoad({ buyer: 'new', start: HOME })
  await page.getByText('还没有记账记录').waitFor()
  const [book] = [...db.ledger.books.values()].filter((one) => one.ownerUserId === buyer?.id)
  if (!book || !buyer) throw new Error('the buyer has no book')
  const month = { year: new Date().getFullYear(), month: new Date().getMonth() + 1 }
  // 10_000 hundredths are the ¥100 that the page shows below. `getMonth()` counts from 0, hence
  // the 1 added above.
  db.ledger.budgets.push({ id: '1', bookId: book.id, ...month, budgetType: 1, categoryId: '', amount: 10_000 })

  // The seven taps: open the form, choose eggs, four keys for 12.5, and done.
  for (const text of ['记一笔', '鸡蛋', '1', '2', '.', '5', '完成']) await tap(page, text)
  await page.getByText('已用 ¥12.50 / ¥100').waitFor()
  await page.getByLabel('显示金额').click()
  expect(await page.locator('.summary-card').innerText()).toContain('本月支出\n¥12.50')
  await tap(page, '统计')
  await page.getByRole('button', { name: /^成本/ }).click()
  await page.getByLabel(/12\.5元/).click()
  await page.getByText('共 1 笔').waitFor()

  const place = { province: '浙江省', city: '杭州市', district: '西湖区', detailAddress: '文三路1号', houseNumber: '1' }
  // The address goes in by a plain request under the buyer's own token, without a walk through the
  // address form.
  await fetch(`http://127.0.0.1:${sandbox.port}/api.sandbox.test/apis/user/buyer/address/add`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: `Bearer ${buyer.token}` },
    body: JSON.stringify({ ...place, receiverName: '王麦', receiverPhone: buyer.phone }),
  })
  await open(`/pages/product/detail?id=${db.names['spu.single']}`)
  await page.getByText('立即购买').tap()
  await page.getByRole('button', { name: /^支付 ¥/ }).tap()
  await page.getByText(/^确认支付¥/).tap()
  await tapOutside('确认支付')
  await page.getByText('支付成功').waitFor()

  await open(`/${HOME}`)
  await page.getByText('购物入账 · 1 笔待入账').click()
  await page.getByRole('checkbox').click()
  await page.getByText(/请选择记账分类/).click()
  await tap(page, '确定')
  await tap(page, '确认入账')
  await page.getByText('导入成功').waitFor()
  await page.getByText('待处理').waitFor({ state: 'detached' })
  // The typed bill carries 0 and the imported one 1, in the order they were stored. An order noted
  // twice would give [0, 1, 1].
  expect(db.ledger.bills.filter((one) => one.bookId === book.id).map((one) => one.isOrderBill)).toEqual([0, 1])
})

test('a partner joins by QR code, sees what he may, and nothing once he is out', { timeout: 90_000 }, async () => {
  const road = await openRoad({ buyer: 'demo' })
  const { page, control, open } = road
  const id = db.names['book.admin'] ?? ''
  // The app finds the chosen book under this key when it starts, so it has to be written before
  // `open`.
  await page.evaluate((book) => localStorage.setItem('assistant_selected_book_id', JSON.stringify(book)), id)
  await open('/pages/assistant/invite-team-members')
  await page.getByText('使用酥禾仓扫一扫').waitFor()
  await page.waitForTimeout(300) // the code is being drawn
  const photo = await page.locator('.qr').screenshot()

  // `openPhone` is handed a buyer with an `id`, so `buyerId` is taken out here and passed under
  // that name; `login` keeps the rest.
  const { buyerId, ...login } = control('buyer.create') as { buyerId: string; phone: string; token: string }
  const partner = await openPhone(road, { id: buyerId, ...login }, 'pages/assistant/join-team-book')
  // Not awaited yet: the wait has to be running when the tap opens the chooser.
  const chooser = partner.waitForEvent('filechooser')
  await partner.getByText('扫码加入').click()
  await (await chooser).setFiles({ name: 'code.png', mimeType: 'image/png', buffer: photo })
  await partner.getByText('张小禾 邀请你加入').waitFor()
  await tap(partner, '确定进入账本')
  await partner.getByText('加入成功').waitFor()

  // he sees his own bills alone, until the admin lets him see more
  await partner.goto(`${road.url}${HOME}`)
  await partner.getByText('团队 · 成员').waitFor()
  await partner.getByText('还没有记账记录').waitFor()
  expect(await partner.getByText('本月预算(元)').count()).toBe(0)
  await open('/pages/assistant/book-settings')
  await page.getByText(db.login.buyers.get(buyerId)?.nickname ?? '').click()
  await tap(page, '全部明细')
  await tap(page, '管理')
  await tap(page, '保存权限')
  await page.getByText('权限已保存').waitFor()
  // The partner's page has been open since before the rights were saved. The pull alone has to
  // fetch them, with no reload.
  await pullDown(partner)
  await partner.getByText('本月预算(元)').waitFor()
  await partner.locator('.ledger-bill-row').first().waitFor()

  // a list without bills proves that there are none only to who may read them, and has asked for all
  await tap(partner, '明细')
  await partner.getByPlaceholder('搜索商品、备注').fill('无此物')
  await tap(partner, '搜索')
  await partner.getByText('没有找到相关账单').waitFor()
  const member = db.ledger.members.find((one) => one.bookId === id && one.userId === buyerId)
  // With this one right left, the page has to speak of missing rights. "No bills" would be a claim
  // it cannot prove.
  if (member) member.codes = ['LEDGER_BILL_VIEW_SUMMARY']
  await partner.reload()
  await partner.getByText('暂无账单明细查看权限').waitFor()
  // With both calls dropped the page cannot learn what the partner may see, so it has to report a
  // failure to load rather than missing rights. The retry after `net.clear` then gets the true
  // answer.
  for (const call of ['book-member/members', 'permission/current'])
    control('net.fail', { match: `GET apis/ledger/buyer/${call}`, as: 'drop' })
  await partner.reload()
  await partner.getByText('加载失败').waitFor()
  control('net.clear')
  await partner.getByRole('button', { name: '重试' }).click()
  await partner.getByText('暂无账单明细查看权限').waitFor()

  // Keeps each entry that differs in book or in buyer, so only this partner's place in this book
  // goes.
  db.ledger.members = db.ledger.members.filter((one) => one.bookId !== id || one.userId !== buyerId)
  await tap(partner, '明细')
  await partner.getByText('我的个人账本').waitFor()
  await partner.getByText('还没有记账记录').waitFor()
  // The whole of `localStorage` is searched along with the visible text, so a stored copy of the
  // team's name or id fails the test as well.
  const left = await partner.evaluate(() => document.body.innerText + JSON.stringify({ ...localStorage }))
  expect(left).not.toMatch(new RegExp(`幸福烘焙店|${id}`))
})
