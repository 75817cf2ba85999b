import { buyer } from '../../../../sandbox/families/login'
import { db } from '../../../../sandbox/kit'
import { getAllThere, newHand, otherHand, type Hand, type Player } from '../hand'
import { look, saysFailed, tapOn } from '../hurriedPhone'
import { spoil, type Mishap } from '../mishaps'
import type { BadDay, Story } from '../runChaos'

/**
 * What a buyer does for the account itself, on a phone and a network that do their worst: claiming coupons, mending a
 * refused certification, closing the account; some have two phones at it. In the end the app says what the server knows,
 * and nobody with one phone was ever told off for doing twice what they had wanted once.
 */

interface Way {
  start: string
  /** calls that go wrong */
  calls: string[]
  /** what leads on, most urgent first */
  forward: RegExp[]
  /** the server's word */
  isDone: (buyerId: string) => boolean
  /** stands in the page's address or text then */
  shown: RegExp
  /** what the app says of a success, and whether that is true */
  done: RegExp
  isTrue?: (buyerId: string) => boolean
  fill?: (hand: Hand) => Promise<void>
}

const USER = 'apis/user/buyer'
const COUPON = 'apis/promotion/buyer'

const ways: Way[] = [
  {
    start: 'pages/user/coupon-center',
    calls: [`GET ${COUPON}/coupon-center/list`, `POST ${COUPON}/coupon-center/claim`, `GET ${COUPON}/user-coupon`],
    forward: [/^知道了$/, /^领取$/, /^重新加载$/],
    isDone: (buyerId) =>
      [...db.coupon.templates.values()].every(
        ({ couponId, copies }) =>
          db.coupon.held.filter((one) => one.buyerId === buyerId && one.couponId === couponId).length === copies,
      ),
    shown: /共0张/,
    done: /^领取成功/,
    isTrue: (buyerId) => db.coupon.held.some((one) => one.buyerId === buyerId),
  },
  {
    start: 'pages/user/certification',
    calls: [`GET ${USER}/certification/get`, `GET ${USER}/tags`, `POST ${USER}/certification/submit`],
    forward: [/^知道了$/, /^重新提交认证$/, /^修改并重新提交$/, /重新加载|重试/],
    isDone: (buyerId) => buyer(buyerId)?.certStatus === 1,
    shown: /预计1-3个工作日完成审核/,
    done: /^提交成功/,
  },
  {
    start: 'pages/user/account-cancellation',
    calls: [
      `GET ${USER}/cancellation/check`,
      `POST ${USER}/cancellation/sendCode`,
      `POST ${USER}/cancellation/confirm`,
    ],
    forward: [/^知道了$/, /^(去|重新)登录$/, /^继续$/, /^确认注销$/, /^获取验证码$/, /^确认注销账户$/, /^重新检查$/],
    isDone: (buyerId) => !buyer(buyerId),
    shown: /pages\/login/,
    done: /^账户已注销/,
    fill: async ({ page }) => {
      const field = page.getByPlaceholder('请输入6位验证码')
      if (await field.isVisible()) await field.fill('123456', { timeout: 500 }).catch(() => {})
    },
  },
]

/** A buyer without any past, but for a certification that was refused. */
async function newAccount(day: BadDay): Promise<Hand> {
  const hand = await newHand(day)
  const refused = db.certification.applications.get(db.names.peer ?? '')
  const account = buyer(hand.buyerId)
  if (!refused || !account) throw new Error('nobody was refused')
  db.certification.applications.set(hand.buyerId, { ...refused, status: 2 })
  account.certStatus = 3
  return hand
}

const MISHAPS: Mishap[] = [
  'leave the app',
  'leave the app',
  'log out',
  'clear the cache',
  'the storage is full',
  'the phone corrects its clock',
]

function newPlayer(hand: Hand, way: Way, isAlone: boolean): Player {
  const { page, url, buyerId, story, luck } = hand
  const { chance, pick, upTo } = luck
  let text = ''
  let idle = 0
  return {
    hand,
    isThere: () => way.isDone(buyerId) && way.shown.test(page.url() + text),
    async turn() {
      text = await page.evaluate(() => document.body.innerText).catch(() => '')
      const scolding = /请勿重复|已领完/.exec(text)?.[0]
      if (scolding && isAlone) throw new Error(`the buyer reads "${scolding}"`)
      await way.fill?.(hand)
      const buttons = await look(page)
      const found = way.forward.flatMap((form) => buttons.find((one) => form.test(one)) ?? [])
      const next = chance(0.7) ? found[0] : pick(found)
      idle = next ? 0 : idle + 1
      if (next) {
        const taps = 1 + upTo(2)
        story.push(`tap ${next}${taps > 1 ? ` × ${taps}` : ''}`)
        await tapOn(page, next, taps)
      } else if (idle > 30 || chance(0.02)) {
        idle = 0
        story.push(`start at ${way.start}`)
        await page.goto(url + way.start).catch(() => {}) // as a buyer would who sees nothing to tap
      }
    },
  }
}

const story: Story = async (day) => {
  const { url, luck } = day
  const way = luck.pick(ways) ?? ways[0]
  if (!way) return 'no way'
  const hand = await newAccount(day)
  hand.start = way.start
  const hands = luck.chance(0.4) ? [hand, await otherHand(hand)] : [hand]
  const { isDone, isTrue = isDone } = way
  day.onTold((text) => {
    if (way.done.test(text) && !isTrue(hand.buyerId)) return `"${text}", and the server has not done it`
    return saysFailed(text) && isDone(hand.buyerId) ? `"${text}", and the server has done it` : undefined
  })
  for (const { page } of hands) await page.goto(url + way.start)
  spoil(day, way.calls)
  const players = hands.map((one) => newPlayer(one, way, hands.length === 1))
  return getAllThere(players, MISHAPS)
}
export default story
