import type { Locator, Page } from 'playwright'
import { logInAgain, logInOn, look, showPlace, tapOn } from './hurriedPhone'
import { befall, emptyStorage, type Mishap } from './mishaps'
import type { BadDay } from './runChaos'

/** A buyer with one of his phones, who types everything once. */
export interface Hand extends BadDay {
  buyerId: string
  /** his number */
  phone: string
  token: string
  /** by placeholder: what was typed, and must stand there until it has been sent */
  typed: Map<string, string>
  /** how often the login may still end */
  logins: number
  /** Where he begins anew when a logout has led him home; without it he doesn't log out. */
  start?: string
  /** how often he has */
  returns: number
}

/** A new buyer with his phone. */
export async function newHand(day: BadDay): Promise<Hand> {
  const { buyerId, token, phone } = day.sandbox.control('buyer.create') as Record<'buyerId' | 'token' | 'phone', string>
  await logInOn(day.page, { id: buyerId, phone, token })
  return { ...day, buyerId, phone, token, typed: new Map(), logins: 2, returns: 0 }
}

/** The same buyer with another phone. */
export async function otherHand<T extends Hand>(hand: T): Promise<T> {
  hand.story.push('another phone')
  const page = await hand.openPhone()
  await showPlace(page)
  await logInOn(page, { id: hand.buyerId, phone: hand.phone, token: hand.token })
  return { ...hand, page, typed: new Map(), logins: 2, returns: 0 }
}

/** The page on top; those below it are still there. */
export const inSight = (page: Page): Locator => page.locator('.host-page:not(.host-page--covered)').last()

/** Types once. What was typed before must still be there. */
export async function type({ page, typed, story }: Hand, placeholder: string, text: string): Promise<void> {
  const field = inSight(page).getByPlaceholder(placeholder)
  const value = await field.inputValue({ timeout: 1000 }).catch(() => undefined)
  if (value === undefined) return // the page has gone
  if (typed.has(placeholder)) {
    if (value !== text) throw new Error(`"${text}" was typed, and now there stands "${value}"`)
    return
  }
  const isThere = await field.fill(text, { timeout: 1000 }).then(
    () => true,
    () => false, // an ended login has taken the page away
  )
  if (!isThere) return
  typed.set(placeholder, text)
  story.push(`type ${text}`)
}

/** Taps the first of these that is there, once or twice; "" when none is. */
export async function tapFirst({ page, story, luck }: BadDay, wanted: readonly RegExp[]): Promise<string> {
  const buttons = await look(page)
  const text = wanted.map((form) => buttons.find((one) => form.test(one))).find(Boolean)
  if (!text) return ''
  const taps = 1 + luck.upTo(1)
  story.push(`tap ${text}${taps > 1 ? ' × 2' : ''}`)
  await tapOn(page, text, taps)
  return text
}

/** Who taps while pages slide may hit the one that is leaving. */
const slides = () =>
  Promise.allSettled(
    [...document.querySelectorAll('.host-page')].flatMap((one) => one.getAnimations()).map((one) => one.finished),
  )

/** What the page in sight offers; the answer doesn't matter. */
export type Turn = (path: string, query: URLSearchParams) => Promise<unknown>

/** One step: first what lies over the page, the login and what befalls the buyer, then his turn. */
export async function takeStep(hand: Hand, turn: Turn, mishaps?: readonly Mishap[]): Promise<void> {
  const { page, url, sandbox, story, phone, luck, start } = hand
  const { pathname, searchParams } = new URL(page.url())
  if (await tapFirst(hand, [/^(重新|去)登录$/, /^知道了$/, /^重试$|^重新加载$/])) return
  if (pathname.startsWith('/pages/login/')) {
    story.push('log in again')
    await emptyStorage(page)
    for (let i = 0; i < 30 && page.url().includes('/pages/login/'); i++) {
      await tapOn(page, /^(重新登录|去登录|知道了)$/, 1) // another late answer may ask over the login page
      await logInAgain(page, phone)
    }
  } else if (hand.logins && luck.chance(0.04)) {
    hand.logins--
    story.push('the login ends')
    sandbox.control('login.expire')
  } else if (start && /^\/(pages\/(home|user)\/\w+)?$/.test(pathname) && !pathname.endsWith(start)) {
    story.push(`begin anew at ${start}`)
    hand.returns++
    hand.typed.clear()
    await page.goto(url + start)
  } else if (luck.chance(0.05)) {
    const usual: Mishap[] = start ? ['leave the app', 'leave the app', 'log out'] : ['leave the app']
    await befall(hand, luck.pick(mishaps ?? usual) ?? 'leave the app')
  } else await turn(pathname, searchParams)
}

export interface Player {
  hand: Hand
  isThere: () => boolean
  turn: Turn
}

/**
 * Goes on until each phone is where it should get to. They act by turns, so that what one does falls into what the other
 * waits for.
 */
export async function getAllThere(
  players: readonly Player[],
  mishaps?: readonly Mishap[],
): Promise<string | undefined> {
  const left = () => players.filter(({ isThere }) => !isThere())
  let player = players[0]
  for (let round = 0; player && round < 250 * players.length; round++) {
    const { page, luck } = player.hand
    await page.waitForTimeout(20 + luck.upTo(40))
    await page.evaluate(slides).catch(() => {})
    if (player.isThere() || (players.length > 1 && luck.chance(0.3))) player = luck.pick(left())
    else await takeStep(player.hand, player.turn, mishaps)
  }
  if (!player) return undefined
  const seen = await player.hand.page.evaluate(() => document.body.innerText.replace(/\s+/g, ' ')).catch(() => '')
  return `the buyer does not get there. On the screen: ${seen.slice(-400)}`
}

/** Goes on until the goal is reached. */
export const getThere = (hand: Hand, isThere: () => boolean, turn: Turn): Promise<string | undefined> =>
  getAllThere([{ hand, isThere, turn }])
