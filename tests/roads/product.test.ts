/*
 * Takes a product from its page to the cart and to the order, then tests a tap that comes before
 * the code of the purchase sheet has loaded. For the latter, `tapTooEarly` holds back the network
 * answer and hands out a function that releases it, so each test decides what the buyer does in
 * between.
 */
import { expect, it } from 'vitest'
import { openRoad, type Road } from './road'

it('shows a product with its coupons and description, and brings it to the cart and to the order', async () => {
  const { page, control, errors, open } = await openRoad({ buyer: 'demo', start: '/pages/login/index' })
  const ids = (await control('names')) as Record<string, string>
  const text = (exact: string) => page.getByText(exact, { exact: true })

  await open(`/pages/product/detail?id=${ids['spu.html']}`)
  const markup = page.locator('.product-description')
  await markup.getByText('乳香浓郁').waitFor()
  // The description is markup from the product's data, so scripts and handlers in it must not
  // reach the page.
  expect(await markup.locator('script, [onclick], [onerror]').count()).toBe(0)

  await text('领券').tap()
  await text('领取').first().tap()
  await text('已领取').waitFor()
  await page.getByLabel('关闭').tap()

  const badge = page.locator('.badge')
  // The cart may hold something already, so the difference counts, not the number.
  const before = Number(await badge.innerText())
  await text('加入购物车').tap()
  await text('确认加购').waitFor() // the page names the kinds too
  await text('5kg/箱').last().tap()
  await text('确认加购').tap()
  await text('已加入购物车').waitFor()
  expect(Number(await badge.innerText())).toBe(before + 1)

  await open(`/pages/product/detail?id=${ids['spu.single']}`)
  // Two quick taps must open one order page. With two, the single step back below would end on the
  // first of them instead of the product.
  await text('立即购买').dblclick()
  await page.waitForURL(/order\/confirm/)
  await text('¥21.90').first().waitFor()
  await page.goBack()
  await text('立即购买').waitFor()
  expect(errors).toEqual([])
})

/** The buyer has tapped "加入购物车", and the file of its sheet waits for `bring`. */
async function tapTooEarly({ page, control, open }: Road): Promise<() => void> {
  const ids = (await control('names')) as Record<string, string>
  let bring = () => {}
  // The promise runs its function at once, so `bring` is already the real release when it is
  // returned.
  const isWanted = new Promise<void>((resolve) => (bring = resolve))
  // Has to stand before the page opens, or the file could load unhindered.
  await page.route(/SkuSelectorPopup/, (route) => isWanted.then(() => route.continue()))
  await open(`/pages/product/detail?id=${ids['spu.html']}`)
  await page.getByText('加入购物车').tap()
  await page.getByText('加载中...').waitFor()
  return bring
}

it('keeps a tap of the first moment until the sheet for it has come', async () => {
  const road = await openRoad()
  const { page } = road
  const bring = await tapTooEarly(road)
  bring()
  await page.getByText('确认加购').waitFor()
})

it('opens no sheet, and says nothing of it, after the buyer has gone on to another page', async () => {
  const road = await openRoad()
  const { page } = road
  await page.context().grantPermissions(['geolocation']) // or the shop has a word to say about it
  const bring = await tapTooEarly(road)
  await page.getByText('麦田物语烘焙原料').first().tap()
  await page.waitForURL(/supplier/)
  await expect.poll(() => page.getByText('加载中...').count()).toBe(0)
  // Waits from before the release, since the answer could otherwise pass unnoticed.
  const arrival = page.waitForResponse(/SkuSelectorPopup.*js/)
  bring()
  await arrival
  // That nothing opens can't be waited for, so the late sheet gets half a second to show itself.
  await page.waitForTimeout(500)
  await page.goBack()
  await page.getByText('立即购买').waitFor()
  // `isVisible` answers at once, hence the wait for the product page before it.
  expect(await page.getByText('确认加购').isVisible()).toBe(false)
})
