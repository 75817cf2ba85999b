/*
 * Sends one or two phones of the same buyer through the invoice pages, then checks what the server
 * holds. Each turn looks at the path of the page and makes the next step from there, so a phone
 * can go on from whichever of these pages a mishap leaves it on. The phones share the buyer's
 * titles and applications in the sandbox, while each keeps its own list of typed addresses.
 */
import { db } from '../../../../sandbox/kit'
import { getAllThere, inSight, otherHand, tapFirst, type, type Player } from '../hand'
import { spoil } from '../mishaps'
import { newReceiver, type Receiver } from '../receiver'
import type { Story } from '../runChaos'
import { wordingOf } from '../wording'

/**
 * A company's first invoice: from the application to a title that has yet to be saved, and back. Some think better of it
 * and apply again, some have two phones at it. In the end there is one open application, and it says what was typed.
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

const titlesOf = ({ buyerId }: Receiver) => db.invoice.titles.get(buyerId) ?? []
/**
 * The rest of the story takes the first one as the current application and those after it as
 * earlier ones.
 */
const applicationsOf = ({ buyerId }: Receiver) => db.invoice.applications.filter((one) => one.buyerId === buyerId)

/** One phone. `cancellations`: how often its buyer thinks better of it. */
function newApplicant(receiver: Receiver, phone: string, cancellations = 0) {
  const { page, typed } = receiver
  const addressOf = (nth: number) =>
    wordingOf(receiver, {
      placeholder: '请输入邮箱，用于接收电子发票',
      // Phone, form and version make each address its own: phone a, form 1, version 2 begin with
      // `morning.a12`.
      textOf: (version) => `morning.${phone}${nth}${version}@example.com`,
      done: /^开票申请已提交/,
      kept: () => applicationsOf(receiver)[0]?.userEmail,
    })
  const emails = [addressOf(1)]
  // Fixed before a turn sets `cancellations` to 0: one change of mind wants two applications, the
  // cancelled one and its successor.
  const wanted = 1 + cancellations
  const isThere = () =>
    !cancellations &&
    applicationsOf(receiver).length >= wanted &&
    applicationsOf(receiver)[0]?.invoiceStatus !== 4 &&
    /invoice\/(result|detail)/.test(page.url())

  const turn: Player['turn'] = async (path) => {
    if (path.endsWith('/apply')) {
      const isChosen = await inSight(page).getByText(company.title).count()
      if (!isChosen) return tapFirst(receiver, [/^发票抬头/])
      const email = emails[emails.length - 1]
      await email?.write()
      // Counts as sent only when the button was really tapped.
      if (await tapFirst(receiver, [/^提交开票申请$/])) email?.send()
      return undefined
    }
    if (path.endsWith('/titles')) {
      // A title that the server already has, perhaps from the other phone, is chosen instead of
      // added again.
      return tapFirst(receiver, [titlesOf(receiver).length ? new RegExp(company.title) : /^新增发票抬头$/])
    }
    if (path.endsWith('/title-edit')) {
      // Without the field for the tax number this turn only switches to a company; a later one
      // fills the form.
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
      // From here 取消申请 is no longer among the taps, so the new application stays open.
      cancellations = 0
      typed.clear()
      emails.push(addressOf(emails.length + 1)) // another form
    }
    return tapped
  }
  return { hand: receiver, isThere, turn, emails, wanted }
}

const story: Story = async (day) => {
  const receiver = await newReceiver(day, 1)
  const { url, luck, part } = receiver
  receiver.start = `pages/invoice/apply?subOrderId=${part.id}`
  const first = newApplicant(receiver, 'a', luck.upTo(1))
  const applicants = luck.chance(0.4) ? [first, newApplicant(await otherHand(receiver), 'b')] : [first]
  // Each phone has the form open before the mishaps begin.
  for (const { hand } of applicants) await hand.page.goto(url + receiver.start)
  spoil(receiver, CALLS)
  const problem = await getAllThere(applicants)
  if (problem) return problem

  const [application, ...earlier] = applicationsOf(receiver)
  const titles = titlesOf(receiver)
  if (titles.length > applicants.length) return `${titles.length} titles for one company`
  // after a logout the road begins anew: then another one may follow the one that was cancelled
  if (earlier.length < first.wanted - 1) return `${earlier.length + 1} applications where ${first.wanted} were wanted`
  if (earlier.some((one) => one.invoiceStatus !== 4)) return 'two applications are open'
  const isMeant = (one?: { title: string; taxNo: string }) =>
    one?.title === company.title && one.taxNo === company.taxNo
  // Also catches a missing application, as undefined is never what was meant.
  if (![application, ...titles].every(isMeant)) return `the server holds ${JSON.stringify([application, titles])}`
  const problems = applicants.flatMap(({ emails }) => emails.map((one) => one.problem()))
  // One address without a problem is enough: the current application can hold only one, though two
  // phones or a second form have typed more.
  return problems.every(Boolean) ? problems[0] : undefined
}
export default story
