/*
 * Opens the listed pages in a browser, has axe look for what is hard to read or to hear, and
 * gathers the findings as lines of text. Four walks share one queue of pages and one browser
 * context, so login, position and init scripts are prepared there before they begin. Where a page
 * names an opener, the sheet or question behind it is examined as well. The exceptions above the
 * check are applied to the findings, and an empty list passes.
 */
import { createRequire } from 'node:module'
import type * as Axe from 'axe-core'
import type { BrowserContext } from 'playwright'
import { expect, it } from 'vitest'
import { cartOf } from '../../sandbox/families/cart'
import { named } from '../../sandbox/kit'
import { openRoad } from './road'

/** The pages that buyers use most, what tells that each is there, and what opens a sheet or a question over some. */
const pages: [address: string, sign: string, opener?: string][] = [
  ['home/index', '满199-20', '选规格'],
  ['category/index', '满199-20'],
  ['search/index', '热门推荐'],
  ['search/result?keyword=黄油', '满199-20', '筛选'],
  ['product/detail?id=[spu.multi]', '立即购买', '领券'],
  ['cart/index', '结算('],
  ['order/confirm?cartItemIds=[line]', '支付 ¥', '优惠券'],
  ['payment/index?orderId=[order.two]', '确认支付¥'],
  ['order/list', '立即支付', '取消订单'],
  ['order/detail?orderId=[order.parcels]&subOrderId=[order.parcels.part]', '价格明细'],
  ['order/logistics?orderId=[order.parcels]&subOrderId=[order.parcels.part]', '运单号'],
  ['user/index', '服务与工具'],
  ['user/address', '新建地址', '删除'],
  ['user/address-edit?id=[address.home]', '地址偏好'],
  ['user/coupon', '去使用'],
  ['user/favorites', '椰蓉 细粒'],
  ['supplier/home?id=[shop.full]', '选规格'],
  ['aftersales/list', '退款'],
  ['aftersales/detail?aftersaleId=[aftersale.2]', '申请信息'],
  ['invoice/index', '开票时间'],
]

/** Checks of no use here. */
const exempt = {
  'meta-viewport': "letters follow the phone's setting; a page that could be enlarged would jump at each small field",
}

/** Paler than the rest on purpose: letters and ground. */
const pale = [
  ['#ffffff', '#ff6e39'], // buttons in the brand's orange
  ['#ffffff', '#ff6938'], // "选规格" on a product's card
  ['#00a870', '#ffffff'], // an invoice that is there
  ['#ff4d4f', '#ffffff'], // the question before an address is deleted
].map(String)
/**
 * The lowest contrast that passes here, though axe asks 4.5 of small letters: a finding at 3.9 is
 * dropped, one at 3.0 stays. #ff4d4f on white comes to about 3.27, just too little, so it needs
 * its place among the pale pairs.
 */
const READABLE = 3.3

const axeSource = createRequire(import.meta.url).resolve('axe-core/axe.min.js')

