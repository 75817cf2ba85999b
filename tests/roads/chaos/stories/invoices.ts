import { db } from '../../../../sandbox/kit'
import { getThere, inSight, tapFirst, type } from '../hand'
import { spoil } from '../mishaps'
import { newReceiver } from '../receiver'
import type { Story } from '../runChaos'
import { wordingOf } from '../wording'

/**
 * A company's first invoice: from the application to a title that has yet to be saved, and back. Some think better of it
 * and apply again. In the end there is one title, one open application, and both say what was typed.
 */

const CALLS = [
  'GET apis/user/buyer/invoices/list',
  'POST apis/user/buyer/invoices/add',
  'GET apis/order/buyer/invoice/setting',
  'POST apis/order/buyer/invoice/apply',
  'GET apis/order/buyer/invoice/detail',
  'POST apis/order/buyer/invoice/cancel',
]
const company = { title: '杭州早安面包有限公司', taxNo: '91330100MA2B1C3D4E' }

const story: Story = async (day) => {
  const receiver = await newReceiver(day, 1)
  const { page, url, luck, buyerId, part, typed } = receiver
  const titles = () => db.invoice.titles.get(buyerId) ?? []
  const applications = () => db.invoice.applications.filter((one) => one.buyerId === buyerId)
  const addressOf = (nth: number) =>
    wordingOf(receiver, {
      placeholder: '请输入邮箱，用于接收电子发票',
      textOf: (version) => `morning${nth}${version}@example.com`,
      done: /^开票申请已提交/,
      kept: () => applications()[0]?.userEmail,
    })
  let email = addressOf(1)
  let cancellations = luck.upTo(1)
  const wanted = 1 + cancellations

  receiver.start = `pages/invoice/apply?subOrderId=${part.id}`
  await page.goto(url + receiver.start)
  spoil(receiver, CALLS)
  const isThere = () => applications().length >= wanted && /invoice\/(result|detail)/.test(page.url()) && !cancellations

  const problem = await getThere(receiver, isThere, async (path) => {
    if (path.endsWith('/apply')) {
      const isChosen = await inSight(page).getByText(company.title).count()
      if (!isChosen) return tapFirst(receiver, [/^发票抬头/])
      await email.write()
      if (await tapFirst(receiver, [/^提交开票申请$/])) email.send()
      return undefined
    }
    if (path.endsWith('/titles')) {
      return tapFirst(receiver, [titles().length ? new RegExp(company.title) : /^新增发票抬头$/])
    }
    if (path.endsWith('/title-edit')) {
      if (!(await inSight(page).getByPlaceholder('填写纳税人识别号').count())) {
        return tapFirst(receiver, [/^企业$/])
      }
      await type(receiver, '填写发票抬头', company.title)
      await type(receiver, '填写纳税人识别号', company.taxNo)
      return tapFirst(receiver, [/^保存$/])
    }
    if (path.endsWith('/result')) return tapFirst(receiver, [/^查看开票详情$/])
    const tapped = await tapFirst(receiver, [/^其他原因$/, /^重新申请开票$/, ...(cancellations ? [/^取消申请$/] : [])])
    if (tapped === '重新申请开票') {
      cancellations = 0
      typed.clear()
      email = addressOf(2) // another form
    }
    return tapped
  })
  if (problem) return problem

  const [application, ...earlier] = applications()
  if (titles().length !== 1) return `${titles().length} titles for one company`
  // after a logout the road begins anew: then another one may follow the one that was cancelled
  if (earlier.length < wanted - 1) return `${earlier.length + 1} applications where ${wanted} were wanted`
  if (earlier.some((one) => one.invoiceStatus !== 4)) return 'two applications are open'
  const sent = [titles()[0]?.title, titles()[0]?.taxNo, application?.title, application?.taxNo]
  const meant = [company.title, company.taxNo, company.title, company.taxNo]
  return sent.join() === meant.join() ? email.problem() : `the server holds ${sent.join()}`
}
export default story
