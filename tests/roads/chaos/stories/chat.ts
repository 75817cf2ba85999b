/*
 * Plays one random chat of a buyer and returns a complaint, or undefined when everything adds up.
 * The story creates the buyer, hooks up the listeners, opens the chat, muddles through 30 steps,
 * calms down and judges. Evidence gathers in shared arrays: `sent` holds each text the page took,
 * `told` the failures it announced, `story` the log. The chat lives in a frame that helpers look
 * up anew, because leaving and reloading replace it. At the end the rows on screen, the platform's
 * stored messages and those arrays are held against each other.
 */
import type { Frame, Page } from 'playwright'
import { db, named } from '../../../../sandbox/kit'
import type { Buyer } from '../../phone'
import type { Dice } from '../dice'
import { leaveApp, logInOn, look, tapOn } from '../hurriedPhone'
import type { BadDay, Story } from '../runChaos'

/**
 * A buyer writes to a shop or to the platform's support, shows pictures and products, and leaves at any moment: by "‹", by
 * the back key, by a reload, for another phone. Meanwhile the connection breaks, and answers are lost. In the end both
 * sides must have the same conversation, and everything must have arrived once or have been told as not sent.
 */
interface Chatting extends BadDay {
  buyer: Buyer
  entrance: { path: string; button: string }
  /** what was sent, as often as it was */
  sent: string[]
  /** what the chat has said in failures that no message carries */
  told: string[]
}
/**
 * One message as the screen shows it. `state` is the visible status text, such as 发送中, 已发送 or
 * 发送失败, and is empty when the row has no status.
 */
interface Row {
  text: string
  isOwn: boolean
  state: string
}

/**
 * A function, so that `named` looks the product up when a story begins and not when the module
 * loads.
 */
const entrances = () => [
  { path: 'pages/user/index', button: '联系客服' },
  { path: `pages/product/detail?id=${named('spu.multi')}`, button: '联系商家' },
]
const [PICTURE, PRODUCT] = ['[图片]', '[商品]']

const CALLS = [
  'POST apis/im/buyer/chat/session',
  'POST apis/im/buyer/chat/conversations',
  'GET apis/im/buyer/chat/conversations',
  'GET apis/user/buyer/profile',
]

/**
 * Undefined while no chat is open, which callers use as the test for having left it.
 */
const chatOf = (page: Page): Frame | undefined => page.frames().find((one) => one.url().includes('/hybrid/html/chat/'))

/**
 * Undefined until the platform holds a conversation with this buyer, so callers must cope with
 * none.
 */
const conversationOf = ({ buyer }: Chatting) => {
  const userId = db.chat.userIds.get(buyer.id) ?? ''
  return db.chat.conversations.find(({ members }) => members.includes(userId))
}

/**
 * Runs inside the page, where constants of this module don't exist. The literals for pictures and
 * products are therefore repeated here and must stay equal to PICTURE and PRODUCT, or `judge`
 * could not match rows with what was sent.
 */
function readRows(): Row[] {
  const textOf = (row: HTMLElement) => {
    if (row.querySelector('.chat-image')) return '[图片]'
    return row.querySelector('.product') ? '[商品]' : (row.querySelector('.bubble')?.textContent?.trim() ?? '?')
  }
  return [...document.querySelectorAll<HTMLElement>('.message')].map((row) => ({
    text: textOf(row),
    isOwn: row.classList.contains('own'),
    state: row.querySelector('.status :is(span, button)')?.textContent?.trim() ?? '',
  }))
}
/**
 * An empty list can also mean that the chat is closed or its frame went away during the read, so
 * it does not prove an empty conversation.
 */
const rowsOn = async (page: Page): Promise<Row[]> =>
  (await chatOf(page)
    ?.evaluate(readRows)
    .catch(() => [])) ?? []

/** Types and sends as a finger would; true when the field took the text and gave it away. */
function typeAndSend({ text, byKey }: { text: string; byKey: boolean }): boolean {
  const field = document.querySelector('textarea')
  const button = document.querySelector<HTMLButtonElement>('.composer [type=submit]')
  if (!field || !button) return false
  // Setting the value fires no event by itself. The page learns of the text from the input event
  // that follows.
  field.value = text
  field.dispatchEvent(new Event('input', { bubbles: true }))
  // The first frame gives the page time to take in the text before it is submitted, the second to
  // empty the field, which is the sign that it took the message. `evaluate` waits for the promise,
  // and the cast only fits it to the declared boolean.
  return new Promise<boolean>((resolve) =>
    requestAnimationFrame(() => {
      if (byKey) field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }))
      else button.click()
      requestAnimationFrame(() => resolve(field.value === ''))
    }),
  ) as never
}

