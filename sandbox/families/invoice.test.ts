/*
 * Drives the invoice routes through the sandbox with the database it was seeded with. The first
 * test follows one part of an order through application, cancellation, second application, issue
 * and mail. The second checks what a company title must contain and that a buyer's titles stay out
 * of another buyer's reach.
 */
import { expect, it } from 'vitest'
import { useSandbox } from '../testing'
import type { Mail } from './invoice'

const { call, control, logIn, named, newBuyer } = useSandbox()
const invoices = 'apis/order/buyer/invoice'

it('issues what was applied for once, mails it, and lets a cancelled application begin anew', async () => {
  const token = await logIn()
  const subOrderId = named('order.8.part')
  const content = { invoiceContentCode: 'DETAIL', invoiceContent: '商品明细' }
  const body = { subOrderId, titleType: 1, title: '个人', userEmail: 'a@b.test', ...content }
  const apply = async () => (await call(`${invoices}/apply`, { token, body })).message
  const status = async () => (await call(`${invoices}/detail?subOrderId=${subOrderId}`, { token })).data.application

  // The array is evaluated in order, so the status is read before the first application, and the
  // second application meets the open one.
  expect([await status(), await apply(), await apply()]).toEqual([null, 'success', '该订单已申请开票'])
  await call(`${invoices}/cancel`, { token, body: { subOrderId, cancelReason: '其他原因' } })
  expect(await status()).toMatchObject({ invoiceStatus: 4, closeReason: '其他原因', canInvoice: 1 })
  expect(await apply()).toBe('success')
  control('invoice.step', { subOrderId, step: 'issue' })
  // No `text` goes with the step, so both kinds of file are issued.
  expect(JSON.parse((await status()).invoiceFile)).toHaveLength(2)
  await call(`${invoices}/sendEmail`, { token, body: { subOrderId, email: 'c@d.test' } })
  // Newest mail first: the one asked for by hand stands before the one sent on issue.
  expect((control('invoice.mails') as Mail[]).map(({ to }) => to)).toEqual(['c@d.test', 'a@b.test'])
})

it("keeps a company's data with its title, and titles to their owner", async () => {
  const { token } = newBuyer()
  const titles = async (of = token) => (await call('apis/user/buyer/invoices/list', { token: of })).data
  const company = { title: '麦香坊', titleType: 2, invoiceType: 1, taxNo: '9133' }
  const { message } = await call('apis/user/buyer/invoices/add', { token, body: { ...company, invoiceType: 2 } })
  expect(message).toBe('企业开票资料不完整')
  await call('apis/user/buyer/invoices/add', { token, body: company })
  const [saved] = await titles()
  expect(saved).toMatchObject(company)
  const demo = await logIn()
  await call('apis/user/buyer/invoices/delete', { token: demo, body: { invoiceId: saved.invoiceId } })
  // The delete searched the demo buyer's own titles and was refused, so the new buyer keeps one
  // and demo its three seeded ones.
  expect([(await titles()).length, (await titles(demo)).length]).toEqual([1, 3])
})
