/*
 * Follows a buyer from looking around to the cart. The first test goes as a visitor from the home
 * page through category and search to a product and back again, the second checks that the search
 * survives a trip to the cart, and the third taps one button many times and then asks the server
 * what the cart holds. The notices that cover a fresh start have to be dismissed before anything
 * below them is tapped.
 */
import { expect, test } from 'vitest'
import { openRoad } from './road'

test('a visitor looks around the whole shop and is never asked to log in', async () => {
  const { page, errors } = await openRoad()
  const card = (name: string) => page.locator('.buyer-product-card').getByText(name).last()

  await page.getByText('跳过').tap()
  await page.getByText('我知道了').tap() // the position stays private, and nobody asks again
  await page.getByRole('button', { name: '关闭', exact: true }).tap() // the day's offer
  await page.getByRole('button', { name: '黄油奶酪' }).tap()
  await page.waitForURL('**/pages/category/index?*')
  await page.getByRole('button', { name: '黄油', exact: true }).tap()
  await card('可颂起酥片状黄油').waitFor()

  await page.getByText('搜索商品、品类、分类').tap()
  await page.getByText('热门推荐').waitFor()
  await page.getByPlaceholder('搜索商品名称').fill('54.5%')
  await page.getByPlaceholder('搜索商品名称').press('Enter')
  await card('54.5%黑巧克力').tap()
  await page.waitForURL('**/pages/product/detail?*')

  // These are the pages of the way in, in reverse: detail returns to the result, then the search,
  // the category and last the home page.
  for (const below of [/search\/result/, /search\/index/, /category\/index/, /home\/index/]) {
    await page.goBack()
    await page.waitForURL(below)
  }
  expect(await page.getByText(/登录/).count()).toBe(0)
  // The visitor gives no position, so this one message is expected; a second error of any kind
  // would make the list too long.
  expect(errors).toEqual([expect.stringContaining('定位失败')])
})

test('from the search results to the cart and back, the keyword is still there', async () => {
  const { page, open } = await openRoad({ buyer: 'demo' })
  await open(`/pages/search/result?keyword=${encodeURIComponent('奶油')}`)
  await page.getByText('我知道了').tap()
  await page.getByText('38%高脂稀奶油').waitFor()
  await page.getByLabel('前往购物车').tap()
  await page.waitForURL('**/pages/cart/index')
  // Pages left behind stay in the document, so the last .host-page is the one on top.
  await page.locator('.host-page').last().locator('.goods-line').first().tap()
  await page.waitForURL('**/pages/product/detail?*')
  await page.goBack()
  await page.waitForURL('**/pages/cart/index')
  await page.locator('.host-page').last().getByLabel('返回').tap()
  await page.getByText('38%高脂稀奶油').waitFor()
  expect(await page.getByPlaceholder('搜索商品名称').inputValue()).toBe('奶油')
})

test('a tap on a card puts the product into the cart once, however fast more taps follow', async () => {
  const { page, open, sandbox, buyer } = await openRoad({ buyer: 'new' })
  await open(`/pages/search/result?keyword=${encodeURIComponent('麻薯预拌粉')}`)
  await page.getByText('我知道了').tap()
  const button = page.getByLabel('加入购物车')
  // The clicks are made inside the page, one per frame: at 60 frames a second, 40 of them take
  // about 0.7 seconds. Taps sent from the test would be slower and would wait for the button to be
  // ready.
  await button.evaluate(async (element: HTMLElement) => {
    for (let taps = 0; taps < 40; taps++) {
      element.click()
      await new Promise(requestAnimationFrame)
    }
  })
  await page.getByText('已加入1').waitFor()

  // The server is asked directly with the buyer's token, since the page could show 1 while the
  // cart holds more.
  const cart = `http://127.0.0.1:${sandbox.port}/api.sandbox.test/apis/order/buyer/cart/groupList`
  const { data } = await (await fetch(cart, { headers: { token: buyer?.token ?? '' } })).json()
  // toMatchObject still compares the length of arrays, so there must be exactly one group with one
  // item.
  expect(data).toMatchObject({ totalCount: 1, groups: [{ items: [{ quantity: 1 }] }] })
})