async function say(chatting: Chatting, text: string, byKey: boolean): Promise<void> {
  const isSent = await chatOf(chatting.page)
    ?.evaluate(typeAndSend, { text, byKey })
    .catch(() => false)
  chatting.story.push(`${isSent ? 'send' : 'cannot send'} ${text}`)
  // Only what the field gave away counts as sent. `judge` demands a trace of each entry, so a
  // refused text must not get in.
  if (isSent) chatting.sent.push(text)
}

/** By the button on the page below, or from the app's start. */
async function openChat({ page, url, entrance, story }: Chatting, isFresh = false): Promise<void> {
  const { path, button } = entrance
  const isThere = !isFresh && (await look(page)).includes(button)
  story.push(isThere ? 'open the chat' : 'start the app')
  // The first try can be cut short when the app is navigating itself, hence the second.
  if (!isThere) await page.goto(`${url}${path}`).catch(() => page.goto(`${url}${path}`))
  await page.getByText(button).last().waitFor()
  await tapOn(page, button, 1)
  // Waits up to about 3 seconds for the input field or an error text, then goes on regardless.
  // Callers look again and reopen if needed.
  for (let i = 0; i < 60 && !/在这里输入|无法打开|加载失败/.test(await seenOn(page)); i++) await page.waitForTimeout(50)
}

const isInChat = async (page: Page, selector: string): Promise<boolean> =>
  !!(await chatOf(page)
    ?.$(selector)
    .catch(() => null))

/** Taps in the chat, when there is something to tap. */
const tapInChat = (page: Page, selector: string): Promise<boolean> =>
  chatOf(page)
    ?.evaluate((wanted) => {
      // Reversed, so the last match in the document is tapped, for example the lowest of several
      // failed messages.
      const [found] = [...document.querySelectorAll<HTMLButtonElement>(wanted)].reverse()
      if (!found || found.disabled) return false
      found.click()
      return true
    }, selector)
    .catch(() => false) ?? Promise.resolve(false)

async function leaveChat({ page, story }: Chatting, { pick, chance }: Dice): Promise<void> {
  const way = pick(['‹', 'back key', 'reload']) ?? ''
  story.push(`leave by ${way}`)
  // A reload returns at once: the question about leaving is handled only for the other two ways.
  if (way === 'reload') return void (await page.reload().catch(() => {}))
  if (way === '‹') await tapInChat(page, '.chat-header .back')
  else await page.goBack().catch(() => {})
  // Looks up to 20 times, 20 ms apart, whether the chat has closed or asks before leaving. The
  // question is answered once, and the buyer may decide to stay, so the chat can still be open
  // afterwards.
  for (let i = 0; i < 20 && chatOf(page); i++) {
    await page.waitForTimeout(20)
    if (!(await isInChat(page, '.question'))) continue
    const isGoing = chance(0.5)
    story.push(isGoing ? 'leave all the same' : 'wait after all')
    await tapInChat(page, isGoing ? '.question button:first-child' : '.question .stay')
    break
  }
  await page.waitForTimeout(50)
}

/** The buyer goes on from another phone for a moment, which takes the chat from the one that lies open beside it. */
async function useOtherPhone(chatting: Chatting, step: number): Promise<void> {
  const { story, buyer } = chatting
  story.push('take another phone')
  const page = await chatting.openPhone()
  await logInOn(page, buyer)
  // A shallow copy with its own page but the same `sent`, `told` and `story` arrays, so what is
  // written on this phone counts in the final judgement.
  const other = { ...chatting, page }
  await openChat(other, true)
  for (const number of [1, 2]) await say(other, `${number}号机${step}`, true)
  await page.waitForTimeout(200)
  // Must be read before the context closes, since these rows are gone with the phone. `judge` sees
  // the first phone's screen only.
  const unsure = (await rowsOn(page)).filter(({ isOwn, state }) => isOwn && state !== '已发送')
  story.push(`put it away (unsure: ${unsure.map(({ text }) => text).join() || 'nothing'})`)
  chatting.told.push(...unsure.map(({ text }) => text)) // it stands there, on that phone
  await page.context().close()
  await leaveApp(chatting.page, 20)
}

