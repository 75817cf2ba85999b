/*
 * Keeps reviews of bought items in one list, `db.review.reviews`, and derives each view from it
 * when asked. Visitors get the passed reviews of a product, with counts, rates and tags; writers
 * get their own in any audit state, joined with the order item. A first review must exist before a
 * second word can be added, and both change the same record. Seeding fills the list with made-up
 * reviews for the products and two by the demo buyer.
 */
import {
  clock,
  DAY,
  db,
  defineFamily,
  HOUR,
  named,
  newestFirst,
  newId,
  page,
  picture,
  Refusal,
  time,
  type Buyer,
} from '../kit'
import { additions, opinions, replies, writers } from '../seed/reviews'
import { spus, type Spu } from './catalog'
import { buyer } from './login'
import { part, partsOf, type OrderItem, type Part } from './order'

interface Review {
  id: string
  spuId: string
  /** both "" for reviews of buyers that the sandbox doesn't know */
  buyerId: string
  orderItemId: string
  isAnonymous: 0 | 1
  buyerAvatar: string
  buyerName: string
  score: number
  content: string
  images: string[]
  createdTime: string
  additionalContent: string
  additionalImages: string[]
  /**
   * "" until the buyer adds a second word. This field, not the additional text or images, decides
   * whether there is one.
   */
  additionalTime: string
  replyContent: string
  /** 0 waiting, 1 passed, 2 refused: only passed ones show with the product */
  auditStatus: 0 | 1 | 2
  auditReason: string
}
declare module '../kit' {
  interface Db {
    review: { reviews: Review[] }
  }
}

/**
 * Indexed by `auditStatus`, so the order must follow its numbers.
 */
const auditTexts = ['审核中', '已通过', '未通过']

/**
 * Tags overlap: a review with a score of 5 and a picture counts under both IMAGE and GOOD. GOOD
 * and POOR split at 4, so each review falls under exactly one of these two.
 */
const tags: { tag: string; tagType: string; holds: (review: Review) => boolean }[] = [
  { tag: '有图', tagType: 'IMAGE', holds: (one) => one.images.length > 0 },
  { tag: '追评', tagType: 'ADDITIONAL', holds: (one) => one.additionalTime !== '' },
  { tag: '好评', tagType: 'GOOD', holds: (one) => one.score >= 4 },
  { tag: '中差评', tagType: 'POOR', holds: (one) => one.score < 4 },
]

/** What visitors read about the product, newest first. */
const shown = (spuId: string): Review[] =>
  db.review.reviews.filter((one) => one.spuId === spuId && one.auditStatus === 1).sort(newestFirst)

export interface ReviewSummary {
  total: number
  goodRate: number
  tags: { tag: string; tagType: string; count: number }[]
}
/**
 * With 2 good reviews out of 3 the rate is 67; without reviews it is 100, which also avoids
 * dividing by zero. Tags that no review holds are left out.
 */
export function summaryOf(spuId: string): ReviewSummary {
  const all = shown(spuId)
  const good = all.filter((one) => one.score >= 4).length
  return {
    total: all.length,
    goodRate: all.length ? Math.round((good / all.length) * 100) : 100,
    tags: tags
      .map(({ tag, tagType, holds }) => ({ tag, tagType, count: all.filter(holds).length }))
      .filter(({ count }) => count),
  }
}
/** The average of all scores, 5 without any. */
export function scoreOf(spuId: string): number {
  const all = shown(spuId)
  // Multiplying by 10 before rounding keeps one decimal: 5, 4 and 4 average 4.33, become 43 and
  // give 4.3.
  return all.length ? Math.round((all.reduce((sum, one) => sum + one.score, 0) / all.length) * 10) / 10 : 5
}

/**
 * One result is enough because the create route refuses a second review for the same item.
 */
const ofItem = (orderItemId: string) => db.review.reviews.find((one) => one.orderItemId === orderItemId)

/** By order item: 1 reviewed, 2 reviewed again. */
export const ofPart = (subOrderId: string): ReadonlyMap<string, 1 | 2> =>
  new Map(
    part(subOrderId)?.items.flatMap(({ id }) => {
      // Items without a review get no entry, so a lookup for them gives undefined, not 0.
      const review = ofItem(id)
      return review ? [[id, review.additionalTime ? 2 : 1]] : []
    }),
  )

/**
 * The public view. Buyer id, order item and audit fields stay out; `ownRecord` adds the last two
 * for the writer.
 */
