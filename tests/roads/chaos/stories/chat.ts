import type { Frame, Page } from 'playwright'
import { db } from '../../../../sandbox/kit'
import type { Dice } from '../dice'
import { leaveApp, logInOn, tapOn } from '../hurriedPhone'
import type { BadDay, Story } from '../runChaos'

/**
 * A buyer writes to the platform's support while the connection breaks at any moment, answers are lost, the phone goes
 * into the pocket and the app is started again. In the end both sides must have the same conversation, and every text
 * must have arrived once or stand there as failed.
 */
interface Chatting extends BadDay {
  buyerId: string
  /** what was sent, as often as it was */
  sent: string[]
  /** texts that stood there as failed, or still on their way, when the app was started anew */
  excused: string[]
}
interface Row {
  text: string
  isOwn: boolean
  state: string
}

const CALLS = [
  'POST apis/im/buyer/chat/session',
  'POST apis/im/buyer/chat/conversations',
  'GET apis/im/buyer/chat/conversations',
  'GET apis/user/buyer/profile',
]

const chatOf = (page: Page): Frame | undefined => page.frames().find((one) => one.url().includes('/hybrid/html/chat/'))

const conversationOf = ({ buyerId }: Chatting) => {
  const userId = db.chat.userIds.get(buyerId) ?? ''
  return db.chat.conversations.find(({ members }) => members.includes(userId))
}

function readRows(): Row[] {
  return [...document.querySelectorAll<HTMLElement>('.message')].map((row) => ({
    text: row.querySelector('.bubble')?.textContent?.trim() ?? (row.querySelector('.chat-image') ? '[图片]' : '?'),
    isOwn: row.classList.contains('own'),
    state: row.querySelector('.status span')?.textContent ?? '',
  }))
}
const rowsOn = async (page: Page): Promise<Row[]> =>
  (await chatOf(page)
    ?.evaluate(readRows)
    .catch(() => [])) ?? []

/** Types and sends as a finger would; true when the field took the text and gave it away. */
function typeAndSend({ text, byKey }: { text: string; byKey: boolean }): boolean {
  const field = document.querySelector('textarea')
  const button = document.querySelector<HTMLButtonElement>('.composer [type=submit]')
  if (!field || !button) return false
  field.value = text
  field.dispatchEvent(new Event('input', { bubbles: true }))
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
  if (isSent) chatting.sent.push(text)
}

async function openChat(chatting: Chatting): Promise<void> {
  const { page, url, story } = chatting
  const unsure = (await rowsOn(page)).filter(({ isOwn, state }) => isOwn && state !== '已发送')
  chatting.excused.push(...unsure.map(({ text }) => text))
  story.push(`start the app (unsure: ${unsure.map(({ text }) => text).join() || 'nothing'})`)
  await page.goto(`${url}pages/user/index`).catch(() => page.goto(`${url}pages/user/index`))
  await page.getByText('联系客服').waitFor()
  await tapOn(page, '联系客服', 1)
  for (let i = 0; i < 60 && !/在这里输入|无法打开|加载失败/.test(await seenOn(page)); i++) await page.waitForTimeout(50)
}

/** What the buyer reads, in the chat or in the app when there is none. */
async function seenOn(page: Page): Promise<string> {
  const read = () => (document.querySelector('textarea') ? '在这里输入' : document.body.innerText)
  return (await (chatOf(page) ?? page).evaluate(read).catch(() => '')) || page.evaluate(read).catch(() => '')
}

/** Goes to the conversation when it is uploaded; until then it is no message. */
async function sendPicture({ page, story }: Chatting): Promise<void> {
  story.push('send a picture')
  const chooser = await chatOf(page)?.$('input[type=file]')
  await chooser?.setInputFiles('sandbox/media/files/file/invoice.png').catch(() => {})
}