/** What the buyer reads, in the chat or in the app when there is none. */
async function seenOn(page: Page): Promise<string> {
  // The placeholder stands for a usable chat, which is the text `openChat` waits for.
  const read = () => (document.querySelector('textarea') ? '在这里输入' : document.body.innerText)
  return (await (chatOf(page) ?? page).evaluate(read).catch(() => '')) || page.evaluate(read).catch(() => '')
}

async function sendPicture({ page, story, sent }: Chatting): Promise<void> {
  const choose = async () => {
    const chooser = await chatOf(page)?.$('input[type=file]')
    await chooser?.setInputFiles('sandbox/media/files/file/invoice.png')
    return !!chooser
  }
  const isChosen = await choose().catch(() => false)
  story.push(`${isChosen ? 'send' : 'cannot send'} a picture`)
  if (isChosen) sent.push(PICTURE)
}

async function sendProduct({ page, story, sent }: Chatting): Promise<void> {
  const isTapped = await tapInChat(page, '.context-card .round-button')
  story.push(`${isTapped ? 'send' : 'cannot send'} the product`)
  if (isTapped) sent.push(PRODUCT)
}

function spoil({ sandbox, story }: Chatting, { pick, upTo }: Dice): void {
  const match = pick(CALLS) ?? ''
  const as = pick(['slow', 'late', 'lost', 'drop', '502']) ?? 'drop'
  // Spoils a single matching call, so each failure passes and later calls get through.
  sandbox.control('net.fail', { match, as, times: 1, ms: 20 + upTo(200) })
  story.push(`answer ${as}: ${match}`)
}

async function muddle(chatting: Chatting, luck: Dice): Promise<void> {
  const { page, sandbox, story } = chatting
  const { chance, pick, upTo } = luck
  // Each branch is tried only when those before it declined, so its number is a share of the
  // remaining steps. If chance(p) holds with probability p, writing happens in 0.9 × 0.45, about
  // 40% of the steps with an open chat. 在吗 is repeated on purpose, while texts with the step
  // number are unique, so both doubled and lost messages show up.
  for (let step = 0; step < 30; step++) {
    await page.waitForTimeout(upTo(120))
    if (!chatOf(page) || /无法打开|加载失败/.test(await seenOn(page))) await openChat(chatting)
    else if (chance(0.1)) await leaveChat(chatting, luck)
    else if (chance(0.45)) await say(chatting, chance(0.2) ? '在吗' : `第${step}句`, chance(0.7))
    else if (chance(0.1)) await sendPicture(chatting)
    else if (chance(0.1)) await sendProduct(chatting)
    else if (chance(0.1)) story.push(`${(await tapInChat(page, '.again')) ? 'send again' : 'nothing to send again'}`)
    else if (chance(0.04)) await useOtherPhone(chatting, step)
    else if (chance(0.25)) {
      story.push('the connection breaks')
      sandbox.control('chat.drop')
    } else if (chance(0.3)) {
      const what = pick(['answer', 'connection', 'message']) ?? ''
      story.push(`the next message loses its ${what}`)
      sandbox.control('chat.lose', { what })
    } else if (chance(0.3)) spoil(chatting, luck)
    else if (chance(0.4)) {
      const conversationId = conversationOf(chatting)?.id
      // Answers never enter `sent`, so `judge` checks their place in the conversation but not
      // their count.
      if (conversationId) sandbox.control('chat.say', { conversationId, text: `答${step}` })
    } else if (chance(0.6)) {
      story.push('into the pocket')
      await leaveApp(page, upTo(150))
    } else if (chance(0.5)) await openChat(chatting, true)
  }
}

/** The platform works again. Until the chat says so too, a patient buyer taps what it offers. */
async function calmDown(chatting: Chatting): Promise<string | undefined> {
  const { page, sandbox, story } = chatting
  // Lifts the failures still pending, so that from here on a message can be expected to arrive.
  sandbox.control('net.clear')
  sandbox.control('chat.lose', { times: 0 })
  story.push('all is well again')
  let last = ''
  for (let i = 0; i < 200; i++) {
    await page.waitForTimeout(50)
    if (!chatOf(page) || /无法打开|加载失败/.test(await seenOn(page))) await openChat(chatting)
    const rows = await rowsOn(page)
    const isBusy = rows.some(({ state }) => state === '发送中') || (await isInChat(page, '.upload'))
    if (isBusy) continue
    if (last && rows.some((row) => row.text === last && row.state === '已发送')) return undefined
    // A new text each round, so that an older delivered row can't pass for this one. If 完0 ends as
    // 发送失败, a later round sends 完7, say, and waits for that.
    last = `完${i}`
    await say(chatting, last, true)
    // The field did not take the text, so there is nothing to wait for.
    if (chatting.sent[chatting.sent.length - 1] !== last) last = ''
  }
  return 'the chat does not come back to work'
}

