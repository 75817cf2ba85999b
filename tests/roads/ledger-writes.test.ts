/*
 * Checks what the ledger has stored after answers were lost, logins ended or two phones worked on
 * the same book. The tests act through the pages and then read the sandbox's `db` directly, so a
 * message of success alone is not enough. `openBook` opens the road for the demo buyer and adds
 * the id of the personal book and `fail`, which makes chosen calls go wrong until `net.clear` or
 * until their `times` are used up. Amounts are typed in yuan and stored in hundredths.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { db } from '../../sandbox/kit'
import { toYuan } from '../../sandbox/money'
import { logIn, type Buyer } from './phone'
import { openPhone, openRoad } from './road'

const RECORD = 'pages/assistant/record'
/**
 * Exact, so that "8" does not hit "88.8"; the last match, because a page further down may hold the
 * same text.
 */
const tap = (page: Page, text: string) => page.getByText(text, { exact: true }).last().click()

/**
 * `fail` puts the common path in place of the blank: "POST bill/add" becomes "POST
 * apis/ledger/buyer/bill/add". Without `times` the failure has no set number of uses.
 */
async function openBook(start: string) {
  const road = await openRoad({ buyer: 'demo', start })
  const { control } = road
  /** What becomes of calls such as "POST bill/add". */
  const fail = (call: string, as: string, times?: number) =>
    control('net.fail', { match: call.replace(' ', ' apis/ledger/buyer/'), as, times, text: '操作太频繁' })
  return { ...road, id: db.names['book.personal'] ?? '', buyer: road.buyer as Buyer, fail }
}

test('a bill whose answer is lost is written once, after a reload and a new login too', async () => {
  const { page, id, buyer, fail, control } = await openBook(RECORD)
  for (const text of ['鸡蛋', '8', '8', '.', '8']) await tap(page, text)
  // What was typed has to outlive the reload: the amount is awaited below without being typed
  // again.
  await page.reload()
  await page.getByText('88.8').waitFor()
  await page.waitForLoadState('networkidle')
  // The save loses its answer once, while the list of bills is dropped until `net.clear`, so the
  // page cannot look up there whether the bill was written.
  fail('POST bill/add', 'lost', 1)
  fail('POST bill/findGroupedByPage', 'drop')
  await tap(page, '完成')
  await page.getByText('没有收到结果，请检查网络后查看').waitFor()
  control('net.clear')
  control('login.expire')
  await tap(page, '完成')
  await page.getByText('重新登录', { exact: true }).tap()
  await logIn(page, buyer.phone)
  await page.waitForURL(`**/${RECORD}*`)
  await page.getByText('88.8').waitFor()
  await tap(page, '完成')
  await page.getByText('保存成功').waitFor()
  // The button was tapped three times: once with the answer lost, once with the login ended, once
  // with success. Typed 88.8 is stored as 8880, and exactly one such bill may be there.
  expect(db.ledger.bills.filter((one) => one.bookId === id && one.amount === 8880)).toHaveLength(1)
})

test('a new team book is there once, as the buyer wanted it last', async () => {
  const { page, buyer, fail, control } = await openBook('pages/assistant/book-list')
  control('login.expire')
  await page.reload()
  await page.getByText('重新登录', { exact: true }).tap()
  await logIn(page, buyer.phone) // the answer tells that he is certified
  await page.getByText('创建团队账本').click()
  await page.waitForLoadState('networkidle')
  const name = page.getByPlaceholder('例如：幸福烘焙店')
  await name.fill('甲店')
  fail('POST book/add', 'lost', 1)
  fail('GET book/list', 'drop')
  const create = page.getByRole('button', { name: '创建团队账本', exact: true })
  await create.click()
  await page.getByText('没有收到结果，请检查网络后查看').waitFor()
  control('net.clear')
  await name.fill('乙店')
  // The wait for the chooser has to begin before the tap, or the event could pass unheard.
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    page.getByRole('button', { name: '上传团队头像' }).tap(),
  ])
  const buffer = await page.screenshot()
  await chooser.setFiles({ name: 'face.png', mimeType: 'image/png', buffer })
  await page.getByLabel('查看图片1').waitFor()
  await create.click()
  await page.getByText('创建成功').waitFor()
  // The pattern takes in both names, so a book left over from the first attempt would show up as a
  // second entry.
  const made = [...db.ledger.books.values()].filter(({ bookName }) => /^[甲乙]店$/.test(bookName))
  expect(made.map(({ bookName, bookIcon }) => [bookName, bookIcon !== ''])).toEqual([['乙店', true]])
})

