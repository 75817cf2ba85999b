import { unheardSendings } from '@/base/request/unanswered'
import { ORDER_SUBMISSIONS_KEY } from '@/base/storageKeys'
import { ageEveryPage } from '@/base/request/behind'
import { onAppHide } from '@/host/appLife'
import { after } from '@/host/clock'
import { modal } from '@/host/ui'
import { isPaidHere } from '@/shared/payment/pendingPayment'
import type { BuyerOrder } from './orders'
import { isPastPayment } from './orderStatus'
import { showOrders } from './showOrders'

interface Submission {
  /** of its request */
  id: string
  /** ids of what is ordered, and of its lines in the cart */
  goods: string[]
}
interface Sent extends Submission {
  /** once the server has named it */
  orderId?: string
  isMade?: boolean
}

/** Orders that were sent and that the buyer has not been told of: when he buys the same again he hears of the first one. */
const submissions = unheardSendings<Sent>({
  key: ORDER_SUBMISSIONS_KEY,
  rememberedFor: 1_800_000,
})

/** Before an order is sent, and sent again. */
export function rememberSubmission(submission: Submission) {
  const { sent, refused } = submissions.remember(submission)
  return { refused, hasOrder: (orderId: string, isMade = false) => submissions.keep({ ...sent, orderId, isMade }) }
}

/** The buyer knows what became of it. */
export const forgetSubmission = submissions.forget

/** ms that it takes to see the cashier, and so that there is an order */
const SEEN_AFTER = 2000
let absences = 0
onAppHide(() => absences++)

/** Whoever goes to another tab before may go on buying there. */
export function forgetSubmissionOnceSeen(id: string): void {
  const before = absences
  after(SEEN_AFTER, () => absences === before && forgetSubmission(id))
}

/** This phone has shown how the order ended: paid or cancelled. */
export function forgetOrder(...ended: string[]): void {
  for (const { id, orderId } of submissions.unheard()) if (orderId && ended.includes(orderId)) forgetSubmission(id)
}

/**
 * For pages that show orders as they are now. What was paid a moment ago may still be called unpaid: then the page reads
 * it once more.
 */
export function forgetEndedOrders(shown: BuyerOrder[]): void {
  if (shown.some((order) => !isPastPayment(order.orderStatus) && isPaidHere(order))) ageEveryPage()
  forgetOrder(...shown.filter(({ orderStatus }) => isPastPayment(orderStatus)).map(({ orderId }) => orderId))
}

type Choice = 'orders' | 'other' | 'closed'

/** Whether there is an order, the buyer's list of them tells. `other` names what else can be done. */
export async function offerOrders(other: string, { isMade = false, content = '' } = {}): Promise<Choice> {
  const { confirm, cancel } = await modal({
    title: isMade ? '订单已提交' : '订单可能已提交',
    content: content || `${isMade ? '这些商品刚刚已经下单' : '上次提交没有收到结果'}。请先查看订单，以免重复下单。`,
    confirmText: '查看订单',
    cancelText: other,
  })
  if (confirm) await showOrders()
  return confirm ? 'orders' : cancel ? 'other' : 'closed'
}

/** Tells once of another order that holds some of these goods; "none" when the buyer knows of all. */
export async function askAboutEarlierOrder(
  { goods, id }: Partial<Submission>,
  other: string,
): Promise<Choice | 'none'> {
  const earlier = submissions
    .unheard()
    .filter((one) => one.id !== id && one.goods.some((good) => goods?.includes(good)))
  if (!earlier.length) return 'none'
  const choice = await offerOrders(other, { isMade: earlier.every(({ isMade }) => isMade) })
  if (choice === 'other') earlier.forEach((one) => forgetSubmission(one.id))
  return choice
}