async function problemsOf(context: BrowserContext, url: string, [address, sign, opener]: (typeof pages)[number]) {
  const page = await context.newPage()
  await page.goto(url)
  await page.getByText(sign).filter({ visible: true }).first().waitFor()
  const look = (part = 'html') =>
    page.evaluate(
      async ([part, exempt]) => {
        // This function runs in the browser and can't see the test's variables, so `part` and the
        // names of the exempt rules come in as arguments.
        const { axe } = window as unknown as { axe: typeof Axe }
        const off = Object.fromEntries(exempt.map((rule) => [rule, { enabled: false }]))
        // axe leaves this rule off by default. The exempt ones are spread last, so they win over
        // anything enabled before them.
        const rules = { 'label-content-name-mismatch': { enabled: true }, ...off }
        for (const field of document.querySelectorAll<HTMLInputElement>('[placeholder]')) {
          // Also passes over the fields that the first look has filled, when a second look follows
          // for a sheet.
          if (field.value) continue
          field.style.color = getComputedStyle(field, '::placeholder').color // only letters of its own are looked at
          field.value = field.placeholder
        }
        const { violations, incomplete } = await axe.run(
          { include: part, exclude: '.dimmed:not(.main-button)' },
          { resultTypes: ['violations', 'incomplete'], iframes: false, preload: false, rules },
        )
        // axe lists here what it could not decide. Of these doubts one rule counts as a finding,
        // the others are dropped.
        const doubted = incomplete.filter(({ id }) => id === 'aria-prohibited-attr')
        const found = [...violations, ...doubted].flatMap(({ id, nodes }) =>
          nodes.map(({ any, html }) => ({ id, html: html.slice(0, 200), data: any[0]?.data })),
        )
        // A link or button inside another link or a label is hard to hit and to announce. The one
        // control that a label belongs to is allowed; inside a link there is no label, so the
        // comparison with undefined keeps the finding.
        const inside = [...document.querySelectorAll(`${part} :is(a, label) :is(a, button)`)]
          .filter((control) => control.closest('label')?.control !== control)
          .map(({ outerHTML }) => ({ id: 'control inside another', html: outerHTML.slice(0, 200), data: undefined }))
        return [...found, ...inside]
      },
      [part, Object.keys(exempt)] as const,
    )
  const found = await look()
  if (opener) {
    await page.getByText(opener, { exact: true }).filter({ visible: true }).first().tap()
    await page.getByRole('dialog').waitFor()
    // Looks at the dialog alone, or the problems of the page beneath would be reported twice.
    found.push(...(await look('[role=dialog]')))
  }
  await page.close()
  return found
    .filter(({ id, data }) => {
      if (id !== 'color-contrast') return true
      // Two arrays are never equal by content, so the pairs are compared as text, such as
      // "#ffffff,#ff6e39". The order counts: letters first, then ground.
      return data.contrastRatio < READABLE && !pale.includes(String([data.fgColor, data.bgColor]))
    })
    .map(({ id, html, data }) => `${address}: ${id} ${data?.contrastRatio ?? ''} ${html}`)
}

it('the pages that buyers use most can be read in daylight, and by a voice', async () => {
  const { page, url, control } = await openRoad({ buyer: 'demo' })
  const context = page.context()
  for (const position of [1, 2]) control('splash.set', { position, on: false }) // it would lie over the pages
  await context.grantPermissions(['geolocation'])
  await context.setGeolocation({ latitude: 30.27, longitude: 120.15 })
  // Init scripts run in pages opened after this, ahead of the page's own code, so `window.axe` is
  // there when `look` asks for it.
  await context.addInitScript({ path: axeSource })
  await context.addInitScript(() => {
    const still = new CSSStyleSheet() // letters are pale while they fade in
    still.replaceSync('* { animation: none !important; transition: none !important }')
    document.adoptedStyleSheets = [still]
  })
  // The walks share one localStorage, so a tab remembered by one page would otherwise be met by
  // the next.
  await context.addInitScript(() => localStorage.removeItem('last_tab_bar_path'))
  // A copy, because the walks empty it.
  const waiting = [...pages]
  const problems: string[] = []
  const walk = async () => {
    // `shift` takes a page off without a pause in between, so no two walks get the same one.
    for (let next = waiting.shift(); next; next = waiting.shift()) {
      // `[spu.multi]` becomes the id of that name in the seed data; `[line]` stands for the first
      // line of the demo buyer's cart.
      const address = next[0].replace(
        /\[(.+?)\]/g,
        (_, name) => (name === 'line' ? cartOf(named('demo'))[0]?.id : named(name)) ?? '',
      )
      problems.push(...(await problemsOf(context, `${url}pages/${address}`, next)))
    }
  }
  await Promise.all(Array.from({ length: 4 }, walk))
  expect(problems).toEqual([])
}, 240_000)
