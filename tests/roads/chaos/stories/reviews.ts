import { db } from '../../../../sandbox/kit'
import { getThere, inSight, tapFirst, type } from '../hand'
import { spoil } from '../mishaps'
import { newReceiver } from '../receiver'
import type { Story } from '../runChaos'

/**
 * Three things of one order are reviewed one after the other, the first with a picture, and one of them once more. In the
 * end each has one review that says what was typed.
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
  await page.goto(`${url}pages/review/select-product?orderId=${part.orderId}&subOrderId=${part.id}`)
  spoil(receiver, CALLS)

  const textFor = (itemId: string) => `面包香软，包装完好，编号${itemId.slice(-6)}`
  const later = '又用了一周，还是很满意。'
  let hasPicture = false

  const problem = await getThere(receiver, isThere, async (path, query) => {
    if (path.endsWith('/select-product')) {
      typed.clear() // each form is another one
      hasPicture = false
      return tapFirst(receiver, [/^评价$/, /^追评$/])
    }
    if (path.endsWith('/additional')) {
      await type(receiver, '补充你的评价内容（不少于10个字）', later)
      return tapFirst(receiver, [/^提交追评$/])
    }
    const itemId = query.get('orderItemId') ?? ''
    await type(receiver, '请输入不少于10个字的描述', textFor(itemId))
    if (itemId !== part.items[0]?.id) return tapFirst(receiver, [/^发布$/])
    const grid = inSight(page).locator('.picture-grid')
    const pictures = await grid
      .evaluate((found) => found.querySelectorAll('img').length, undefined, soon)
      .catch(() => -1)
    if (pictures < 0) return undefined // the page has gone
    if (hasPicture && !pictures) throw new Error('the picture is lost')
    hasPicture = pictures > 0
    return tapFirst(receiver, [hasPicture ? /^发布$/ : /^添加图/])
  })
  if (problem) return problem

  for (const { id, spuName } of part.items) {
    const written = reviews().filter((one) => one.orderItemId === id)
    if (written.length !== 1) return `${written.length} reviews of ${spuName}`
    if (written[0]?.content !== textFor(id)) return `the review of ${spuName} says: ${written[0]?.content}`
  }
  if (!reviews().find((one) => one.orderItemId === part.items[0]?.id)?.images.length) return 'the picture is missing'
  return again()[0]?.additionalContent === later ? undefined : 'the later word is another one'
}
export default story
