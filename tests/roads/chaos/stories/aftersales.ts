import { address } from '../../../../sandbox/families/address'
import type { Aftersale } from '../../../../sandbox/families/aftersale'
import { spus } from '../../../../sandbox/families/catalog'
import { parts, pay, place, step, type Part } from '../../../../sandbox/families/order'
import { db, named } from '../../../../sandbox/kit'
import { price } from '../../../../sandbox/order/price'
import type { Dice } from '../dice'
import { leaveApp, logInAgain, logInOn, look, saysFailed, tapOn } from '../hurriedPhone'
import { befall, letPass, spoil } from '../mishaps'
import type { BadDay, Story } from '../runChaos'

/**
 * Buyers who want one piece of their order refunded, once: they ask, are refused, turn to the platform and send the piece
 * back. Meanwhile answers come late or never, taps are doubled, the app is left, and the login ends in the middle of what
 * they write. Whatever happened, `judge` says what must be true.
 */

const A = 'apis/order/buyer/aftersales'
const CALLS = [
  `GET ${A}/reasons`,
  `POST ${A}/calculateRefundAmount`,
  `POST ${A}/applyRefund`,
  `POST ${A}/page`,
  `GET ${A}/getDetail`,
  `POST ${A}/handle`,
  `POST ${A}/return-shipment`,
  'GET apis/order/buyer/orderDetail',
  'GET apis/logistics',
  'GET apis/basic/buyer/upload',
  'POST apis/basic/buyer/files',
]

/** He may think better of each text after a try. */
const FIELDS = {
  words: {
    placeholder: '请描述售后原因，并上传相关凭证',
    textOf: (version: number) => `外箱压扁了，里面漏了${version + 1}袋`,
    submit: '提交申请',
  },
  number: {
    placeholder: '请输入物流单号',
    textOf: (version: number) => `SF2027010${version}`,
    submit: '确认',
  },
}
type Field = keyof typeof FIELDS

/** What another phone of the bakery has asked for, of the same goods. */
const OTHERS_WORDS = '少发了一袋'

interface Wish extends BadDay {
  buyerId: string
  phone: string
  of: Part
  /** what stands in the forms, as long as the buyer hasn't closed them */
  typed: Set<Field | 'picture'>
  /** the texts of each try */
  sent: Record<Field, string[]>
  version: Record<Field, number>
  /** He knows that there is something, and that it may say what he had written first. */
  isTold: boolean
}

const casesOf = ({ buyerId }: Wish): Aftersale[] =>
  [...db.aftersale.cases.values()].filter((one) => one.buyerId === buyerId && one.reasonDesc !== OTHERS_WORDS)

/** An order of two kinds of goods, three pieces of each, on its way to a new buyer. */
async function newWish(day: BadDay): Promise<Wish> {
  const { buyerId, token, phone } = day.sandbox.control('buyer.create') as Record<'buyerId' | 'token' | 'phone', string>
  const goods = spus().filter((one) => one.status === 4 && one.storage !== 'frozen' && one.pricingType !== 1)
  const first = day.luck.pick(goods)
  const skuIds = goods.flatMap(({ id, shopId, skus }) =>
    shopId === first?.shopId && id !== first.id ? skus.slice(0, 1).map((one) => one.id) : [],
  )
  const bought = [first?.skus[0]?.id, skuIds[0]].flatMap((skuId) => (skuId ? [{ id: skuId, skuId, quantity: 3 }] : []))
  const receiver = address(named('demo'), named('address.home'))
  if (!receiver) throw new Error('nobody receives the order')
  const { shops } = price(buyerId, bought, { mode: 3, userCouponId: '' })
  const [of] = parts(place({ buyerId, shops, receiver, remark: '', userCouponId: '' }).id)
  if (!of) throw new Error('there is no order')
  pay(of.id, 1)
  step(of, 7)
  await logInOn(day.page, { id: buyerId, phone, token })
  if (day.luck.chance(0.3)) await applyElsewhere(day, token, of)
  const nothing = { words: [], number: [] }
  return {
    ...day,
    buyerId,
    phone,
    of,
    typed: new Set(),
    sent: nothing,
    version: { words: 0, number: 0 },
    isTold: false,
  }
}

