/*
 * Scripts the demo buyer's conversations as lists of lines, some plain text and some cards or file
 * records shaped by cardContent. The script is a function, so ids, orders and pictures are looked
 * up when it is called; the seeds behind named() and partsOf() have to exist by then. Time is
 * given as an age, so a bigger number is an earlier message. In each list the ages fall from top
 * to bottom, and a new line has to keep that order.
 */
import { aftersaleCard, cardContent, orderCard, productCard } from '../families/chatCards'
import type { Content } from '../families/chat'
import { partsOf } from '../families/order'
import { DAY, HOUR, MINUTE, named, picture } from '../kit'

/** Who says it ("→" the buyer), how long ago, and what: a text, or something made for the record. */
type Line = [who: '→' | '←', ago: number, what: string | Content]

/**
 * The fields are spread after preview, so a preview among them would replace the one passed first.
 * They are typed as a plain object, which means that a misspelt field still compiles.
 */
const record = (preview: string, fields: object): Content => cardContent({ preview, ...fields })

/**
 * Only the name and the drawn icons differ between photos. Size, width and height are fixed
 * figures and are not measured from the picture that objectKey points to.
 */
const photo = (icons: string[], name: string) =>
  record('[图片]', {
    messageType: 2,
    version: 1,
    provider: 'ali-oss',
    name,
    mediaType: 'image/svg+xml',
    objectKey: picture({ shape: 'photo', icons, tone: 'cream' }),
    size: 18_240,
    width: 900,
    height: 900,
  })

/**
 * Takes no arguments, so each call describes the same clip: 4000 milliseconds, which is four
 * seconds, at 640 by 360.
 */
const video = () =>
  record('[视频]', {
    messageType: 6,
    version: 1,
    provider: 'ali-oss',
    objectKey: 'video/bread.webm',
    name: '出炉.webm',
    mediaType: 'video/webm',
    size: 96_000,
    width: 640,
    height: 360,
    durationMillis: 4000,
  })

/** What two people who bake for a living ask and answer, over and over. */
const smallTalk = [
  ['高筋粉这批的蛋白质含量是多少？', '这批是13.5%，吸水率在65%左右，做吐司正合适。'],
  ['黄油今天能发吗？店里快用完了。', '17点前付款当天发冷链，明天上午到。'],
  ['奶油奶酪可以冷冻保存吗？', '不建议冷冻，会出水变渣。冷藏0到4度，开封后一周内用完。'],
  ['上次的芒果丁有点碎，这批怎么样？', '抱歉给您添麻烦了，这批换了供应商，颗粒很完整，给您多放一包试用。'],
  ['一箱可以拆开买吗？', '可以的，单包也发，不过整箱更划算。'],
  ['发票开公司抬头要哪些资料？', '公司名称和税号就可以，订单完成后在发票中心申请。'],
]

/**
 * Makes 27 rounds of question and answer, so 54 lines, enough for a history that has to be
 * scrolled or loaded in parts.
 */
function longTalk(): Line[] {
  return Array.from({ length: 27 }, (_, i): Line[] => {
    // The six pairs repeat by remainder: round 0 and round 6 ask the same thing, and 27 rounds
    // give four full turns plus the first three pairs. The empty fallbacks satisfy the type
    // checker, as the remainder stays inside the list.
    const [question = '', answer = ''] = smallTalk[i % smallTalk.length] ?? []
    // Runs from 28 days ago in round 0 to 2 days ago in round 26, so the whole run is older than
    // the lines of the last hours that follow it in chat.long.
    const ago = (28 - i) * DAY
    // Subtracting three minutes makes the answer younger than its question. flat() then joins the
    // pairs into one list without changing their order.
    return [
      ['→', ago, question],
      ['←', ago - 3 * MINUTE, answer],
    ]
  }).flat()
}

/** The newest order that this shop has sent out. */
const orderOf = (shopId: string) =>
  partsOf(named('demo')).find((one) => one.shopId === shopId && one.status >= 6 && one.status <= 8)?.id ?? ''

/** The demo buyer's conversations: with whom, and what was said. The last `unread` answers are new. */
export const seedConversations = (): {
  label: string
  /** 1 with a shop, 2 with another buyer, 4 with the platform */
  type: 1 | 2 | 4
  /**
   * An id from named() for a shop or another buyer, but the literal 'platform' for type 4.
   */
  other: string
  /**
   * Oldest first, and empty for chat.empty. With unread: 2, the last two lines of chat.long are
   * both '←', so the new messages are answers and not the buyer's own words.
   */
  lines: Line[]
  unread?: number
}[] => [
  {
    label: 'chat.long',
    type: 1,
    other: named('shop.full'),
    unread: 2,
    lines: [
      ...longTalk(),
      ['→', 5 * HOUR, cardContent(productCard(named('spu.multi')))],
      ['←', 5 * HOUR - MINUTE, '这款耐烤，做面包夹馅也不会化开。'],
      ['→', 4 * HOUR, cardContent(orderCard(orderOf(named('shop.full'))))],
      ['→', 4 * HOUR - MINUTE, '请问这单什么时候能到？'],
      ['←', 40 * MINUTE, '已经到杭州分拨中心了，今天下午送到您店里。'],
      ['←', 39 * MINUTE, '签收时请当面清点，有问题随时找我。'],
    ],
  },
  {
    label: 'chat.media',
    type: 1,
    other: named('shop.draft'),
    lines: [
      ['→', 9 * DAY, cardContent(aftersaleCard(named('aftersale.4')))],
      ['←', 9 * DAY - MINUTE, '退款已经原路退回，请查收。'],
      ['→', 2 * DAY, photo(['chocolate-bar'], '巧克力.svg')],
      ['→', 2 * DAY - MINUTE, '表面发白了，还能用吗？'],
      ['←', 2 * DAY - 9 * MINUTE, '这是温度变化引起的起霜，不影响食用，重新调温就好。'],
      ['←', 2 * DAY - 10 * MINUTE, video()],
      ['←', 2 * DAY - 12 * MINUTE, record('调温曲线.pdf', { messageType: 3, version: 1 })],
      ['←', 2 * DAY - 13 * MINUTE, { text: '新品试用邀请', records: [Buffer.from('no record')] }],
    ],
  },
  {
    label: 'chat.platform',
    type: 4,
    other: 'platform',
    lines: [
      ['→', 4 * DAY, '企业认证需要多久？'],
      ['←', 4 * DAY - 5 * MINUTE, '资料齐全的话一个工作日内完成审核，结果会发短信通知您。'],
    ],
  },
  {
    label: 'chat.peer',
    type: 2,
    other: named('peer'),
    lines: [
      ['→', 6 * DAY, '您好，看到贵店在招裱花师，还需要人吗？'],
      ['←', 6 * DAY - 30 * MINUTE, '需要的，方便的话这周来店里试做一下。'],
    ],
  },
  { label: 'chat.empty', type: 1, other: named('shop.bare'), lines: [] },
]