const count = (texts: string[], text: string) => texts.filter((one) => one === text).length

/** A product's text also names it. */
const textOf = ({ text }: { text: string }) => (text.startsWith(PRODUCT) ? PRODUCT : text)

async function judge(chatting: Chatting): Promise<string | undefined> {
  const { page, sent, told } = chatting
  await leaveApp(page, 20) // what another phone has written comes with the next look
  let stored: string[] = []
  let rows: Row[] = []
  let shown: string[] = []
  for (let i = 0; i < 40; i++) {
    rows = await rowsOn(page)
    stored = (conversationOf(chatting)?.messages ?? []).map(textOf) // the other side still answers
    shown = rows.flatMap(({ text, state }) => (state === '发送失败' ? [] : text))
    // Compares with the end of the stored messages, since the chat may show only the latest. With
    // no rows, slice(-0) yields the whole conversation, so an empty screen matches only an empty
    // conversation.
    if (shown.join() === stored.slice(-shown.length).join()) break
    await page.waitForTimeout(50)
  }
  // Matching the end is not enough: the screen must show at least 50 messages, or all of them when
  // there are fewer. With 80 stored, 30 matching rows are a complaint.
  if (shown.join() !== stored.slice(-shown.length).join() || shown.length < Math.min(50, stored.length)) {
    return `the buyer sees\n    ${shown.join()}\n  and the platform has\n    ${stored.join()}`
  }
  const failed = rows.flatMap(({ text, state }) => (state === '发送失败' ? text : []))
  for (const text of new Set(sent)) {
    // Sent 3 times, a text may have arrived twice and failed once. Two arrivals and two failures
    // make 4 and are a complaint; two arrivals alone leave one that must have been told.
    const [asked, arrived, refused] = [count(sent, text), count(stored, text), count(failed, text)]
    if (arrived > asked) return `"${text}" arrived ${arrived} times, and was sent ${asked} times`
    if (arrived + refused > asked) return `"${text}" has arrived, and stands there as failed`
    const name = text.replace(/[[\]]/g, '')
    // Only the picture and product marks lose brackets here, so `name !== text` singles them out.
    // Their failures may be told in general words, without naming the item.
    const isTold = told.some((one) => one.includes(name) || (name !== text && /失败|上传/.test(one)))
    if (arrived + refused < asked && !isTold) return `"${text}" is lost without a word`
  }
  return undefined
}

/** Failures that no message carries: the chat says them in its banner, its picker or an alert. */
async function listen({ page, told, story }: Chatting): Promise<void> {
  const hear = (text: string) => {
    if (!text) return
    told.push(text)
    story.push(`the chat says: ${text}`)
  }
  // With a listener attached, Playwright leaves dialogs to it, and the page would hang until one
  // is answered.
  page.on('dialog', (dialog) => {
    hear(dialog.message())
    dialog.accept().catch(() => {})
  })
  await page.exposeFunction('hearFailure', hear)
  // Init scripts reach only documents loaded later, so `listen` has to run before the chat is
  // first opened.
  await page.addInitScript(() => {
    const { hearFailure } = window as unknown as { hearFailure: (text: string) => void }
    let last = ''
    const read = () => {
      const text = document.querySelector('.chat-notice')?.firstChild?.textContent?.trim() ?? ''
      // Reports changes only, as the observer fires on every mutation. A cleared banner resets
      // `last`, so the same failure shown again is told again, while `hear` drops the empty text.
      if (text !== last) hearFailure((last = text))
    }
    if (!location.pathname.includes('/chat/')) return
    // Observes the document itself, because the body need not exist yet when this runs.
    new MutationObserver(read).observe(document, { childList: true, subtree: true, characterData: true })
  })
}

const story: Story = async (day) => {
  const { buyerId: id, phone, token } = day.sandbox.control('buyer.create') as Record<string, string>
  const buyer = { id, phone, token } as Buyer
  await logInOn(day.page, buyer)
  const entrance = day.luck.pick(entrances())
  const chatting = { ...day, buyer, entrance, sent: [], told: [] } as Chatting
  await listen(chatting)
  day.sandbox.control('chat.onePhone', { on: true })
  await openChat(chatting, true)
  await muddle(chatting, day.luck)
  return (await calmDown(chatting)) ?? judge(chatting)
}
export default story
