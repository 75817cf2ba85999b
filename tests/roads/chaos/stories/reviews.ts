/*
 * Builds one or two reviewing phones, hands them to getAllThere, then compares the sandbox's
 * reviews with what was sent. Every phone gets a `turn` that acts on the page it is on, and two
 * maps of wordings by order item: `words` for first reviews, `later` for additional ones. The
 * wordings remember which texts were sent, and the final check relies on that.
 */
import { db } from '../../../../sandbox/kit'
import { getAllThere, inSight, otherHand, tapFirst, type Player } from '../hand'
import { spoil } from '../mishaps'
import { newReceiver, type Receiver } from '../receiver'
import type { Story } from '../runChaos'
import { wordingOf } from '../wording'

/**
 * Three things of one order are reviewed one after the other, the first with a picture, and one of them once more; two
 * phones of the bakery may be at it. In the end each has one review that says what one of them has sent last.
 */

const R = 'apis/order/buyer/reviews'
const CALLS = [
  'GET apis/order/buyer/orderDetail',
  'POST apis/basic/buyer/files/qiniu/upload-token',
  'POST https://up.sandbox.test/',
  `POST ${R}/create`,
  `POST ${R}/createAdditional`,
  `GET ${R}/detail`,
  `POST ${R}/myPage`,
]
const picture = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==',
  'base64',
)

const soon = { timeout: 500 }

const reviewsOf = ({ buyerId }: Receiver) => db.review.reviews.filter((one) => one.buyerId === buyerId)
const reviewOf = (receiver: Receiver, itemId: string) =>
  reviewsOf(receiver).find(({ orderItemId }) => orderItemId === itemId)

/** One phone; what its buyer writes goes by the things that were bought. */
function newReviewer(receiver: Receiver, phone: string) {
  const { page, part, typed } = receiver
  const firstId = part.items[0]?.id
  // At least three, not exactly three: a double review still lets the phones finish, and is
  // reported by the count per item at the end.
  const isThere = () =>
    reviewsOf(receiver).length >= 3 &&
    reviewsOf(receiver).some((one) => one.additionalTime) &&
    page.url().includes('select-product')

  page.on('filechooser', (chooser) => {
    void chooser.setFiles({ name: 'bread.png', mimeType: 'image/png', buffer: picture }).catch(() => {})
  })
  const words = new Map(
    part.items.map(({ id }) => {
      const wording = wordingOf(receiver, {
        placeholder: '请输入不少于10个字的描述',
        // Item, phone and version make the text unique: an id ending in 000123 gives 编号000123-甲0
        // on the first phone, then 甲1 after a change of mind.
        textOf: (version) => `面包香软，包装完好，编号${id.slice(-6)}-${phone}${version}`,
        done: /^评价成功/,
        kept: () => reviewOf(receiver, id)?.content,
      })
      return [id, wording]
    }),
  )
  const later = new Map(
    part.items.map(({ id }) => {
      const wording = wordingOf(receiver, {
        placeholder: '补充你的评价内容（不少于10个字）',
        textOf: (version) => `${phone}：又用了${version + 1}周，还是很满意。`,
        done: /^追评成功/,
        kept: () => reviewOf(receiver, id)?.additionalContent,
      })
      return [id, wording]
    }),
  )
  let hasPicture = false

  const turn: Player['turn'] = async (path, query) => {
    if (path.endsWith('/select-product')) {
      typed.clear() // each form is another one
      hasPicture = false
      return tapFirst(receiver, [/^评价$/, /^追评$/])
    }
    const itemId = query.get('orderItemId') ?? ''
    const wording = (path.endsWith('/additional') ? later : words).get(itemId)
    if (!wording) return undefined
    await wording.write()
    const publish = async () => {
      // A text counts as sent when a button was really tapped; otherwise the comparison would
      // expect words that never left the phone.
      if (await tapFirst(receiver, [/^发布$/, /^提交追评$/])) wording.send()
    }
    // The picture belongs to the first item's first review; the other forms are published straight
    // away.
    if (path.endsWith('/additional') || itemId !== firstId) return publish()
    const grid = inSight(page).locator('.picture-grid')
    const pictures = await grid
      .evaluate((found) => found.querySelectorAll('img').length, undefined, soon)
      .catch(() => -1)
    if (pictures < 0) return undefined // the page has gone
    if (hasPicture && !pictures) throw new Error('the picture is lost')
    hasPicture = pictures > 0
    // Adding and publishing take separate turns: the tap opens the file chooser, which is answered
    // above, and a later turn publishes once the grid has an image.
    return hasPicture ? publish() : tapFirst(receiver, [/^添加图/])
  }
  return { hand: receiver, isThere, turn, words, later }
}

const story: Story = async (day) => {
  const receiver = await newReceiver(day, 3)
  const { url, part, luck } = receiver
  receiver.start = `pages/review/select-product?orderId=${part.orderId}&subOrderId=${part.id}`
  const reviewers = [newReviewer(receiver, '甲')]
  if (luck.chance(0.4)) reviewers.push(newReviewer(await otherHand(receiver), '乙'))
  for (const { hand } of reviewers) await hand.page.goto(url + receiver.start)
  // The pages are opened before the mishaps are set up, so the first loading is spared.
  spoil(receiver, CALLS)
  const problem = await getAllThere(reviewers)
  if (problem) return problem

  for (const { id, spuName } of part.items) {
    const written = reviewsOf(receiver).filter((one) => one.orderItemId === id)
    if (written.length !== 1) return `${written.length} reviews of ${spuName}`
    const kinds = written[0]?.additionalTime ? (['words', 'later'] as const) : (['words'] as const)
    for (const kind of kinds) {
      const problems = reviewers.map((one) => one[kind].get(id)?.problem())
      // Either phone may have sent last, so one that agrees with the server is enough; a complaint
      // counts when all have one.
      if (problems.every(Boolean)) return problems[0]
    }
  }
  return reviewOf(receiver, part.items[0]?.id ?? '')?.images.length ? undefined : 'the picture is missing'
}
export default story