async function applyElsewhere({ sandbox, story }: BadDay, token: string, of: Part): Promise<void> {
  story.push('another phone asks for a refund of the same goods')
  const answer = await fetch(`http://127.0.0.1:${sandbox.port}/api.sandbox.test/${A}/applyRefund`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: `Bearer ${token}` },
    body: JSON.stringify({
      subOrderId: of.id,
      items: [{ orderItemId: of.items[0]?.id, quantity: 1 }],
      aftersaleType: 'RETURN_REFUND',
      reason: '201',
      reasonDesc: OTHERS_WORDS,
      evidenceUrls: [],
    }),
  })
  const { code, message } = await answer.json()
  if (String(code) !== '0' && String(code) !== '200') throw new Error(`the other phone: ${message}`)
}

/** The server holds what was sent last, or the buyer knows better. */
function problemOf({ sent, isTold }: Wish, field: Field, kept = ''): string | undefined {
  const mayStand = isTold ? sent[field] : sent[field].slice(-1)
  return mayStand.includes(kept) ? undefined : `the server has "${kept}", sent were: ${sent[field].join(', ')}`
}

/** Whether the case has what a text of the app is about, as it was sent last. */
function isAsSent({ sent }: Wish, { reasonDesc, returnInfo, status }: Aftersale, text: string): boolean {
  if (text.startsWith('申请平台介入')) return status === 2
  if (text.startsWith('提交退货信息')) return returnInfo?.trackingNo === sent.number.at(-1)
  return text.startsWith('提交售后申请') && reasonDesc === sent.words.at(-1)
}

/** What the app says is held against the case. */
function listen(wish: Wish): void {
  wish.onTold((text) => {
    wish.isTold ||= /已提交过.*请核对/.test(text)
    const [made] = casesOf(wish)
    if (made && saysFailed(text) && isAsSent(wish, made, text)) return `"${text}", and the server has it`
    if (text.startsWith('申请成功')) return problemOf(wish, 'words', made?.reasonDesc)
    return text.startsWith('退货信息已提交') ? problemOf(wish, 'number', made?.returnInfo?.trackingNo) : undefined
  })
}

async function tap({ page, story }: Wish, text: string, taps = 1): Promise<void> {
  story.push(`tap ${text}${taps > 1 ? ` × ${taps}` : ''}`)
  await tapOn(page, text, taps)
}

/** The app begins anew where the buyer's case or order stands; what was typed is gone with the old one. */
async function restart(wish: Wish): Promise<void> {
  const { page, url, of, typed, story } = wish
  await page.waitForTimeout(200) // what is on its way has arrived
  const [made] = casesOf(wish)
  const path = made
    ? `pages/aftersales/detail?aftersaleId=${made.id}`
    : `pages/order/detail?orderId=${of.orderId}&subOrderId=${of.id}`
  story.push(`start at ${path}`)
  typed.clear()
  wish.isTold ||= made !== undefined
  await page.goto(url + path).catch(() => page.goto(url + path))
}

/** What stands on the screen, as the buyer's next tap depends on it. */
const readScreen = () => {
  const last = <E extends Element>(selector: string) => [...document.querySelectorAll<E>(selector)].pop()
  const sheet = last('.after-sales-apply')
  const valueOf = (placeholder: string) => last<HTMLInputElement>(`[placeholder="${placeholder}"]`)?.value
  return {
    isAtLogin: location.pathname.startsWith('/pages/login'),
    isTicked: sheet?.querySelector('[role=checkbox]')?.getAttribute('aria-checked') === 'true',
    quantity: Number(sheet?.querySelector<HTMLInputElement>('.field')?.value),
    hasReason: !!sheet?.querySelector('.reason[aria-pressed=true]'),
    hasCompany: !last('.company.hint'),
    hasRecord: !!last('.record'),
    words: valueOf('请描述售后原因，并上传相关凭证'),
    number: valueOf('请输入物流单号'),
  }
}
type Screen = ReturnType<typeof readScreen>

