/*
 * Measures two things about the chat: how long it takes from a tap on a product page to the first
 * message, and whether a very long conversation scrolls as smoothly as a short one. The opening is
 * compared with the bare Vue page, round by round, in the same browser and against the same
 * sandbox. A script injected into every frame records the moments, and the bench reads them
 * afterwards. For scrolling, it rewrites two conversations in the sandbox's data, loads them
 * completely in the app and counts frames.
 */
import { chromium, type Browser, type Page } from 'playwright'
import { db, named, newId, SECOND } from '../sandbox/kit'
import { serveApp, startSandbox } from '../sandbox/serve'
import { buildApp } from '../scripts/build.mjs'
import { findChromium } from '../scripts/chromium.mjs'
import { phoneScreen, storedLogin } from '../tests/roads/phone'
import { servePage } from './shared/servePage'

const ROUNDS = 9
const MANY = 5000
const FEW = 50
/**
 * Sorts a copy, so the caller's order survives. Of 9 numbers it takes the one at index 4; an empty
 * list gives NaN.
 */
const median = (numbers: number[]) => [...numbers].sort((a, b) => a - b)[Math.floor(numbers.length / 2)] ?? NaN

/** In every frame: when the buyer tapped, and when the first message was on the screen. */
function watchChat() {
  // The record lives on the top window because the tap happens in the outer page and the messages
  // appear in a frame inside it. This works only while the frames share an origin.
  const times = ((window.top as { chat?: Record<string, number> }).chat ??= {})
  // Each frame's performance.now() counts from that frame's own start. Adding timeOrigin puts the
  // times of all frames on one scale, so they can be subtracted.
  const now = () => performance.timeOrigin + performance.now()
  // Listens in the capture phase, so the time is taken before the handlers of the tapped element
  // run. A later tap overwrites an earlier one.
  addEventListener('click', () => (times.tapped = now()), true)
  const look = () => {
    // Finding the element only means that it is in the document; the time is taken one frame
    // later, when it has had a chance to be painted. The first time recorded stays.
    if (document.querySelector('.message')) requestAnimationFrame(() => (times.shown ??= now()))
    else requestAnimationFrame(look)
  }
  requestAnimationFrame(look)
}

interface Times {
  /** ms since 1970 */
  began: number
  tapped: number
  shown: number
}
/**
 * The times were noted inside the page, so waiting here does not lengthen them. A page without a
 * tap reports 0 for it, and is timed from its start instead.
 */
async function shownAt(page: Page): Promise<Times> {
  await page.waitForTimeout(1200) // a question from outside would cost the two pages alike and flatter the ratio
  await page.waitForFunction(() => (window as { chat?: Partial<Times> }).chat?.shown)
  return page.evaluate(() => {
    const { tapped = 0, shown = 0 } = (window as { chat?: Partial<Times> }).chat ?? {}
    return { began: performance.timeOrigin, tapped, shown }
  })
}

async function logIn(sandboxPort: number) {
  const answer = await fetch(`http://127.0.0.1:${sandboxPort}/api.sandbox.test/apis/buyer/auth/login`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ phone: '13800138000', verifyCode: '123456' }),
  })
  const { data } = await answer.json()
  return { id: data.userId, phone: '13800138000', token: data.token }
}

async function openPhone(browser: Browser, url: string, buyer: Parameters<typeof storedLogin>[0]) {
  // Local storage belongs to an origin, so the login is filed under that of the page to be opened.
  // The app and the bare page therefore each get a context of their own.
  const origins = [{ origin: new URL(url).origin, localStorage: storedLogin(buyer) }]
  const context = await browser.newContext({ ...phoneScreen, storageState: { cookies: [], origins } })
  await context.addInitScript(watchChat)
  return context
}

/**
 * Gives a page with an emptied browser cache, and a function that slows its processor. The caller
 * decides when to slow it: the bare page before it loads, the app only after it has settled.
 */
async function slowPage(context: Awaited<ReturnType<typeof openPhone>>): Promise<[Page, () => Promise<unknown>]> {
  const page = await context.newPage()
  const devtools = await context.newCDPSession(page)
  await devtools.send('Network.clearBrowserCache')
  return [page, () => devtools.send('Emulation.setCPUThrottlingRate', { rate: 4 })]
}

/** A conversation with a shop, of this many texts, each a little different. */
function talk(label: string, length: number): string {
  // Works on a conversation that the seed has already made and replaces its messages; it does not
  // create one.
  const conversation = db.chat.conversations.find(({ id }) => id === named(label))
  if (!conversation) throw new Error('no conversation')
  const [buyer = '', shop = ''] = conversation.members
  // Messages lie ten seconds apart and the last is ten seconds old: 50 of them begin 500 seconds
  // ago. None lies in the future.
  const from = Date.now() - length * SECOND * 10
  // Every third message is the buyer's, the others the shop's. The sentence is repeated one to
  // four times, so the bubbles differ in height.
  conversation.messages = Array.from({ length }, (_, i) => ({
    id: newId(),
    senderId: i % 3 ? shop : buyer,
    records: [],
    time: from + i * SECOND * 10,
    sequenceId: i + 1,
    text: `第${i + 1}条：${'面粉、黄油、奶油和糖都到了。'.repeat(1 + (i % 4))}`,
  }))
  return conversation.id
}

