import { db } from '../../../../sandbox/kit'
import { getThere, inSight, tapFirst } from '../hand'
import { spoil } from '../mishaps'
import { newReceiver } from '../receiver'
import type { Story } from '../runChaos'
import { wordingOf } from '../wording'

/**
 * Three things of one order are reviewed one after the other, the first with a picture, and one of them once more. In the
 * end each has one review that says what was sent last.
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

const story: Story = async (day) => {
  const receiver = await newReceiver(day, 3)
  const { page, url, buyerId, part, typed } = receiver
  const reviews = () => db.review.reviews.filter((one) => one.buyerId === buyerId)
  const again = () => reviews().filter((one) => one.additionalTime)
  const isThere = () => reviews().length >= 3 && again().length >= 1 && page.url().includes('select-product')

  page.on('filechooser', (chooser) => {
    void chooser.setFiles({ name: 'bread.png', mimeType: 'image/png', buffer: picture }).catch(() => {})
  })
  receiver.start = `pages/review/select-product?orderId=${part.orderId}&subOrderId=${part.id}`
  await page.goto(url + receiver.start)
  spoil(receiver, CALLS)

  const reviewOf = (itemId: string) => reviews().find(({ orderItemId }) => orderItemId === itemId)
  const words = new Map(
    part.items.map(({ id }) => {
      const wording = wordingOf(receiver, {
        placeholder: '请输入不少于10个字的描述',
        textOf: (version) => `面包香软，包装完好，编号${id.slice(-6)}-${version}`,
        done: /^评价成功/,
        kept: () => reviewOf(id)?.content,
      })
      return [id, wording]
    }),
  )
  const later = wordingOf(receiver, {
    placeholder: '补充你的评价内容（不少于10个字）',
    textOf: (version) => `又用了${version + 1}周，还是很满意。`,
    done: /^追评成功/,
    kept: () => again()[0]?.additionalContent,
  })
  let hasPicture = false

  const problem = await getThere(receiver, isThere, async (path, query) => {
    if (path.endsWith('/select-product')) {
      typed.clear() // each form is another one
      hasPicture = false
      return tapFirst(receiver, [/^评价$/, /^追评$/])
    }
    if (path.endsWith('/additional')) {
      await later.write()
      if (await tapFirst(receiver, [/^提交追评$/])) later.send()
      return undefined
    }
    const itemId = query.get('orderItemId') ?? ''
    const wording = words.get(itemId)
    if (!wording) return undefined
    await wording.write()
    const publish = async () => {
      if (await tapFirst(receiver, [/^发布$/])) wording.send()
    }
    if (itemId !== part.items[0]?.id) return publish()
    const grid = inSight(page).locator('.picture-grid')
    const pictures = await grid
      .evaluate((found) => found.querySelectorAll('img').length, undefined, soon)
      .catch(() => -1)
    if (pictures < 0) return undefined // the page has gone
    if (hasPicture && !pictures) throw new Error('the picture is lost')
    hasPicture = pictures > 0
    return hasPicture ? publish() : tapFirst(receiver, [/^添加图/])
  })
  if (problem) return problem

  for (const { id, spuName } of part.items) {
    const written = reviews().filter((one) => one.orderItemId === id)
    if (written.length !== 1) return `${written.length} reviews of ${spuName}`
    const wrong = words.get(id)?.problem()
    if (wrong) return wrong
  }
  if (!reviewOf(part.items[0]?.id ?? '')?.images.length) return 'the picture is missing'
  return later.problem()
}
export default story