/** Writes into a field that is empty; one that was filled before must not be. */
async function write({ page, typed, story, version }: Wish, name: Field): Promise<string | undefined> {
  if (typed.has(name)) return `what was typed is lost: ${name}`
  const { placeholder, textOf } = FIELDS[name]
  const text = textOf(version[name])
  const isWritten = await page
    .getByPlaceholder(placeholder)
    .last()
    .fill(text, { timeout: 500 })
    .then(
      () => true,
      () => false,
    )
  if (!isWritten) return undefined
  typed.add(name)
  story.push(`type ${text}`)
  return undefined
}

/** Before it goes out: after a try he may have another text in mind. */
async function send(wish: Wish, name: Field, taps: number): Promise<string | undefined> {
  const { sent, version, typed, luck } = wish
  if (sent[name].length > version[name] && luck.chance(0.4)) {
    version[name]++
    typed.delete(name)
    const problem = await write(wish, name)
    if (problem || !typed.has(name)) return problem
  }
  sent[name].push(FIELDS[name].textOf(version[name]))
  await tap(wish, FIELDS[name].submit, taps)
  return undefined
}

/** Has to be answered first. */
const NOTICE = /^(我?知道了|重新登录|去登录)$/

/** What leads on, given the buttons in reach. */
function forward(buttons: string[], screen: Screen): string | undefined {
  const isThere = (form: RegExp) => buttons.find((one) => form.test(one))
  const urgent = isThere(NOTICE) ?? isThere(/^加载失败 点击重试$/)
  if (urgent) return urgent
  if (isThere(/^全选$|^取消全选$/)) {
    if (!screen.isTicked) return isThere(/^选择/)
    return screen.quantity > 1 ? '减少' : '下一步'
  }
  if (isThere(/^商品破损$/)) return screen.hasReason ? '下一步' : '商品破损'
  if (isThere(/^确认$/) && !screen.hasCompany) return isThere(/请选择物流公司$/)
  return (
    isThere(/^(查看售后|重试|重新加载|提交申请|确定|确认|下一步|平台介入|填写物流)$/) ??
    isThere(/^退货退款/) ??
    isThere(/^售后$/)
  )
}

/** What merchant and platform do once the buyer has seen how the case stands. */
const ANSWERS: Partial<Record<Aftersale['status'], [seen: RegExp, step: string]>> = {
  0: [/等待商家审核/, 'refuse'],
  2: [/平台审核中/, 'platformYes'],
  7: [/物流运输中|等待商家收货/, 'receive'],
  8: [/等待商家收货/, 'pass'],
  3: [/退款中/, 'refund'],
}

/** One step of a buyer who wants to get there; true when there was one. */
async function goOn(wish: Wish, taps: number): Promise<string | boolean> {
  const { page, phone, sandbox, story, typed } = wish
  const screen = await page.evaluate(readScreen).catch(() => undefined)
  if (!screen) return false
  const buttons = await look(page)
  if (screen.isAtLogin && buttons.includes('取消')) {
    await tap(wish, '取消') // a question of the page that the login has taken away
    return true
  }
  if (screen.isAtLogin && !buttons.some((one) => NOTICE.test(one))) {
    story.push('log in again')
    await logInAgain(page, phone)
    return true
  }
  if (buttons.includes('继续提交')) {
    const isThere = casesOf(wish).length > 0 // he looks among his cases
    await tap(wish, isThere ? '暂不提交' : '继续提交')
    if (isThere) await restart(wish)
    return true
  }
  const next = forward(buttons, screen)
  if (next === '提交申请' && screen.words === '') return (await write(wish, 'words')) ?? true
  if (next === '提交申请' && !buttons.includes('删除图片1')) {
    if (typed.has('picture')) return 'the picture is lost'
    await tap(wish, '上传凭证 0/5')
    const shown = page.getByRole('button', { name: '查看图片1' })
    await shown.waitFor({ timeout: 1000 }).catch(() => {}) // or the upload has failed
    return true
  }
  if (next === '提交申请') {
    typed.add('picture')
    return (await send(wish, 'words', taps)) ?? true
  }
  if (next === '确认' && screen.number === '') return (await write(wish, 'number')) ?? true
  if (next === '确认' && screen.number) return (await send(wish, 'number', taps)) ?? true
  if (next === '售后' && screen.hasRecord && casesOf(wish).length) {
    await page.evaluate(() => document.querySelector<HTMLElement>('.record')?.click()).catch(() => {})
    story.push('open the case')
    return true
  }
  if (next) {
    await tap(wish, next, taps)
    if (next === '填写物流') await page.waitForTimeout(300) // a page slides in at its usual pace
    return true
  }
  const [made] = casesOf(wish)
  const [seen, answer] = (made && ANSWERS[made.status]) ?? []
  const text = await page.evaluate(() => document.body.innerText).catch(() => '')
  if (!made || !answer || !seen?.test(text)) return false
  story.push(`the others: ${answer}`)
  sandbox.control('aftersale.step', { id: made.id, step: answer })
  letPass(wish)
  await leaveApp(page, 20) // and look again
  return true
}

