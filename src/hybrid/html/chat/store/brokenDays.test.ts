/*
 * Plays random but repeatable days of chatting against a simulated platform and checks that both
 * sides agree afterwards. The seed fixes the dice, which choose the deeds and are handed to the
 * platform too. Sixty steps run on fake time, then the faults are switched off and the store gets
 * time to recover. What it shows is compared with what the platform holds; the differences are
 * returned, so an empty array means agreement.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { dice } from '../../../../../tests/roads/chaos/dice'
import { PelkoManager } from '../gateway/PelkoManager'
import { fakePage } from '../testing'
import { createChatStore } from './chatStore'
import { Line, Platform } from './testing'

const DAYS = 30
const CONVERSATIONS = ['1', '2', '3']

let restore = () => {}
afterEach(() => {
  restore()
  vi.useRealTimers()
})

const settle = (ms: number) => vi.advanceTimersByTimeAsync(ms)
const count = (texts: readonly string[], text: string) => texts.filter((one) => one === text).length

/** Writes, reads and looks around while everything breaks; answers what the buyer sees wrong once all is well again. */
async function spendDay(seed: number): Promise<unknown[]> {
  vi.useFakeTimers({ now: 2_000_000_000 })
  const luck = dice(seed)
  const { chance, upTo, pick } = luck
  const platform = new Platform(luck)
  let isHidden = false
  restore = fakePage({ isHidden: () => isHidden, httpFetch: platform.httpFetch }).restore
  const openPage = () => createChatStore(new PelkoManager((onLost) => new Line(platform, onLost)))
  let store = openPage()
  const someone = () => pick(CONVERSATIONS) ?? ''
  const said: Record<string, string[]> = { 1: [], 2: [], 3: [] }
  let isSending = false
  let isLaunched = false

  /** The page opens, or a buyer taps until it does. */
  async function launch(): Promise<void> {
    // A reload may replace the store while this waits. The captured page is compared afterwards,
    // so a late answer to the old store neither sets the flags nor opens a conversation.
    const page = store
    const context = { scene: 'merchant-support', clientPlatform: '2', shopId: '31' } as const
    const conversation = await page.initialize(context).catch(() => undefined)
    if (page !== store) return
    isLaunched = !!conversation
    if (conversation) return void page.openConversation(conversation.id)
    setTimeout(() => void (page === store && launch()), 2000)
  }
  function reload() {
    // Has to come before clear(), which empties the outbox and the unsent texts that the next page
    // is to restore.
    store.unsent.keep()
    void store.clear()
    store.dispose()
    store = openPage()
    isSending = isLaunched = false
    void launch()
  }
  function sendAgain() {
    const failed = pick(store.activeMessages.value.filter(({ sendState }) => sendState === 'failed'))
    if (failed) void store.sendAgain(failed).catch(() => {})
  }
  function write() {
    const id = store.state.activeConversationId
    if (!id || isSending) return
    // About three in ten texts use the same words, to provoke mix-ups between equal messages. The
    // others carry the number said so far: the third entry becomes 第2句, and no two numbered ones
    // in a conversation are equal.
    const text = chance(0.3) ? '在吗' : `第${said[id]?.length}句`
    said[id]?.push(text)
    isSending = true
    const done = () => void (isSending = false)
    store.sendText(text).then(done, done)
  }
  function readAll() {
    const [last] = store.activeMessages.value.filter((one) => !one.isSelf).slice(-1)
    if (last) store.markRead(last.messageId)
  }
  function turnClock() {
    const ms = upTo(2_000_000) - 1_000_000
    vi.setSystemTime(Date.now() + ms)
    // Taking the same shift off here keeps the sum of Date.now() and ahead unchanged, though the
    // clock jumps by up to about 1,000 seconds.
    platform.ahead -= ms
  }
  const deeds: [share: number, act: () => unknown][] = [
    [6, write],
    [2, readAll],
    [3, () => platform.say(`1${someone()}`, '您好')],
    [2, () => platform.say(`1${someone()}`, '从另一台手机', '5')], // of which nothing comes live
    [1, () => Array.from({ length: 70 }, () => platform.say('11', '您好'))],
    [2, sendAgain],
    [1, reload],
    [2, () => isLaunched && void ((isSending = false), store.openConversation(someone()))],
    [1, () => store.leaveConversation()],
    [1, () => void store.loadHistory(true)],
    [2, () => void ((isHidden = chance(0.5)), store.comeBack())],
    [2, () => platform.cut()],
    [1, () => platform.lines.forEach((line) => (line.isSilent = true))],
    [1, () => (platform.failing = chance(0.5) ? 0.3 : 0)],
    [1, () => (platform.isDown = chance(0.5))],
    [1, turnClock],
  ]
  // A deed is repeated as often as its share. The shares add up to 29, so a pick is write in 6 of
  // 29 cases.
  const all = deeds.flatMap(([share, act]) => Array<() => unknown>(share).fill(act))

  for (let i = upTo(150); i > 0; i--) platform.say(`1${someone()}`, '早', chance(0.5) ? '5' : '6')
  void launch()
  for (let step = 0; step < 60; step++) {
    await settle(upTo(chance(0.1) ? 12_000 : 400))
    pick(all)?.()
  }

  // all is well again; a connection may have died silently just after the first look
  platform.isDown = isHidden = false
  platform.failing = 0
  for (let i = 0; i < 2; i++) {
    void store.recover()
    await settle(45_000)
  }
  const { state } = store
  store.leaveConversation()
  void store.loadConversationPage(1, true)
  await settle(2000)
  const unread = () => CONVERSATIONS.map((id) => [state.conversationsById[id]?.unreadCount, platform.unreadOf(id)])
  const wrong: unknown[] = unread().filter(([shown, real]) => shown !== real)

  for (const id of CONVERSATIONS) {
    void store.openConversation(id)
    await settle(2000)
    // Goes back page by page, but 20 times at most: a history that never completes then shows up
    // as a difference instead of hanging the test.
    for (let i = 0; i < 20 && !state.historyCompletedByConversation[id]; i++) {
      void store.loadHistory(true)
      await settle(1000)
    }
    readAll()
    await settle(2000)
    const shown = store.activeMessages.value
    const real = platform.messagesOf(id)
    const [ids, realIds] = [
      shown.filter(({ sendState }) => sendState !== 'failed').map(({ messageId }) => messageId),
      real.map((one) => one.id),
    ]
    if (ids.join() !== realIds.join()) wrong.push({ ids, realIds })
    const failed = shown.flatMap(({ sendState, text }) => (sendState === 'failed' ? text : []))
    const arrived = real.flatMap(({ senderId, text }) => (senderId === '5' ? text : []))
    for (const text of new Set(said[id])) {
      // A text asked for three times may have arrived twice and failed once. Two arrivals without
      // a failure mean that one vanished, three arrivals and a failure that one was counted twice.
      const numbers = { asked: count(said[id] ?? [], text), arrived: count(arrived, text), failed: count(failed, text) }
      if (numbers.asked !== numbers.arrived + numbers.failed) wrong.push({ text, ...numbers })
    }
    if (state.error) wrong.push(state.error)
  }
  // The loop above has read every conversation, so a count other than zero on either side is a
  // difference.
  wrong.push(...unread().filter((numbers) => numbers.some(Boolean)))
  store.dispose()
  return wrong
}

it(`ends ${DAYS} bad days with the same conversations on both sides`, async () => {
  for (let seed = 1; seed <= DAYS; seed++) {
    expect({ seed, wrong: await spendDay(seed) }).toEqual({ seed, wrong: [] })
    // afterEach runs once, after the last day, so each day has to put back the page and the clock
    // itself.
    restore()
    vi.useRealTimers()
  }
})
