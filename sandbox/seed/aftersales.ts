/*
 * Holds sample aftersales as short descriptions and expands them into full entries. Times are kept
 * as ages and subtracted from the clock on each call, so the samples stay equally old whenever
 * they are made. The goods come from the orders' parts, so those orders have to exist before
 * seedAftersales runs; for a missing part the entry has no items.
 */
import type { AftersaleStatus } from '../families/aftersale'
import { part } from '../families/order'
import { clock, DAY, HOUR, named, picture, time } from '../kit'

/**
 * The status decides where the answer ends up, so a seed states it once and needn't say whether it
 * is a refusal, a failed refund or a message.
 */
interface Seed {
  status: AftersaleStatus
  type: 1 | 2
  /** how long ago it was asked for, and since when it has its status */
  asked: number
  /**
   * Not longer ago than asked, or the status would be older than the request.
   */
  since: number
  /** pieces of the order's first goods, of its second, … */
  pieces: number[]
  reason: string
  reasonDesc?: string
  /** what the merchant or the platform said last */
  answer?: string
  /**
   * Adds a carrier with a tracking number, for goods the buyer has sent back.
   */
  isShipped?: boolean
  /**
   * Emoji name for the one evidence picture; without it the evidence is empty.
   */
  photo?: 'butter' | 'bread' | 'chocolate-bar'
}

/** By the seed name of the order, without "order.aftersale."; one case for each status, and one whose refund failed. */
const seeds: Record<string, Seed> = {
  0: {
    status: 0,
    type: 1,
    asked: 5 * HOUR,
    since: 5 * HOUR,
    pieces: [1],
    reason: '不想要了',
    reasonDesc: '多拍了一盒，还没发货的话麻烦退掉。',
  },
  1: {
    status: 1,
    type: 2,
    asked: 3 * DAY,
    since: DAY,
    pieces: [2],
    reason: '规格买错了',
    reasonDesc: '想要四寸的，拍成了六寸，没有拆封。',
  },
  2: {
    status: 2,
    type: 2,
    asked: 4 * DAY,
    since: DAY,
    pieces: [1],
    reason: '商品质量问题',
    photo: 'bread',
    reasonDesc: '用了一次就起皮，脱模时粘得厉害。',
    answer: '模具已使用，影响二次销售',
  },
  3: {
    status: 3,
    type: 1,
    asked: 2 * DAY,
    since: 10 * HOUR,
    pieces: [0, 2],
    reason: '不想要了',
  },
  4: {
    status: 4,
    type: 1,
    asked: 12 * DAY,
    since: 11 * DAY,
    pieces: [2],
    reason: '商品破损',
    photo: 'bread',
    reasonDesc: '两袋封口裂了，椰蓉洒在箱子里。',
  },
  5: {
    status: 5,
    type: 1,
    asked: 16 * DAY,
    since: 15 * DAY,
    pieces: [2],
    reason: '少件/漏发',
    answer: '漏发的两罐已补发，买家同意关闭售后',
  },
  6: {
    status: 6,
    type: 2,
    asked: 2 * DAY,
    since: DAY,
    pieces: [1],
    reason: '商品质量问题',
    reasonDesc: '称重一直跳数。',
    answer: '可以先为您换一台新秤，来回运费由我们承担，您看可以吗？',
  },
  7: {
    status: 7,
    type: 2,
    asked: 6 * DAY,
    since: 3 * DAY,
    pieces: [0, 1],
    reason: '商家发错货',
    isShipped: true,
  },
  8: {
    status: 8,
    type: 2,
    asked: 7 * DAY,
    since: DAY,
    pieces: [1],
    reason: '与商品描述不符',
    isShipped: true,
    reasonDesc: '碎粒比整粒多。',
    photo: 'chocolate-bar',
  },
  9: {
    status: 9,
    type: 1,
    asked: 40 * HOUR,
    since: 20 * HOUR,
    pieces: [1],
    reason: '不想要了',
    answer: '黄油已从冷库调出，无法取消，敬请谅解',
  },
  10: {
    status: 10,
    type: 2,
    asked: 6 * DAY,
    since: 2 * DAY,
    pieces: [1],
    reason: '与商品描述不符',
    answer: '食品拆封后无法退货',
  },
  11: {
    status: 11,
    type: 2,
    asked: 11 * DAY,
    since: 2 * DAY,
    pieces: [2],
    reason: '商品质量问题',
    isShipped: true,
    reasonDesc: '涂层有划痕。',
    answer: '收到的吐司盒有使用痕迹，与申请描述不符',
  },
  failed: {
    status: 3,
    type: 1,
    asked: 10 * DAY,
    since: 9 * DAY,
    pieces: [1],
    reason: '临期或过期',
    photo: 'butter',
    answer: '原支付账户已注销，退款被银行退回',
  },
}
/** Gave back all that the closed order held. */
const wholeOrder: Seed = {
  status: 4,
  type: 1,
  asked: 11 * DAY,
  since: 10 * DAY,
  pieces: [4, 4],
  reason: '商品质量问题',
  reasonDesc: '送到时已经化冻。',
}

export function seedAftersales() {
  // The label "0" belongs to the order named "aftersale.0", whose part is looked up as
  // "order.aftersale.0.part".
  const all = [...Object.entries(seeds).map(([label, seed]) => [label, `aftersale.${label}`, seed] as const)]
  // The closed case is added by hand because its order is named "11", without the "aftersale." in
  // front.
  return [...all, ['closed', '11', wholeOrder] as const].map(([label, order, seed]) => {
    const subOrderId = named(`order.${order}.part`)
    const since = clock.now() - seed.since
    const { answer = '' } = seed
    // In these statuses the answer is the reason for turning the request down, so it goes to
    // supplierRejectReason and not to the negotiations.
    const isRefused = [2, 9, 10, 11].includes(seed.status)
    // Two seeds have status 3, and the answer tells them apart: "failed" has one and puts it in
    // lastRefundError, "3" has none and counts as still under way.
    const isFailed = seed.status === 3 && answer !== ''
    return {
      label,
      subOrderId,
      buyerId: named('demo'),
      type: seed.type,
      status: seed.status,
      reason: seed.reason,
      at: clock.now() - seed.asked,
      since,
      reasonDesc: seed.reasonDesc ?? '',
      items: (part(subOrderId)?.items ?? []).flatMap(({ id }, i) => {
        // Matches pieces to items by position: [0, 2] leaves out the first goods and takes two of
        // the second. Items beyond the list count as 0 and are left out too.
        const quantity = seed.pieces[i] ?? 0
        return quantity ? [{ id, quantity }] : []
      }),
      evidence: seed.photo ? [picture({ shape: 'photo', icons: [seed.photo], tone: 'cream' })] : [],
      negotiations: answer && !isRefused && !isFailed ? [{ content: answer, createdTime: time(since) }] : [],
      supplierRejectReason: isRefused ? answer : '',
      lastRefundError: isFailed ? answer : '',
      ...(seed.isShipped && { carrier: { carrierName: '顺丰速运', trackingNo: 'SF1390055667788' } }),
    }
  })
}