test('two phones set one budget, and rename and picture one book', async () => {
  const road = await openBook('pages/assistant/budget')
  const { page, id, buyer, url } = road
  // Emptied before either phone loads the page, so that the check below can compare the whole
  // list.
  db.ledger.budgets = []
  await page.reload()
  const other = await openPhone(road, buyer, 'pages/assistant/budget')
  for (const phone of [page, other]) await phone.getByText('修改预算').waitFor()
  // The second phone loaded its page before the first one saved 500. Its 600 has to replace that
  // budget; a second record would give [500, 600].
  for (const [phone, amount] of [
    [page, '500'],
    [other, '600'],
  ] as const) {
    await phone.getByText('修改预算').click()
    await phone.getByLabel('每月支出预算').fill(amount)
    await tap(phone, '保存')
    await phone.getByText('预算已保存').waitFor()
  }
  expect(db.ledger.budgets.map(({ amount }) => toYuan(amount))).toEqual([600])

  // Both phones open the settings before either writes, so the second still knows the old name
  // when it saves the picture. The check at the end fails if that save brings the old name back.
  for (const phone of [page, other]) {
    await phone.goto(`${url}pages/assistant/book-settings`)
    await phone.getByText('账本名称').waitFor()
  }
  await tap(page, '账本名称')
  const field = page.getByLabel('账本名称')
  await field.fill('新名字')
  await field.press('Enter')
  await page.getByText('账本名称已更新').waitFor()
  const [chooser] = await Promise.all([other.waitForEvent('filechooser'), tap(other, '账本头像')])
  await chooser.setFiles({ name: 'face.png', mimeType: 'image/png', buffer: await page.screenshot() })
  await other.getByText('头像已更新').waitFor()
  const { bookName, bookIcon } = db.ledger.books.get(id) ?? {}
  expect([bookName, bookIcon]).toEqual(['新名字', expect.stringMatching(/./)])
})

test("a team's bill goes into the team's book over an ended login, and onto a home that is in sight before it is saved", async () => {
  const { page, buyer, open, control } = await openBook('pages/assistant/index')
  const id = db.names['book.admin'] ?? ''
  await page.evaluate((book) => localStorage.setItem('assistant_selected_book_id', JSON.stringify(book)), id)
  await open('/pages/assistant/index')
  await page.getByText('幸福烘焙店').waitFor()
  await tap(page, '记一笔')
  await page.getByText('当前记入幸福烘焙店').waitFor()
  await page.locator('.record-page').getByText('鸡蛋').waitFor() // the page below may show a bill of eggs
  for (const text of ['鸡蛋', '7', '7', '.', '7']) await tap(page, text)
  control('login.expire')
  await tap(page, '完成')
  await page.getByText('重新登录', { exact: true }).tap()
  await logIn(page, buyer.phone)
  await page.getByText('当前记入幸福烘焙店').waitFor()
  // The delay of 2500 ms leaves time to go back home before the save is through. `count()` does
  // not wait and so proves that the row was not there yet; `waitFor` then sees it come without a
  // reload.
  control('net.fail', { match: 'POST apis/ledger/buyer/bill/add', as: 'slow', times: 1, ms: 2500 })
  await tap(page, '完成')
  await page.goBack()
  await page.getByText('近期账目').waitFor()
  const row = page.locator('.ledger-bill-row').getByText('77.7')
  expect(await row.count()).toBe(0)
  await row.waitFor()
  expect(db.ledger.bills.filter(({ amount }) => amount === 7770).map(({ bookId }) => bookId)).toEqual([id])

  // a partner deletes it, and this phone looks for it
  const [bill] = db.ledger.bills.filter(({ amount }) => amount === 7770)
  // Taken out of the sandbox only: the phone still shows the row, and the tap on it finds no bill.
  // Back in the book, the row has to go.
  db.ledger.bills = db.ledger.bills.filter((one) => one !== bill)
  await row.click()
  await page.getByText('账单不存在').waitFor()
  await tap(page, '返回账本')
  await row.waitFor({ state: 'detached' })
})
