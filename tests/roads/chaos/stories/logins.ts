/*
 * Plays a buyer whose login ends in the middle of shopping, invoicing, bookkeeping or chatting,
 * and checks what is kept, what is sent and what the next person can see. The seed picks one cell
 * from a table of step, way of ending and sequel. The story walks to the step, ends the login,
 * expects a single prompt and then plays the sequel. The deeds of a step share one walk object,
 * which carries the patient hand and the agreed price. Results are read both from the page and
 * directly from the sandbox's db.
 */
import { partsOf } from '../../../../sandbox/families/order'
import { db, named } from '../../../../sandbox/kit'
import { UNANSWERED_KEYS } from '../../../../src/base/storageKeys'
import { loggedIn } from '../../phone'
import { inSight } from '../hand'
import { logInByHand, logInOn, look, outsideApp, showPlace } from '../hurriedPhone'
import { patientHand, type PatientHand } from '../patientHand'
import type { BadDay, Story } from '../runChaos'

/**
 * A login ends at each step from the cart to a paid order, of an invoice, of a bill and of a chat: in each of three ways,
 * and then the same buyer goes on, or another one does, or he does so later. The seed chooses the case.
 */

const [HIS_PHONE, OTHER_PHONE] = ['13800138000', '13912345678']
/**
 * Eight days in milliseconds, 691,200,000. The clock is later turned back by the same amount, so
 * both calls must use this constant.
 */
const LONGER_THAN_A_LOGIN = 8 * 86_400_000

/**
 * The inner function runs in the browser and cannot see variables of the test, so the shift is
 * handed over as an argument.
 */
const turnClock = ({ page }: BadDay, by: number) =>
  page.evaluate((detail) => void dispatchEvent(new CustomEvent('chaos:clock', { detail })), by)

/**
 * The keys go into the story's log, and the story compares one of them with 'the clock' to turn
 * the time back. They reach it as plain strings, so the compiler does not notice if a key is
 * renamed here only.
 */
const ENDS = {
  'the server': ({ sandbox }: BadDay) => void sandbox.control('login.expire'),
  /** the phone knows it first */
  'the clock': async (day: BadDay) => {
    // The clock moves before the server is told, so that the phone can notice the end without
    // asking the server.
    await turnClock(day, LONGER_THAN_A_LOGIN)
    day.sandbox.control('login.expire')
  },
  /** told with HTTP 200 */
  'another phone': async ({ sandbox }: BadDay) => {
    sandbox.control('login.form', { as: 'code' })
    sandbox.control('login.revoke', { phone: HIS_PHONE })
    await loggedIn(sandbox, HIS_PHONE)
  },
}
const SEQUELS = ['he logs in', 'another buyer logs in', 'he logs in later'] as const

interface Walk extends BadDay, PatientHand {
  /** as it stood on the button when the buyer had chosen all */
  price: string
}
type Deed = (walk: Walk) => unknown

/**
 * The story runs way and choose, ends the login, then runs go. If he logs in at once, holds, go
 * and arrives follow. If he does so later, it is either later and arrives, or way, then holds or
 * choose, then go and arrives. For another buyer only next is run.
 */
interface Step {
  /** true: he starts on a product's page, and not on "我的" */
  atProduct?: boolean
  /** from there to the page where the login ends */
  way: Deed
  /** what he chooses and types there */
  choose?: Deed
  /** that it is still there after the next login */
  holds?: Deed
  /** true: it even waits for him when he has said "暂不" */
  waits?: boolean
  /** what finds the login ended */
  go: Deed
  /** The page that it opens, where he may stand after the next login already. */
  opens?: string
  /** that the server has what he meant */
  arrives: Deed
  /** what he does from the public page when it is not the same once more */
  later?: Deed
  /** that another buyer finds the same page empty */
  next?: Deed
}

function expectThat(isTrue: unknown, problem: string): void {
  if (!isTrue) throw new Error(problem)
}

/**
 * These are typed or picked by the first buyer and looked for again after his login. The story
 * also searches the next buyer's phone for them, so they must be texts that the app would not show
 * to that buyer anyway.
 */