/** Scrolls up and down for some seconds and counts the frames. */
const ride = (page: Page): Promise<number> =>
  (page.frames()[1] as unknown as Page).evaluate(async () => {
    const area = document.querySelector('.messages')
    if (!area) throw new Error('no chat')
    const start = performance.now()
    let frames = 0
    // Begins upwards, 40 px a frame. When a step no longer moves the area, it has met an end and
    // the direction turns.
    let pace = -40
    await new Promise<void>((resolve) => {
      const step = (now: number) => {
        frames++
        const before = area.scrollTop
        area.scrollTop += pace
        if (area.scrollTop === before) pace = -pace
        if (now - start < 5000) requestAnimationFrame(step)
        else resolve()
      }
      requestAnimationFrame(step)
    })
    // Divides by the time that really passed, which is a little over five seconds: 300 frames in
    // 5000 ms are 60 a second.
    return (frames * 1000) / (performance.now() - start)
  })

async function loadAll(page: Page, length: number): Promise<void> {
  // Frame 0 is the page itself, frame 1 the chat inside it.
  const chat = page.frames()[1] as unknown as Page
  // Ends only when that many messages are drawn, so the conversation must hold at least as many.
  // While the button for older ones is missing, the loop simply tries again.
  while ((await chat.locator('.message').count()) < length) {
    await chat.evaluate(() => document.querySelector<HTMLButtonElement>('.older')?.click())
    await page.waitForTimeout(5)
  }
}

export async function run() {
  await buildApp()
  const sandbox = await startSandbox()
  const app = await serveApp({ sandbox })
  const bare = await servePage('bare-chat', sandbox)
  const browser = await chromium.launch({ executablePath: findChromium() })
  try {
    const buyer = await logIn(sandbox.port)
    const ours = await openPhone(browser, app.url, buyer)
    const theirs = await openPhone(browser, bare.url, buyer)
    const rounds: [ours: number, theirs: number][] = []
    // Runs ten rounds and keeps nine. Bare page and app take turns within a round, so that a
    // change in the machine's pace touches both.
    for (let round = 0; round <= ROUNDS; round++) {
      const [plain, slowPlain] = await slowPage(theirs)
      await slowPlain()
      // The bare page takes its token and shop from the hash, and its time counts from the start
      // of this navigation.
      await plain.goto(`${bare.url}#token=${buyer.token}&shopId=${named('shop.full')}`)
      const yardstick = await shownAt(plain)
      await plain.close()

      const [page, slow] = await slowPage(ours)
      await page.goto(`${app.url}pages/product/detail?id=${named('spu.multi')}`)
      await page.getByText('联系商家').waitFor()
      await page.waitForTimeout(3500) // the app has loaded its dialogs by then, as it has for whoever reads a product first
      // Slowed only now, so the loading of the product page stays quick and the slowdown covers
      // the opening of the chat.
      await slow()
      // Clicks inside the page, so that no work of Playwright to locate and reach the button falls
      // between the tap and the messages.
      await page.evaluate(() =>
        [...document.querySelectorAll('button')].find((one) => one.innerText === '联系商家')?.click(),
      )
      const chat = await shownAt(page)
      await page.close()
      // the first round meets a worker that is only starting
      if (round) rounds.push([chat.shown - chat.tapped, yardstick.shown - yardstick.began])
    }

    const rates: Record<number, number> = {}
    for (const [length, label] of [
      [FEW, 'chat.media'],
      [MANY, 'chat.long'],
    ] as const) {
      // Has to come before the page opens, so that the app fetches the new messages.
      talk(label, length)
      const [page, slow] = await slowPage(ours)
      await page.goto(`${app.url}pages/user/index`)
      await page.getByText('消息/会话').click()
      await page
        .frameLocator('iframe')
        .getByText(label === 'chat.long' ? '麦田物语' : '可可里')
        .click()
      // All messages are loaded at full speed first; the slowdown then applies to the scrolling
      // alone.
      await loadAll(page, length)
      await slow()
      rates[length] = median([await ride(page), await ride(page), await ride(page)])
      await page.close()
    }
    const [opening, yardstick] = [median(rounds.map(([one]) => one)), median(rounds.map(([, other]) => other))]
    // The median of the rounds' own ratios, not the ratio of the two medians printed beside it, so
    // the numbers need not divide exactly.
    const ratio = median(rounds.map(([one, other]) => one / other))
    const [few = NaN, many = NaN] = [rates[FEW], rates[MANY]]
    return [
      {
        name: 'chat: from the tap on a product to its messages, processor slowed 4 times, against a bare Vue page',
        value: `${ratio.toFixed(2)} (${opening.toFixed(0)} and ${yardstick.toFixed(0)} ms)`,
      },
      {
        name: `chat: frame rate of ${MANY} messages against ${FEW}`,
        value: `${(many / few).toFixed(2)} (${many.toFixed(0)} and ${few.toFixed(0)} a second)`,
      },
    ]
  } finally {
    await browser.close()
    await app.close()
    await bare.close()
    await sandbox.close()
  }
}
