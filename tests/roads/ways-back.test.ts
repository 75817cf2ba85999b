/*
 * Drives the built app in a browser through interrupted roads: a reload, a back press during
 * loading, an ended login, a page opened without its id. Each test gets its own page from
 * openRoad, walks to the point of interruption, then goes on as a buyer would. What counts is
 * where the buyer lands and whether a choice made in a list still reaches the page that asked for
 * it. Locators are looked up anew at each use, so one can serve both list and form.
 */
import { expect, test } from 'vitest'
import { logIn } from './phone'
import { openRoad } from './road'

test('a reload in the chat shows the page that it was opened from, and the chat opens again', async () => {
  const { page, control, open } = await openRoad({ buyer: 'demo' })
  const names = (await control('names')) as Record<string, string>
  await open(`/pages/product/detail?id=${names['spu.single']}`)
  // The second visit starts from the page that the first reload left, so it fails if that page can
  // no longer open the chat.
  for (let visit = 0; visit < 2; visit++) {
    await page.getByText('联系商家').tap()
    await page.waitForURL('**/pages/chat-web-view/index')
    await page.reload()
    await page.waitForURL('**/pages/product/detail?*')
  }
})

test('a title chosen after a reload of the list reaches the form that waits for it, with all that was typed', async () => {
  const { page, control, open } = await openRoad({ buyer: 'demo' })
  const names = (await control('names')) as Record<string, string>
  // Hidden copies of the name are left out, and first() keeps a tap from failing when several are
  // visible.
  const company = page.getByText('杭州小禾烘焙有限公司').filter({ visible: true }).first()
  await open(`/pages/invoice/apply?subOrderId=${names['order.8.part']}`)
  await page.getByRole('button', { name: '企业', exact: true }).tap()
  await page.getByRole('button', { name: '专用发票' }).tap()
  await page.getByPlaceholder('请输入邮箱').fill('xiaohe@example.com')
  await page.getByRole('button', { name: '发票抬头' }).tap()
  await company.waitFor()
  // A reload drops all that the scripts held in memory, so the form's values must come back from
  // elsewhere.
  await page.reload()
  await page.getByText('新增发票抬头').tap() // and one there
  await page.waitForURL('**/pages/invoice/title-edit')
  await page.reload()
  await page.goBack()
  await company.tap()
  await page.waitForURL(`**/pages/invoice/apply?subOrderId=${names['order.8.part']}`)
  await page.getByRole('button', { name: '发票抬头' }).filter({ has: company }).waitFor()
  // The button is there in either state; only pressed shows that the choice survived.
  await page.getByRole('button', { name: '专用发票', pressed: true }).waitFor()
  expect(await page.getByPlaceholder('请输入邮箱').inputValue()).toBe('xiaohe@example.com')
})

test('a back press counts although the page that was loaded anew is still on its way', async () => {
  const { page } = await openRoad({ buyer: 'demo', start: '/pages/invoice/titles' })
  await page.getByText('新增发票抬头').tap()
  await page.waitForURL('**/pages/invoice/title-edit')
  // The promise puts its resolver in here at once, so bring() later lets the held scripts go.
  let bring = () => {}
  const isWanted = new Promise<void>((resolve) => (bring = resolve))
  await page.route(/title-edit.*js/, (route) => isWanted.then(() => route.continue()))
  // Listening starts before the reload, else the message could pass unheard.
  const started = page.waitForEvent('console', (message) => message.text().endsWith('App Show'))
  await page.reload()
  await started
  // The page's script is still held here, so the press comes before the page can be ready.
  await page.goBack()
  bring()
  await page.getByText('杭州小禾烘焙有限公司').waitFor()
})

test('a book chosen after a reload of the list is the one that the bill goes into', async () => {
  const { page } = await openRoad({ buyer: 'demo', start: '/pages/assistant/record' })
  await page.getByText('当前记入我的个人账本').tap()
  await page.getByText('幸福烘焙店').waitFor()
  await page.reload()
  await page.getByText('幸福烘焙店').tap()
  await page.getByText('当前记入幸福烘焙店').waitFor()
})

test('a title chosen after an ended login reaches the form that waits for it', async () => {
  const { page, control, buyer } = await openRoad({ buyer: 'demo', start: '/pages/order/list' })
  const title = page.getByText('杭州麦田里食品有限公司').filter({ visible: true }).first()
  await page.getByRole('tab', { name: '已完成' }).tap()
  const card = page.locator('.order-card').filter({ has: page.getByAltText('碱化可可粉') })
  await card.getByText('申请开票').tap()
  await page.getByRole('button', { name: '企业', exact: true }).tap()

  control('login.expire')
  await page.getByRole('button', { name: '发票抬头' }).tap()
  await page.getByText('重新登录', { exact: true }).tap()
  await page.waitForURL('**/pages/login/index?*')
  await logIn(page, buyer?.phone ?? '')
  // The login leads on to the list that was asked for, not back to the form.
  await page.waitForURL('**/pages/invoice/titles?*')
  await title.tap()
  await page.waitForURL('**/pages/invoice/apply?*')
  await page.getByRole('button', { name: '发票抬头' }).filter({ has: title }).waitFor()
})

// For example, pages/order/detail without an id shows 订单信息缺失, and 查看订单 leads to the order list.
test.each([
  ['pages/order/detail', '订单信息缺失', '查看订单', '**/pages/order/list'],
  ['pages/order/logistics', '订单信息缺失', '查看订单', '**/pages/order/list'],
  ['pages/invoice/result', '发票信息缺失', '返回订单列表', '**/pages/order/list'],
  ['pages/supplier/products', '店铺暂时无法打开', '返回首页', '**/pages/home/index'],
  ['pages/supplier/category', '店铺暂时无法打开', '返回首页', '**/pages/home/index'],
  ['pages/supplier/category-products', '店铺暂时无法打开', '返回首页', '**/pages/home/index'],
  ['pages/supplier/search', '店铺暂时无法打开', '返回首页', '**/pages/home/index'],
])('%s, opened without an id, says so and leads on', async (route, text, button, next) => {
  const { page } = await openRoad({ buyer: 'demo', start: route })
  await page.getByText(text).waitFor()
  await page.getByRole('button', { name: button }).tap()
  await page.waitForURL(next)
})