function spoil({ sandbox, story }: Chatting, { pick, upTo }: Dice): void {
  const match = pick(CALLS) ?? ''
  const as = pick(['slow', 'late', 'lost', 'drop', '502']) ?? 'drop'
  sandbox.control('net.fail', { match, as, times: 1, ms: 20 + upTo(200) })
  story.push(`answer ${as}: ${match}`)
}

async function muddle(chatting: Chatting, luck: Dice): Promise<void> {
  const { page, sandbox, story } = chatting
  const { chance, pick, upTo } = luck
  for (let step = 0; step < 30; step++) {
    await page.waitForTimeout(upTo(120))
    if (/无法打开|加载失败/.test(await seenOn(page))) await openChat(chatting)
    else if (chance(0.45)) await say(chatting, chance(0.2) ? '在吗' : `第${step}句`, chance(0.7))
    else if (chance(0.1)) await sendPicture(chatting)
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
      if (conversationId) sandbox.control('chat.say', { conversationId, text: `答${step}` })
    } else if (chance(0.6)) {
      story.push('into the pocket')
      await leaveApp(page, upTo(150))
    } else if (chance(0.5)) await openChat(chatting)
  }
}

/** The platform works again. Until the chat says so too, a patient buyer taps what it offers. */
async function calmDown(chatting: Chatting): Promise<string | undefined> {
  const { page, sandbox, story } = chatting
  sandbox.control('net.clear')
  sandbox.control('chat.lose', { times: 0 })
  story.push('all is well again')
  let last = ''
  for (let i = 0; i < 200; i++) {
    await page.waitForTimeout(50)
    if (!chatOf(page) || /无法打开|加载失败/.test(await seenOn(page))) await openChat(chatting)
    const rows = await rowsOn(page)
    const isBusy = rows.some(({ state }) => state === '发送中')
    if (isBusy) continue
    if (last && rows.some((row) => row.text === last && row.state === '已发送')) return undefined
    last = `完${i}`
    await say(chatting, last, true)
    if (chatting.sent[chatting.sent.length - 1] !== last) last = ''
  }
  return 'the chat does not come back to work'
}

const count = (texts: string[], text: string) => texts.filter((one) => one === text).length

async function judge(chatting: Chatting): Promise<string | undefined> {
  const { page, sent, excused } = chatting
  let stored: string[] = []
  let rows: Row[] = []
  let shown: string[] = []
  for (let i = 0; i < 40; i++) {
    rows = await rowsOn(page)
    stored = (conversationOf(chatting)?.messages ?? []).map(({ text }) => text) // the other side still answers
    shown = rows.flatMap(({ text, state }) => (state === '发送失败' ? [] : text))
    if (shown.join() === stored.slice(-shown.length).join()) break
    await page.waitForTimeout(50)
  }
  if (shown.join() !== stored.slice(-shown.length).join() || shown.length < Math.min(50, stored.length)) {
    return `the buyer sees\n    ${shown.join()}\n  and the platform has\n    ${stored.join()}`
  }
  const failed = rows.flatMap(({ text, state }) => (state === '发送失败' ? text : []))
  for (const text of new Set(sent)) {
    const [asked, arrived, refused] = [count(sent, text), count(stored, text), count(failed, text)]
    if (arrived > asked) return `"${text}" arrived ${arrived} times, and was sent ${asked} times`
    if (arrived + refused > asked) return `"${text}" has arrived, and stands there as failed`
    if (arrived + refused + count(excused, text) < asked) return `"${text}" is lost without a word`
  }
  return undefined
}

const story: Story = async (day) => {
  const buyer = day.sandbox.control('buyer.create') as { buyerId: string; phone: string; token: string }
  await logInOn(day.page, { id: buyer.buyerId, ...buyer })
  const chatting: Chatting = { ...day, buyerId: buyer.buyerId, sent: [], excused: [] }
  await openChat(chatting)
  await muddle(chatting, day.luck)
  return (await calmDown(chatting)) ?? judge(chatting)
}
export default story
