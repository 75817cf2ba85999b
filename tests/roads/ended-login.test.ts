import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { db, named } from '../../sandbox/kit'
import { logIn } from './phone'
import { openRoad, type Road } from './road'

const seen = (page: Page, text: string | RegExp) => page.getByText(text).filter({ visible: true }).last()
const pay = (page: Page) => page.getByRole('button', { name: /^支付 ¥/ })

/** How a login ends: the server drops all, another phone ends this buyer's, or its time is over by the phone's clock. */
const ends = {
  server: ({ control }: Road) => void control('login.expire'),
  phone: ({ control, buyer }: Road) => void control('login.revoke', { phone: buyer?.phone }),
  clock: async ({ page }: Road) => {
    await page.evaluate(() => {
      const { now } = Date
      Date.now = () => {
        if (location.pathname.startsWith('/pages/login/')) Date.now = now // for the new login it is right
        return Date.now === now ? now() : now() + 400 * 86_400_000
      }
    })
  },
}

interface Step {
  /** where he is, and what he has chosen there */
  reach: (road: Road) => Promise<void>
  /** the tap that finds the login ended, and goes on after the next one */
  go: (road: Road) => Promise<void>
  /** what he must find again, and what came of it */
  holds?: (road: Road) => Promise<void>
  arrives: (road: Road) => Promise<void>
}

async function chooseAndRemark({ page }: Road): Promise<void> {
  await pay(page).waitFor()
  await seen(page, '文三路').tap()
  await seen(page, '愚园路').tap()
  await page.waitForURL('**/pages/order/confirm*')
  await page.getByPlaceholder('填写备注信息').first().fill('早上送')
}
const newestOrder = () => [...db.order.orders.values()].at(-1)

