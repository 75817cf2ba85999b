import { buyer } from '../../../../sandbox/families/login'
import { db } from '../../../../sandbox/kit'
import { leaveApp, logInOn, look, tapOn } from '../hurriedPhone'
import type { BadDay, Story } from '../runChaos'

/**
 * What a buyer does for the account itself, on a phone and a network that do their worst: claiming coupons, mending a
 * refused certification, closing the account. Then the buyer calms down. In the end the app says what the server knows,
 * and nobody was ever told off for doing twice what they had wanted once.
 */

interface Way {
  start: string
  /** calls that go wrong */
  calls: string[]
  /** what leads on, most urgent first */
  forward: RegExp[]
  /** the server's word */
  isDone: (buyerId: string) => boolean
  /** what the app says then */
  said: RegExp
  fill?: (day: BadDay) => Promise<void>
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
    said: /共0张/,
  },
  {
    start: 'pages/user/certification',
    calls: [`GET ${USER}/certification/get`, `GET ${USER}/tags`, `POST ${USER}/certification/submit`],
    forward: [/^知道了$/, /^重新提交认证$/, /^修改并重新提交$/, /重新加载|重试/],
    isDone: (buyerId) => buyer(buyerId)?.certStatus === 1,
    said: /预计1-3个工作日完成审核/,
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
    said: /手机号登录/,
    fill: async ({ page }) => {
      const field = page.getByPlaceholder('请输入6位验证码')
      if (await field.isVisible()) await field.fill('123456', { timeout: 500 }).catch(() => {})
    },
  },
]

/** A buyer without any past, but for a certification that was refused. */
async function newAccount({ page, sandbox }: BadDay): Promise<string> {
  const { buyerId, phone, token } = sandbox.control('buyer.create') as { buyerId: string; phone: string; token: string }
  const refused = db.certification.applications.get(db.names.peer ?? '')
  const account = buyer(buyerId)
  if (!refused || !account) throw new Error('nobody was refused')
  db.certification.applications.set(buyerId, { ...refused, status: 2 })
  account.certStatus = 3
  await logInOn(page, { id: buyerId, phone, token })
  return buyerId
}

const textOf = ({ page }: BadDay) => page.evaluate(() => document.body.innerText).catch(() => '')

const story: Story = async (day) => {
  const { page, url, sandbox, luck, story } = day
  const { chance, pick, upTo } = luck
  const way = pick(ways) ?? ways[0]
  if (!way) return 'no way'
  const buyerId = await newAccount(day)
  for (const match of way.calls) {
    for (let i = 0; i < 2; i++) {
      if (chance(0.4)) continue
      const as = pick(['slow', 'late', 'lost', 'drop', '502'])
      sandbox.control('net.fail', { match, as, times: 1, ms: 10 + upTo(150) })
      story.push(`answer ${as}: ${match}`)
    }
  }
  const start = async () => {
    story.push(`start at ${way.start}`)
    await page.goto(url + way.start).catch(() => page.goto(url + way.start))
  }
  await start()

  let idle = 0
  for (let step = 0; step < 200; step++) {
    const isCalm = step > 30
    await page.waitForTimeout(isCalm ? 40 : 20 + upTo(60))
    const text = await textOf(day)
    const scolding = /请勿重复|已领完/.exec(text)?.[0]
    if (scolding) return `the buyer reads "${scolding}"`
    if (way.isDone(buyerId) && way.said.test(text)) return undefined
    if (!isCalm && chance(0.1)) await leaveApp(page, upTo(60))
    else if (!isCalm && chance(0.04)) await start()
    else {
      await way.fill?.(day)
      const buttons = await look(page)
      const found = way.forward.flatMap((form) => buttons.find((one) => form.test(one)) ?? [])
      const next = chance(0.7) ? found[0] : pick(found)
      const taps = isCalm ? 1 : 1 + upTo(2)
      if (next) {
        story.push(`tap ${next}${taps > 1 ? ` × ${taps}` : ''}`)
        await tapOn(page, next, taps)
      }
      idle = next ? 0 : idle + 1
      if (idle > 30) {
        await start() // as a buyer would who sees nothing to tap
        idle = 0
      }
    }
  }
  story.push(`last seen: ${(await textOf(day)).replace(/\s+/g, ' ').slice(0, 300)}`)
  return `the buyer does not get there; done on the server: ${way.isDone(buyerId)}`
}
export default story