function record(review: Review) {
  const { id, isAnonymous, buyerAvatar, buyerName, score, createdTime, content, images, replyContent } = review
  const { additionalContent, additionalImages, additionalTime } = review
  return {
    id,
    isAnonymous,
    buyerAvatar,
    buyerName,
    score,
    createdTime,
    content,
    images,
    replyContent,
    hasAdditional: Number(additionalTime !== ''),
    additionalContent,
    additionalImages,
  }
}
/** As its writer sees it, with what was bought. */
function ownRecord(review: Review, { id, spuId, spuName, skuSpec, skuImage }: OrderItem) {
  const { auditStatus, auditReason, additionalTime } = review
  return {
    ...record(review),
    orderItemId: id,
    spuId,
    spuName,
    skuSpec,
    productImage: skuImage,
    auditStatus,
    auditStatusText: auditTexts[auditStatus],
    auditReason,
    additionalTime,
    canAdditionalReview: Number(!additionalTime),
  }
}
const ownRecords = (items: readonly OrderItem[]) =>
  items
    .flatMap((item) => {
      // The audit status isn't looked at, so writers still see a review that was refused.
      const review = ofItem(item.id)
      return review ? ownRecord(review, item) : []
    })
    .sort(newestFirst)

/**
 * Searches only the buyer's own parts, so an item of someone else is refused like one that doesn't
 * exist. The part comes along because its status decides whether a review may be written.
 */
function boughtItem(buyerId: string, orderItemId: string): { item: OrderItem; of: Part } {
  for (const of of partsOf(buyerId)) {
    const item = of.items.find((one) => one.id === orderItemId)
    if (item) return { item, of }
  }
  throw new Refusal('订单商品不存在')
}

/**
 * `fields` is spread last and overrides the defaults. Unless it says otherwise, the review has
 * already passed the audit and shows with the product at once.
 */
const write = (by: Pick<Buyer, 'id' | 'nickname' | 'avatar'>, item: OrderItem, fields: Partial<Review>): void =>
  void db.review.reviews.push({
    id: newId(),
    spuId: item.spuId,
    buyerId: by.id,
    orderItemId: item.id,
    isAnonymous: 0,
    score: 5,
    buyerAvatar: by.avatar,
    buyerName: by.nickname,
    content: '',
    images: [],
    createdTime: time(),
    additionalContent: '',
    additionalImages: [],
    additionalTime: '',
    replyContent: '',
    auditStatus: 1,
    auditReason: '',
    ...fields,
  })

export default defineFamily({
  name: 'review',
  after: ['order'],
  routes: {
    '○ GET apis/order/buyer/reviews/product/summary': (c) => summaryOf(c.text('spuId')),
    '○ POST apis/order/buyer/reviews/product/page'(c) {
      // A missing or unknown tag type filters nothing, so the whole list is paged.
      const holds = tags.find(({ tagType }) => tagType === c.text('tagType'))?.holds ?? (() => true)
      return page(c, shown(c.text('spuId')).filter(holds).map(record))
    },
    'POST apis/order/buyer/reviews/create'(c) {
      const { item, of } = boughtItem(c.buyer.id, c.text('orderItemId'))
      if (of.status !== 8) throw new Refusal('订单完成后才能评价')
      if (ofItem(item.id)) throw new Refusal('该商品已评价')
      const scores = ['scoreQuality', 'scoreLogistics', 'scoreService'].map((name) => c.number(name))
      // Each score is checked before averaging; otherwise 0, 5 and 5 would pass as 3.
      if (scores.some((score) => score < 1 || score > 5)) throw new Refusal('请为商品评分')
      if (!c.text('content').trim()) throw new Refusal('请填写评价内容')
      const isAnonymous = c.flag('anonymous')
      // One score is stored: 5, 4 and 4 average 4.33 and become 4. For an anonymous review the
      // nickname is replaced here, so the views need not hide it.
      write(c.buyer, item, {
        isAnonymous: isAnonymous ? 1 : 0,
        buyerName: isAnonymous ? '匿名买家' : c.buyer.nickname,
        score: Math.round(scores.reduce((sum, score) => sum + score) / scores.length),
        content: c.text('content'),
        images: c.texts('images'),
      })
    },
    'POST apis/order/buyer/reviews/createAdditional'(c) {
      const review = ofItem(boughtItem(c.buyer.id, c.text('orderItemId')).item.id)
      // Two cases share this line: no first review yet, or a second word already given.
      if (!review || review.additionalTime) throw new Refusal(review ? '该商品已追评' : '请先评价商品')
      review.additionalContent = c.text('additionalContent')
      review.additionalImages = c.texts('additionalImages')
      // Setting the time is what closes the review to more words and puts it under the ADDITIONAL
      // tag.
      review.additionalTime = time()
    },
    'GET apis/order/buyer/reviews/detail'(c) {
      const { item } = boughtItem(c.buyer.id, c.text('orderItemId'))
      // An item without a review isn't an error here: its product data comes with empty content
      // and no images.
      const { content = '', images = [] } = ofItem(item.id) ?? {}
      return { spuName: item.spuName, productImage: item.skuImage, skuSpec: item.skuSpec, content, images }
    },
    'GET apis/order/buyer/reviews/subOrder': (c) =>
      ownRecords(partsOf(c.buyer.id).find(({ id }) => id === c.text('subOrderId'))?.items ?? []),
    'POST apis/order/buyer/reviews/myPage': (c) => page(c, ownRecords(partsOf(c.buyer.id).flatMap((one) => one.items))),
  },
  controls: {
    'review.step { id, step, text? }'(args, db) {
      const review = db.review.reviews.find(({ id }) => id === args.text('id'))
      if (!review) throw new Refusal('no such review')
      // Returns early, so that a reply leaves the audit status as it is.
      if (args.text('step') === 'reply') return void (review.replyContent = args.text('text', '感谢您的支持！'))
      // Any step other than `reply` and `pass` refuses the review. Passing it later clears the
      // reason again.
      review.auditStatus = args.text('step') === 'pass' ? 1 : 2
      review.auditReason = review.auditStatus === 2 ? args.text('text', '内容含有联系方式') : ''
    },
  },
  seed(db) {
    // The list must exist before the calls of `write` below, which push into it.
    db.review = { reviews: spus().flatMap(reviewsFor) }
    const demo = buyer(named('demo'))
    // The first item is skipped and stays without a review, so there is one left to try the create
    // route on.
    const [, second, third] = part(named('order.reviews.part'))?.items ?? []
    if (!demo || !second || !third) throw new Error('sandbox: the order with reviews lacks its products')
    const images = [picture({ shape: 'photo', icons: ['bread'], tone: 'wheat' })]
    const at = (days: number) => time(clock.now() - days * DAY)
    write(demo, second, { score: 4, content: '磨得很细，吸水比普通粉高一点，面包麦香足。', images, createdTime: at(3) })
    const again = { additionalContent: '又烤了两炉，颜色均匀，会继续买。', additionalTime: at(1) }
    write(demo, third, { content: '颗粒饱满，没有碎壳，撒在欧包上很好看。', createdTime: at(4), ...again })
  },
})