/** A hurried buyer on a bad day: mostly forward, with double taps, steps back and looks at other apps. */
async function muddle(wish: Wish, { chance, upTo }: Dice): Promise<string | undefined> {
  const { page, phone, sandbox, story, typed } = wish
  let logins = 0
  for (let step = 0; step < 45; step++) {
    await page.waitForTimeout(10 + upTo(50))
    if (chance(0.05)) {
      story.push('leave the app')
      await leaveApp(page, upTo(60))
    } else if (chance(0.02)) {
      await befall(wish, 'log out')
      typed.clear()
    } else if (chance(0.04)) {
      story.push('step back')
      await page.goBack().catch(() => {})
      await page.waitForTimeout(350) // what closes slides away at its usual pace
      const screen = await page.evaluate(readScreen).catch(() => undefined)
      if (screen?.words === undefined) typed.delete('words')
      if (screen?.number === undefined) typed.delete('number')
      typed.delete('picture')
    } else if (chance(0.05) && logins < 2) {
      logins++
      story.push('the login ends')
      sandbox.control('login.revoke', { phone })
    } else {
      const problem = await goOn(wish, 1 + upTo(2))
      if (typeof problem === 'string') return problem
    }
  }
  return undefined
}

/** A patient buyer gets there, from wherever the mishaps have led them. */
async function finish(wish: Wish): Promise<string | undefined> {
  const { page, story } = wish
  let idle = 0
  for (let step = 0; step < 200; step++) {
    const text = await page.evaluate(() => document.body.innerText).catch(() => '')
    if (casesOf(wish).some(({ status }) => status === 4) && text.includes('退款成功')) return undefined
    const problem = await goOn(wish, 1)
    if (typeof problem === 'string') return problem
    idle = problem ? 0 : idle + 1
    if (idle > 25) {
      await restart(wish)
      idle = 0
    }
    await page.waitForTimeout(30)
  }
  story.push(`last seen: ${(await look(page)).join(' | ')}`)
  return 'the buyer does not get to the refund'
}

function judge(wish: Wish): string | undefined {
  const all = casesOf(wish)
  const [made] = all
  if (!made || all.length > 1) return `${all.length} cases for one wish`
  const { items, reasonDesc, evidence, returnInfo } = made
  const item = wish.of.items.find(({ id }) => id === items[0]?.orderItemId)
  if (!item || items.length > 1 || items[0]?.quantity !== 1) return 'not one piece was asked for'
  if ((items[0]?.amount ?? 0) * 3 > item.paid + 2) return 'more comes back than was paid'
  if (evidence.length !== 1) return 'the picture is missing'
  return problemOf(wish, 'words', reasonDesc) ?? problemOf(wish, 'number', returnInfo?.trackingNo)
}

const story: Story = async (day) => {
  const wish = await newWish(day)
  const svg = Buffer.from('<svg xmlns="http://www.w3.org/2000/svg"/>')
  day.page.on('filechooser', (chooser) => {
    void chooser.setFiles({ name: '1.svg', mimeType: 'image/svg+xml', buffer: svg }).catch(() => {})
  })
  listen(wish)
  spoil(wish, CALLS)
  await restart(wish)
  return (await muddle(wish, day.luck)) ?? (await finish(wish)) ?? judge(wish)
}
export default story