const steps: Record<string, Step> = {
  cart: {
    reach: async ({ page, open }) => {
      await open('pages/cart/index')
      await seen(page, /^结算\([1-9]/).waitFor()
    },
    go: ({ page }) => seen(page, /^结算\([1-9]/).tap(),
    arrives: ({ page }) => pay(page).waitFor(),
  },
  'cart confirmation': {
    reach: async (road) => {
      await road.open('pages/cart/index')
      await seen(road.page, /^结算\([1-9]/).tap()
      await chooseAndRemark(road)
    },
    go: ({ page }) => pay(page).tap(),
    holds: async ({ page }) => {
      await seen(page, '愚园路').waitFor()
      expect(await page.getByPlaceholder('填写备注信息').first().inputValue()).toBe('早上送')
    },
    arrives: async ({ page }) => {
      await seen(page, /^确认支付¥/).waitFor()
      expect(JSON.stringify(newestOrder())).toMatch(/愚园路.*早上送|早上送.*愚园路/)
    },
  },
  'confirmation of "立即购买"': {
    reach: async (road) => {
      await road.open(`pages/product/detail?id=${named('spu.single')}`)
      await road.page.getByText('立即购买').tap()
      await chooseAndRemark(road)
    },
    go: ({ page }) => pay(page).tap(),
    holds: ({ page }) => seen(page, '愚园路').waitFor(),
    arrives: async ({ page }) => {
      await seen(page, /^确认支付¥/).waitFor()
      expect(JSON.stringify(newestOrder())).toMatch(/愚园路.*早上送|早上送.*愚园路/)
    },
  },
  cashier: {
    reach: async ({ page, open }) => {
      await open(`pages/product/detail?id=${named('spu.single')}`)
      await page.getByText('立即购买').tap()
      await pay(page).tap()
      await seen(page, /^确认支付¥/).waitFor()
    },
    go: ({ page }) => seen(page, /^确认支付¥/).tap(),
    arrives: async ({ page, tapOutside }) => {
      await tapOutside('确认支付')
      await page.getByText('支付成功').waitFor()
    },
  },
  invoice: {
    reach: async ({ page, open }) => {
      await open('pages/order/list')
      await page.getByRole('tab', { name: '已完成' }).tap()
      await page
        .locator('.order-card')
        .filter({ has: page.getByAltText('碱化可可粉') })
        .getByText('申请开票')
        .tap()
      await page.getByRole('button', { name: '企业', exact: true }).tap()
      await page.getByRole('button', { name: '发票抬头' }).tap()
      await seen(page, '杭州麦田里食品有限公司').tap()
      await page.getByPlaceholder('请输入邮箱').fill('xiaohe@example.com')
    },
    go: ({ page }) => page.getByRole('button', { name: '提交开票申请' }).tap(),
    holds: async ({ page }) => {
      await seen(page, '杭州麦田里食品有限公司').waitFor()
      await expect.poll(() => page.getByPlaceholder('请输入邮箱').inputValue()).toBe('xiaohe@example.com')
    },
    arrives: ({ page }) => page.getByText('开票申请已提交').waitFor(),
  },
  bill: {
    reach: async ({ page, open }) => {
      await open('pages/assistant/record?type=expense')
      for (const text of ['鸡蛋', '1', '2', '.', '5']) await page.getByText(text, { exact: true }).last().click()
    },
    go: ({ page }) => page.getByText('完成', { exact: true }).last().click(),
    holds: ({ page }) => seen(page, '12.5').waitFor(),
    arrives: async () => {
      await expect
        .poll(() => [...db.ledger.bills.values()].at(-1))
        .toMatchObject({ amount: 1250, categoryName: '鸡蛋' })
    },
  },
}

test.each<[step: string, end: keyof typeof ends]>([
  ['cart', 'phone'],
  ['cart confirmation', 'server'],
  ['confirmation of "立即购买"', 'clock'],
  ['cashier', 'phone'],
  ['invoice', 'clock'],
  ['bill', 'server'],
])('%s: the login is ended by the %s, and the same buyer goes on', async (name, end) => {
  const road = await openRoad({ buyer: 'demo' })
  const { page, buyer } = road
  const step = steps[name]
  await step?.reach(road)
  const address = new URL(page.url()).pathname
  await ends[end](road)
  await step?.go(road)
  await page.getByText(/^(重新|去)登录$/).tap()
  await logIn(page, buyer?.phone ?? '')
  await page.waitForURL(`**${address}*`)
  await step?.holds?.(road)
  await step?.go(road)
  await step?.arrives(road)
  expect(await page.getByText('登录已失效').count()).toBe(0)
})

test.each(['cart confirmation', 'invoice', 'bill'])(
  '%s: who says "暂不" leaves it, and the next buyer finds nothing of his',
  async (name) => {
    const road = await openRoad({ buyer: 'demo' })
    const { page, control, buyer } = road
    for (const position of [1, 2]) control('splash.set', { position, on: false })
    await steps[name]?.reach(road)
    control('login.expire')
    await steps[name]?.go(road)
    await page.getByText('暂不').tap()
    await page.waitForURL('**/pages/home/index*')
    await page.getByText('我知道了').tap()
    await page.getByText('我的', { exact: true }).tap()
    await page.getByText('点击登录').tap()
    await logIn(page, '13912345678')
    await seen(page, '烘焙主理人5678').waitFor()
    const left = await page.evaluate(
      () => document.body.innerText + JSON.stringify([{ ...localStorage }, { ...sessionStorage }]),
    )
    for (const his of ['张小禾', '愚园路', '文三路', buyer?.phone, buyer?.id, buyer?.token])
      expect(left).not.toContain(his)
  },
)

test('who comes back from paying to an ended login hears after the next one that it is paid', async () => {
  const road = await openRoad({ buyer: 'demo' })
  const { page, buyer, control } = road
  const { reach, go } = steps.cashier ?? {}
  await reach?.(road)
  await go?.(road)
  await page.frameLocator('iframe[title="其他应用"]').getByText('确认支付').waitFor()
  control('login.expire')
  await road.tapOutside('确认支付')
  await page.getByText('重新登录', { exact: true }).tap()
  await logIn(page, buyer?.phone ?? '')
  await page.getByText('支付成功').waitFor()
})
