/*
 * Walks a buyer through reviewing three products of one finished order, then adding a follow-up to
 * the first. The order is first moved on through the sandbox, the reviews are written one after
 * another in the order's list, and the result is looked up in the buyer's own reviews and on the
 * product's page. The first review carries the picture and the 3星 for 物流, and its words are what
 * the later steps search for.
 */
import { expect, test } from 'vitest'
import { openRoad } from './road'

const picture = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==',
  'base64',
)

test('three things of one order are reviewed, one with a picture; the product shows it, and a later word', async () => {
  const { page, control, errors, open } = await openRoad({ buyer: 'demo', start: '/pages/order/list' })
  const names = (await control('names')) as Record<string, string>
  // The order is moved before the tab is tapped, so that the list finds it under 已完成.
  control('order.step', { subOrderId: names['order.parcels.part'], to: 8 })
  await page.getByRole('tab', { name: '已完成' }).tap()
  const card = page.locator('.order-card', { hasText: '共 8 件' }).first()
  await card.getByText('评价', { exact: true }).tap()

  const rows = page.locator('.review-product.selection')
  // The index finds both the text and the row, which works because a reviewed row keeps its place
  // and offers 追评 from then on.
  for (const [i, content] of [
    '起酥层次分明，黄油香很足',
    '葡萄干颗粒饱满，不会太甜',
    '炼乳顺滑，做奶茶也很合适',
  ].entries()) {
    await rows.nth(i).getByText('评价').tap()
    await page.getByPlaceholder('请输入不少于10个字的描述').fill(content)
    if (i === 0) {
      // Waiting starts before the tap, as the event could otherwise pass before anyone listens.
      const chooser = page.waitForEvent('filechooser')
      await page.getByRole('button', { name: '添加图' }).tap()
      await (await chooser).setFiles({ name: 'bread.png', mimeType: 'image/png', buffer: picture })
      await page.getByLabel('查看图片1').waitFor()
      await page.getByRole('radiogroup', { name: '物流' }).getByLabel('3星').tap()
    }
    await page.getByText('发布', { exact: true }).tap()
    // The next round needs the list back with this review taken in, and 追评 in the row shows both.
    await rows.nth(i).getByText('追评').waitFor()
  }

  await rows.first().getByText('追评').tap()
  await page.getByText('原评价：起酥层次分明').waitFor()
  await page.getByPlaceholder('补充你的评价内容').fill('又烤了两炉，依然稳定好用')
  await page.getByText('提交追评').tap()
  await rows.first().getByText('已评价').waitFor()

  await open('/pages/review/reviews')
  const review = page.locator('.review-card', { hasText: '起酥层次分明' })
  await review.getByText('用户当天追评').waitFor()
  await review.locator('.product').tap()
  await page.waitForURL('**/pages/product/detail?*')
  const onProduct = page.locator('section', { has: page.getByRole('heading', { name: '买家评价' }) })
  await onProduct.getByText('起酥层次分明').tap()
  await page.getByRole('button', { name: /^追评 \d/ }).tap()
  // A locator that matches two elements makes waitFor throw, so the filter leaves out copies of
  // the text that are not on view.
  await page.getByText('又烤了两炉，依然稳定好用').filter({ visible: true }).waitFor()
  expect(errors).toEqual([])
})