const [REMARK, EMAIL, MESSAGE, COMPANY] = ['早上送', 'xiaohe@example.com', '明天能送吗？', '杭州麦田里食品有限公司']
/**
 * A Map keeps the order of insertion, so the last value is the order placed last. It is undefined
 * while there is none.
 */
const newestOrder = () => [...db.order.orders.values()].at(-1)
const remark = ({ page }: Walk) => inSight(page).getByPlaceholder('填写备注信息').first()
const email = ({ page }: Walk) => inSight(page).getByPlaceholder('请输入邮箱')

/**
 * The digit after the bracket must be 1 to 9, so the tap fits "结算(2)" but not "结算(0)", which has
 * nothing to pay for.
 */
const toConfirmation: Deed = async ({ tap, see }) => {
  await tap(/购物车$/)
  await tap(/^结算\([1-9]/)
  await see(/支付 ¥/)
}
const buyNow: Deed = async ({ tap, see }) => {
  await tap(/^立即购买$/)
  await see(/支付 ¥/)
}

const chooseAddress: Deed = async ({ page, see }) => {
  await inSight(page).getByText('愚园路').click(soon)
  await see(/支付 ¥/)
}
const payButton = ({ page }: Walk) => inSight(page).getByRole('button', { name: /^支付 ¥/ })
/**
 * The address is changed from 文三路 to 愚园路, so a form that falls back to its first state is noticed.
 * The price is read last, and is written to the walk itself because holdsOrder and isOrdered
 * compare with it.
 */
const chooseForOrder: Deed = async (walk) => {
  await walk.tap(/文三路/)
  await chooseAddress(walk)
  await remark(walk).fill(REMARK)
  walk.price = await payButton(walk).innerText()
}
/**
 * Giving up the coupon changes what is to be paid, so the price is read anew. If the coupon came
 * back after the login, the button would no longer show this price.
 */
const dropCoupon: Deed = async (walk) => {
  const { page, tap, see } = walk
  await inSight(page).getByText('优惠券', { exact: true }).click(soon)
  await page.getByAltText('已选择').click(soon)
  await tap(/^确定$/)
  await see(/未使用/)
  walk.price = await payButton(walk).innerText()
}
const holdsOrder: Deed = async (walk) => {
  await walk.see(/愚园路[^]*支付 ¥/)
  // The price is empty where the buyer had not got as far as choosing everything, as at the choice
  // of an address. Then only the address and the remark are checked.
  if (walk.price)
    await walk.until(`the price ${walk.price}`, async () => (await payButton(walk).innerText()) === walk.price)
  expectThat((await remark(walk).inputValue()) === REMARK, 'the remark is gone')
}
/**
 * The cashier must be in sight before the db is read, or the newest order might not be there yet.
 * With no order at all, the address check fails because the receiver is undefined.
 */
const isOrdered: Deed = async ({ see, price }) => {
  await see(/确认支付¥/)
  const { receiver, remark: said } = newestOrder() ?? {}
  expectThat(receiver?.detailAddress.includes('愚园路'), `the order goes to ${receiver?.detailAddress}`)
  expectThat(said?.includes(REMARK), `the order says "${said}"`)
  const cost = partsOf(named('demo')).filter(({ orderId }) => orderId === newestOrder()?.id)
  // The order may consist of several parts, whose amounts are in hundredths: 3000 and 990 make
  // 39.9, which equals the number in "支付 ¥39.90".
  const total = cost.reduce((sum, { payable }) => sum + payable, 0) / 100
  expectThat(
    !price || Number(price.replace(/.*¥/, '')) === total,
    `the order costs ${total}, where ${price} was agreed`,
  )
}
const isPaid: Deed = async ({ see }) => {
  await see(/支付成功|订单已支付/)
  // Exactly one payment may have this status in the whole db, so paying twice fails just as not
  // paying does.
  const payments = [...db.payment.payments.values()].filter(({ payStatus }) => payStatus === 2)
  expectThat(payments.length === 1, `${payments.length} payments`)
}

const toCashier: Deed = async (walk) => {
  await buyNow(walk)
  await walk.tap(/^支付 ¥/)
  await walk.see(/确认支付¥/)
}
const pay: Deed = async ({ tap, outside }) => {
  await tap(/^确认支付¥/)
  await outside('确认支付')
}

const toReceived: Deed = async ({ tap, see }) => {
  await tap(/^已完成$/)
  await see(/申请开票/)
}
/**
 * The list may come back on another tab after a login. The count does not wait, so a missing card
 * leads straight to a tap on 已完成, and the click below then waits for the card.
 */
const askForInvoice: Deed = async ({ page, tap }) => {
  const card = inSight(page)
    .locator('.order-card')
    .filter({ has: page.getByAltText('碱化可可粉') })
  if (!(await card.count())) await tap(/^已完成$/)
  await card.getByText('申请开票').click(soon)
}
const chooseTitle: Deed = async ({ page, see }) => {
  await inSight(page).getByText(COMPANY).click(soon)
  await see(/提交开票申请/)
}
const toForm: Deed = async (walk) => {
  await toReceived(walk)
  await askForInvoice(walk)
}
const beginForm: Deed = async (walk) => {
  await walk.tap(/^企业$/)
  await email(walk).fill(EMAIL)
}
const holdsForm: Deed = async (walk) => {
  await walk.until('the title', () => inSight(walk.page).getByText(COMPANY).count())
  expectThat((await email(walk).inputValue()) === EMAIL, 'the e-mail address is gone')
}
const submitForm: Deed = ({ tap }) => tap(/^提交开票申请$/)
const hasApplied: Deed = async ({ see }) => {
  await see(/开票申请已提交/)
  // The filter makes a new array, so reversing it leaves the db's own list alone. The first
  // element is then the buyer's last application in that list.
  const [asked] = db.invoice.applications.filter(({ buyerId }) => buyerId === named('demo')).reverse()
  expectThat(`${asked?.title} ${asked?.userEmail}` === `${COMPANY} ${EMAIL}`, `the server reads ${asked?.title}`)
}

const chatOn = ({ page }: Walk) => page.frameLocator('iframe[title="聊天"]')
const message = (walk: Walk) => chatOn(walk).getByPlaceholder('在这里输入您的消息')
/**
 * May be called whether or not the chat is open: with an iframe on the page it taps nothing and
 * just waits for the text field.
 */
const openChat: Deed = async (walk) => {
  if (!(await walk.page.locator('iframe').count())) await walk.tap(/^联系客服$/)
  await message(walk).waitFor(soon)
}
const holdsMessage: Deed = async (walk) => {
  await openChat(walk)
  await walk.until('the half-written text', async () => (await message(walk).inputValue()) === MESSAGE)
}
/**
 * Sends what already stands in the field, so the text must have been typed or kept before. It has
 * to turn up exactly once among all conversations; a message sent twice never satisfies the wait.
 */
const isSaid: Deed = async (walk) => {
  await message(walk).press('Enter')
  const said = () => db.chat.conversations.flatMap(({ messages }) => messages).filter(({ text }) => text === MESSAGE)
  await walk.until('the message', async () => said().length === 1)
}

/**
 * The position of a step decides which seeds lead to it, nine for each. A step put in between
 * shifts the seeds of all that follow, while one added at the end leaves them as they are.
 */
const steps: Record<string, Step> = {
  'the cart': {
    way: async ({ tap, see }) => {
      await tap(/购物车$/)
      await see(/结算\([1-9]/)
    },
    go: ({ tap }) => tap(/^结算\([1-9]/),
    arrives: ({ see }) => see(/支付 ¥/),
  },
  'the choice of an address': {
    way: toConfirmation,
    choose: (walk) => remark(walk).fill(REMARK),
    go: ({ tap }) => tap(/文三路/),
    opens: 'pages/user/address',
    // The remark was typed before the login ended, so it is checked only once the address is
    // chosen and he is back at the confirmation.
    arrives: async (walk) => {
      await chooseAddress(walk)
      await holdsOrder(walk)
      await walk.tap(/^支付 ¥/)
      await isOrdered(walk)
    },
  },
  'the confirmation': {
    way: toConfirmation,
    choose: async (walk) => {
      await chooseForOrder(walk)
      await dropCoupon(walk)
    },
    holds: holdsOrder,
    waits: true,
    go: ({ tap }) => tap(/^支付 ¥/),
    arrives: isOrdered,
  },
  'the confirmation of "立即购买"': {
    atProduct: true,
    way: buyNow,
    choose: chooseForOrder,
    holds: holdsOrder,
    waits: true,
    go: ({ tap }) => tap(/^支付 ¥/),
    arrives: isOrdered,
  },
  'the confirmation of "再来一单"': {
    way: async (walk) => {
      await walk.tap(/^已完成$/)
      await walk.tap(/^再来一单$/)
      await walk.see(/支付 ¥/)
    },
    choose: chooseForOrder,
    holds: holdsOrder,
    waits: true,
    go: ({ tap }) => tap(/^支付 ¥/),
    arrives: isOrdered,
  },
  'the cashier': {
    atProduct: true,
    way: toCashier,
    go: ({ tap }) => tap(/^确认支付¥/),
    arrives: async (walk) => {
      await walk.outside('确认支付')
      await isPaid(walk)
    },
    // The order exists already, so he pays it from the list of orders. Going the whole way again
    // would place a second one.
    later: async (walk) => {
      await walk.open('pages/order/list')
      await walk.tap(/^立即支付/)
      await walk.tap(/^确认支付¥/)
    },
  },
  'the payment in another app': {
    atProduct: true,
    way: async (walk) => {
      await toCashier(walk)
      await walk.tap(/^确认支付¥/)
      await walk.until('the other app', async () => outsideApp(walk.page))
    },
    go: ({ outside }) => outside('确认支付'),
    opens: 'pages/payment',
    arrives: isPaid,
    later: ({ open }) => open(`pages/payment/index?orderId=${newestOrder()?.id}`),
  },
  'the paid order': {
    atProduct: true,
    way: async (walk) => {
      await toCashier(walk)
      await pay(walk)
      await isPaid(walk)
    },
    go: ({ tap }) => tap(/^查看订单$/),
    opens: 'pages/order',
    arrives: ({ see }) => see(/待接单/),
    later: ({ open }) => open('pages/order/list'),
  },
  'the order to be invoiced': {
    way: toReceived,
    go: askForInvoice,
    opens: 'pages/invoice/apply',
    arrives: async (walk) => {
      await beginForm(walk)
      await walk.tap(/^发票抬头/)
      await chooseTitle(walk)
      await submitForm(walk)
      await hasApplied(walk)
    },
  },
  'the choice of a title': {
    way: toForm,
    choose: beginForm,
    waits: true,
    go: ({ tap }) => tap(/^发票抬头/),
    opens: 'pages/invoice/titles',
    // This step waits but has no holds, because after the login he may stand among the titles,
    // where the form is out of sight. The e-mail address is checked here, after he has chosen a
    // title.
    arrives: async (walk) => {
      await chooseTitle(walk)
      await holdsForm(walk)
      await submitForm(walk)
      await hasApplied(walk)
    },
  },
  'the application for an invoice': {
    way: toForm,
    choose: async (walk) => {
      await beginForm(walk)
      await walk.tap(/^发票抬头/)
      await chooseTitle(walk)
    },
    holds: holdsForm,
    waits: true,
    go: submitForm,
    arrives: hasApplied,
  },
  'a bill': {
    way: async (walk) => {
      await walk.tap(/^经营记账$/)
      // Either book may be the current one, so the first tap takes whichever name is shown and the
      // second one picks the bakery's.
      await walk.tap(/^(我的个人账本|幸福烘焙店)/)
      await walk.tap(/^幸福烘焙店/)
      await walk.tap(/^记一笔$/)
    },
    // The keys spell 12.5, which the server must hold as 1250 in the bakery's book.
    choose: async ({ tap }) => {
      for (const key of [/^鸡蛋$/, /^1$/, /^2$/, /^\.$/, /^5$/]) await tap(key)
    },
    holds: ({ see }) => see(/幸福烘焙店[^]*12\.5/),
    waits: true,
    go: ({ tap }) => tap(/^完成$/),
    arrives: async ({ until }) => {
      const noted = () =>
        db.ledger.bills.filter(({ amount, bookId }) => amount === 1250 && bookId === named('book.admin'))
      await until('the bill', async () => noted().length === 1)
    },
    next: async ({ tap, see, page }) => {
      await tap(/^经营记账$/)
      await tap(/^记一笔$/)
      await see(/当前记入我的个人账本[^]*设置/)
      const text = await inSight(page).innerText()
      expectThat(!/12\.5|幸福烘焙店/.test(text), `the next buyer reads ${text}`)
    },
  },
  'a message': {
    way: openChat,
    choose: (walk) => message(walk).fill(MESSAGE),
    holds: holdsMessage,
    waits: true,
    go: () => {}, // the chat hears of it itself
    arrives: isSaid,
    next: async (walk) => {
      await walk.tap(/^我的$/)
      await openChat(walk)
      expectThat((await message(walk).inputValue()) === '', 'the next buyer finds the half-written text')
    },
  },
  'a product that the chat has led to': {
    atProduct: true,
    way: async (walk) => {
      await walk.tap(/^联系商家$/)
      await chatOn(walk).getByText('发送商品').click(soon)
      await message(walk).fill(MESSAGE)
      await chatOn(walk).getByText('去购买').last().click(soon)
      await walk.see(/立即购买/)
    },
    go: ({ tap }) => tap(/^立即购买$/),
    opens: 'pages/product',
    arrives: async (walk) => {
      await walk.back()
      await holdsMessage(walk)
      await isSaid(walk)
    },
    // Empty, but needed: without it the story would go the whole way again and type the message
    // anew, and would not show that the text had waited.
    later: () => {},
  },
}

const names = Object.keys(steps)
/**
 * The sequel changes fastest, then the end, then the step, and seeds count from 1. For the first
 * step the formula below gives 1, 5 and 9: the server with the first sequel, the clock with the
 * second, another phone with the third. It relies on three ends and three sequels.
 */
const cells = names.flatMap((step) =>
  Object.entries(ENDS).flatMap(([by, end]) => SEQUELS.map((sequel) => ({ step, by, end, sequel }))),
)
/** Of all cases those that show each step with each end, and with each sequel. */
export const LOGINS = names.flatMap((_, step) => [0, 1, 2].map((end) => 1 + 9 * step + 3 * end + ((step + end) % 3)))

const soon = { timeout: 15_000 }
const PROMPT = /^(重新|去)登录$/

/** All that the app holds on the phone, but for the ids of payments without an answer. */
async function everythingOn({ page }: Walk): Promise<string> {
  // This is run inside each frame, the chat's included, so the keys must be passed in. What is
  // typed into a field does not appear in outerHTML, which is why the values are gathered
  // separately.
  const read = (unanswered: string[]) => {
    const fields = [...document.querySelectorAll<HTMLInputElement>('input, textarea')].map(({ value }) => value)
    const kept = [...Object.entries(localStorage), ...Object.entries(sessionStorage)]
    const told = kept.filter(([key]) => !unanswered.includes(key))
    return document.documentElement.outerHTML + JSON.stringify([fields, told])
  }
  return (await Promise.all(page.frames().map((frame) => frame.evaluate(read, UNANSWERED_KEYS)))).join()
}

const story: Story = async (day) => {
  const { page, sandbox } = day
  // Seeds beyond the table start over from the first cell. Seed 0 gives the index -1, hence no
  // cell, and the story ends with a message.
  const cell = cells[(day.seed - 1) % cells.length]
  const step = steps[cell?.step ?? '']
  if (!cell || !step) return 'there is no such case'
  day.story.push(`at ${cell.step} the login is ended by ${cell.by}, and ${cell.sequel}`)
  sandbox.control('reset')
  for (const position of [1, 2]) sandbox.control('splash.set', { position, on: false })
  await showPlace(page)
  const buyer = await loggedIn(sandbox, HIS_PHONE)
  await logInOn(page, buyer)
  // All deeds must get this very object: a price written to a copy would be lost to the later
  // checks.
  const walk = { ...day, ...patientHand(day), price: '' }
  const { tap, until, open, see } = walk
  const told: string[] = []
  day.onTold((text) => void told.push(text))
  const logIn = async (phone: string) => {
    await logInByHand(page, phone)
    await until('the way back from the login', async () => !page.url().includes('/pages/login/'))
  }

  await open(step.atProduct ? `pages/product/detail?id=${named('spu.single')}` : 'pages/user/index')
  await step.way(walk)
  await step.choose?.(walk)
  // Only what is said from here on counts. The array is emptied in place because the listener
  // keeps adding to the same one.
  told.length = 0
  await cell.end(day)
  const isAsked = async () => (await look(page)).some((one) => PROMPT.test(one))
  /** An earlier request may find it ended, and ask before he has tapped. */
  const isForestalled = async (failure: unknown) => {
    if (!(await isAsked())) throw failure
  }
  // The step of the message returns nothing from go, so the result is wrapped to have a catch. A
  // failed tap is forgiven only if the prompt has appeared meanwhile.
  if (!(await isAsked())) await Promise.resolve(step.go(walk)).catch(isForestalled)
  await until('the login prompt', isAsked)
  await page.waitForTimeout(100) // for whatever else may be said
  expectThat(told.length === 1, `the buyer reads ${told.join(' / ')}`)
  if (cell.by === 'the clock') await turnClock(day, -LONGER_THAN_A_LOGIN)

  if (cell.sequel === 'he logs in') {
    await tap(PROMPT)
    await logIn(HIS_PHONE)
    await step.holds?.(walk)
    // The login may already have led him on to the page he wanted, where the control that go taps
    // is gone. Steps without such a page always repeat the deed.
    if (!page.url().includes(step.opens ?? 'nowhere')) await step.go(walk)
    await step.arrives(walk)
  } else if (cell.sequel === 'another buyer logs in') {
    await tap(PROMPT)
    // The wait begins before the login, or a page that loads quickly could be missed. A change of
    // buyer must start the app afresh.
    const newStart = page.waitForEvent('load')
    await logIn(OTHER_PHONE)
    await newStart
    await until('a way on', async () => (await look(page)).some((one) => /^(我的|返回)$/.test(one)))
    if (!(await look(page)).includes('我的')) await tap(/^返回$/)
    await tap(/^我的$/)
    // The name ends in the last four digits of OTHER_PHONE, so the two must be changed together.
    await see(/烘焙主理人5678/)
    const left = await everythingOn(walk)
    const his = ['张小禾', '愚园路', '文三路', REMARK, EMAIL, MESSAGE, COMPANY, buyer.phone, buyer.id, buyer.token]
    const kept = his.find((text) => left.includes(text))
    expectThat(!kept, `the next buyer's phone holds ${kept}`)
    await tap(/购物车$/)
    await see(/辛苦忙碌一天/)
    await step.next?.(walk)
  } else {
    await tap(/^暂不$/)
    await until('a page for everybody', async () => /pages\/(home|user|product)\//.test(page.url()))
    await page.waitForTimeout(100)
    const text = await inSight(page).innerText()
    expectThat(!/失败|失效|提交中/.test(text), `after "暂不" stands there: ${text}`)
    // From a product he has to try to buy again, which brings a second prompt. Elsewhere he logs
    // in from "我的" without one. The count at the end depends on this difference.
    if (step.atProduct) {
      await tap(/^立即购买$/)
      await tap(PROMPT)
    } else {
      await tap(/^我的$/)
      await tap(/点击登录/)
    }
    await logIn(HIS_PHONE)
    if (step.later) await step.later(walk)
    else {
      await step.way(walk)
      // Where the app keeps his input, it is only checked and not typed again, since typing would
      // hide a loss. Otherwise he fills it in once more.
      await (step.waits ? step.holds : step.choose)?.(walk)
      await step.go(walk)
    }
    await step.arrives(walk)
  }
  // By now other messages may have been told as well, so only those about the login are counted.
  const prompts = told.filter((text) => /登录已失效|登录提示/.test(text)).length
  expectThat(prompts === (cell.sequel === 'he logs in later' && step.atProduct ? 2 : 1), `${prompts} login prompts`)
  return undefined
}
export default story
