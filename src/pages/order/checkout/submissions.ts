import { forgetWithLogin } from '@/base/login/buyerMemory'
import { readSession } from '@/base/login/session'
import { readStorage, removeStorage, writeStorage } from '@/base/storage'
import { toText } from '@/base/values'
import { onAppHide } from '@/host/appLife'
import { after, now } from '@/host/clock'
import { modal } from '@/host/ui'
import { showOrders } from '@/shared/order/showOrders'

/**
 * Orders that were sent and that the buyer has not been told of. They outlive the page that sent them, and the app: a
 * buyer who left and buys the same again hears of the first one.
 */
interface Submission {
  /** of its request */
  id: string
  /** ids of what is ordered, and of its lines in the cart */
  goods: string[]
  isMade?: boolean
}
interface KeptSubmission extends Submission {
  buyerId: string
  /** ms */
  sentAt: number
}

const KEY = 'order_submissions'
/** ms: later, who buys the same wants it again */
const REMEMBERED_FOR = 1_800_000

/** Outlives a storage that is full or blocked. */
let held: KeptSubmission[] = []

function load(): KeptSubmission[] {
  const stored = readStorage(KEY)
  const all = Array.isArray(stored) ? (stored as KeptSubmission[]) : held
  return all.filter(({ sentAt }) => now() - sentAt < REMEMBERED_FOR)
}

function keep(submissions: KeptSubmission[]): void {
  held = submissions
  if (held.length) writeStorage(KEY, held)
  else removeStorage(KEY)
}

// a login that has run out is taken up again by the same buyer, who may then buy the same again
forgetWithLogin((reason) => reason === 'logout' && keep([]))

const buyerId = () => toText(readSession().userInfo?.userId)
const without = (id: string) => load().filter((one) => one.id !== id)

export function rememberSubmission(submission: Submission): void {
  keep([{ ...submission, buyerId: buyerId(), sentAt: now() }, ...without(submission.id)])
}

/** The buyer knows what became of it. */
export const forgetSubmission = (id: string): void => keep(without(id))

/** ms that it takes to see the cashier, and so that there is an order */
const SEEN_AFTER = 2000
let absences = 0
onAppHide(() => absences++)

/** Whoever goes to another tab before may go on buying there. */
export function forgetSubmissionOnceSeen(id: string): void {
  const before = absences
  after(SEEN_AFTER, () => absences === before && forgetSubmission(id))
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
  const earlier = load().filter(
    (one) => one.id !== id && one.buyerId === buyerId() && one.goods.some((good) => goods?.includes(good)),
  )
  if (!earlier.length) return 'none'
  const choice = await offerOrders(other, { isMade: earlier.every(({ isMade }) => isMade) })
  if (choice === 'other') earlier.forEach((one) => forgetSubmission(one.id))
  return choice
}