/** None to 23 of them, the same at every start. */
function reviewsFor({ id, mainImages, createdTime }: Spu, number: number): Review[] {
  // Picked by the product's position: number 2 gets none, number 8 gets 23 like number 0.
  const count = [23, 8, 0, 12, 3, 17, 1, 6][number % 8] ?? 0
  // The T turns the stored time into the ISO form that `Date.parse` is sure to read.
  const age = clock.now() - Date.parse(createdTime.replace(' ', 'T'))
  return opinions.slice(0, count).map((_, i) => {
    // All choices below come from this number and none from chance. Product 1 starts at turn 3, so
    // neighbouring products begin with different opinions.
    const turn = number * 3 + i
    const [score, content] = opinions[turn % opinions.length] ?? [5, '']
    const [buyerName, icon] = writers[turn % writers.length] ?? ['', 'cook']
    // Spreads the reviews over the product's life, newest first. With 3 reviews and an age of 40
    // days they lie 10, 20 and 30 days back, plus 0, 1 and 2 hours.
    const at = clock.now() - (age * (i + 1)) / (count + 1) - i * HOUR
    const isAnonymous = turn % 6 === 2
    // The second word follows after 12 days but no later than an hour ago: for a review 5 days old
    // the hour applies, so no time lies in the future.
    const isAgain = turn % 5 === 1
    // Every third turn has pictures, without the product's first one: turn 6 takes `slice(1, 2)`,
    // at most one, and turn 9 takes `slice(1, 3)`, at most two.
    return {
      id: newId(),
      spuId: id,
      buyerId: '',
      orderItemId: '',
      isAnonymous: isAnonymous ? 1 : 0,
      buyerAvatar: turn % 7 === 3 ? '' : picture({ shape: 'avatar', icons: [icon], tone: 'cream' }),
      buyerName: isAnonymous ? '' : buyerName,
      score,
      content,
      createdTime: time(at),
      images: turn % 3 === 0 ? mainImages.slice(1, 2 + (turn % 2)) : [],
      additionalContent: isAgain ? (additions[turn % additions.length] ?? '') : '',
      additionalImages: isAgain && turn % 2 ? mainImages.slice(2) : [],
      additionalTime: isAgain ? time(Math.min(clock.now() - HOUR, at + 12 * DAY)) : '',
      replyContent: score < 4 ? (replies[1] ?? '') : turn % 4 === 0 ? (replies[0] ?? '') : '',
      auditStatus: 1,
      auditReason: '',
    }
  })
}
