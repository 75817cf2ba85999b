/*
 * Follows invoices from the request to the file and the mail, and then through the invoice centre
 * with its search, preview and saved titles. The buyer acts on the pages, while `control` plays
 * the side that issues the invoice and shows which mails went out. Pages he has left may stay in
 * the document beneath the current one, so several locators are limited to what is visible or to
 * one card.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import type { Mail } from '../../sandbox/families/invoice'
import { openRoad } from './road'

test('an invoice is asked for with a saved title, cancelled, asked for again, issued, opened and mailed', async () => {
  const { page, control, errors } = await openRoad({ buyer: 'demo', start: '/pages/order/list' })
  // Makes the browser say that it cannot show PDFs, so the preview ends in a download the test can
  // read. An init script takes effect only on later loads, hence the reload.
  await page.addInitScript(() => Object.defineProperty(Navigator.prototype, 'pdfViewerEnabled', { get: () => false }))
  await page.reload()
  const names = (await control('names')) as Record<string, string>
  const subOrderId = names['order.8.part'] ?? ''
  // The same text may also stand in a hidden page, so only visible matches count.
  const inSight = (text: string | RegExp) => page.getByText(text).filter({ visible: true }).first()
  // Used for the first request and for the one after the cancellation, which therefore has to pass
  // through the same steps again.
  const apply = async () => {
    await page.getByRole('button', { name: '发票抬头' }).tap()
    await inSight('杭州麦田里食品有限公司').tap()
    await page.getByPlaceholder('请输入邮箱').fill('xiaohe@example.com')
    await page.getByRole('button', { name: '提交开票申请' }).tap()
    await page.getByText('开票申请已提交').waitFor()
    await page.getByText('查看开票详情').tap()
    await inSight('开票申请中').waitFor()
  }

  await page.getByRole('tab', { name: '已完成' }).tap()
  // The order is recognised by its product's picture. The locator is looked up at each use, so it
  // still works after he has come back to the list.
  const card = page.locator('.order-card').filter({ has: page.getByAltText('碱化可可粉') })
  await card.getByText('申请开票').tap()
  await page.getByRole('button', { name: '企业', exact: true }).tap()
  await page.getByRole('button', { name: '专用发票' }).tap()
  await apply()
  // This number was not typed in the test; it comes with the saved title.
  await inSight('3301040160012345678').waitFor()

  await page.getByText('取消申请').tap()
  await page.getByText('信息填写有误').tap()
  await page.getByText('关闭原因：信息填写有误').waitFor()
  await page.getByText('重新申请开票').tap()
  await apply()

  await page.goBack() // to the list, whose order shows its invoice without a pull
  await page.goBack()
  // Issued while the list is already open, so the card has to catch up by itself.
  control('invoice.step', { subOrderId, step: 'issue', text: 'pdf' })
  await card.getByText('查看发票').tap()
  await inSight('已开票').waitFor()
  const saved = page.waitForEvent('download')
  await page.getByText('点击预览发票').tap()
  const file = await saved
  expect(file.suggestedFilename()).toBe('invoice.pdf')
  // A PDF starts with these five bytes, so an error page saved under the right name would not
  // pass.
  expect(
    readFileSync(await file.path())
      .subarray(0, 5)
      .toString(),
  ).toBe('%PDF-')

  await page.getByText('发送至邮箱').tap()
  await page.getByPlaceholder('请输入接收的邮箱地址').fill('accountant@example.com')
  await page.getByRole('button', { name: '发送', exact: true }).tap()
  await page.getByText('邮件发送成功').waitFor()
  expect(((await control('invoice.mails')) as Mail[])[0]?.to).toBe('accountant@example.com')
  expect(errors).toEqual([])
})

test('the invoice centre finds an invoice, shows its picture and keeps titles', async () => {
  const { page, errors } = await openRoad({ buyer: 'demo', start: '/pages/invoice/index' })
  await page.getByRole('tab', { name: '申请中(1)' }).tap()
  await page.getByText('申请时间').waitFor() // and no time of an invoice that is still to come
  await page.getByRole('tab', { name: '已开票(2)' }).tap()
  await page.getByPlaceholder('搜索店铺名称').fill('淡奶')
  await page.getByPlaceholder('搜索店铺名称').press('Enter')
  // Waiting until the other invoice is gone shows that the search has taken effect before the
  // remaining one is tapped.
  await page.getByText('70.5%黑巧克力币').waitFor({ state: 'detached' })
  await page.getByText('黑白淡奶').tap()
  await page.getByText('点击预览发票').tap()
  const shown = page.locator('.preview img')
  // The natural width is 0 for a picture that is still loading or broken, so this sees a real one.
  await expect.poll(() => shown.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(100)
  // The first step back closes only the preview; the second leaves the invoice.
  await page.goBack()
  await shown.waitFor({ state: 'detached' })
  await page.goBack()

  await page.getByRole('tab', { name: '发票抬头' }).tap()
  await page.getByText('新增发票抬头').tap()
  await page.getByRole('button', { name: '企业', exact: true }).tap()
  await page.getByPlaceholder('填写发票抬头').fill('杭州早安面包有限公司')
  // A company title without its taxpayer number is refused, and the form stays open so that the
  // number can be added.
  await page.getByText('保存', { exact: true }).tap()
  await page.getByText('请填写纳税人识别号').waitFor()
  await page.getByPlaceholder('填写纳税人识别号').fill('91330100MA2B1C3D4E')
  await page.getByText('保存', { exact: true }).tap()
  const card = page.locator('.title-card', { hasText: '杭州早安面包有限公司' })
  await card.getByText('删除').tap()
  // The card has a button with the same word, so the search is limited to the dialog.
  await page.getByRole('dialog').getByText('删除', { exact: true }).tap()
  await card.waitFor({ state: 'detached' })
  expect(errors).toEqual([])
})
