import type { Page } from 'playwright'
import { leaveApp, look, tapOn } from './hurriedPhone'
import type { BadDay } from './runChaos'

/**
 * What befalls a buyer between two taps. The app stays open, or comes back: whoever plays a story goes on from the page
 * that is there then.
 */

/** What was done from elsewhere is old by now: every copy of the records knows it. */
export const letPass = ({ sandbox }: BadDay): unknown => sandbox.control('clock.advance', { ms: 1000 })

/** Calls that go wrong once or twice, each in its own way. */
export function spoil({ sandbox, story, luck: { chance, pick, upTo } }: BadDay, calls: readonly string[]): void {
  for (const match of calls) {
    for (let i = 0; i < 2; i++) {
      if (chance(0.5)) continue
      // only the backend refuses in words
      const as = pick(['slow', 'late', 'lost', 'lost', 'drop', '502', ...(match.includes('https:') ? [] : ['refuse'])])
      sandbox.control('net.fail', { match, as, times: 1, ms: 10 + upTo(150), text: '系统繁忙' })
      story.push(`answer ${as}: ${match}`)
    }
  }
}

/** By the app's own ways, so that it keeps what it has in memory. Pages with something typed ask before they go. */
async function goToSettings({ page, url }: BadDay): Promise<void> {
  for (let tries = 0; tries < 12 && !page.url().includes('pages/user/settings'); tries++) {
    const buttons = await look(page)
    const way = ['放弃', '取消', '知道了', '我知道了', '设置', '我的', '返回'].find((text) => buttons.includes(text))
    if (way) await tapOn(page, way, 1)
    else await page.evaluate(() => history.back()).catch(() => {})
    await page.waitForTimeout(60)
  }
  if (!page.url().includes('pages/user/settings')) await page.goto(`${url}pages/user/settings`)
}

async function tapThrough(page: Page, ...texts: RegExp[]): Promise<void> {
  for (const text of texts) {
    for (let tries = 0; tries < 20; tries++) {
      if ((await look(page)).some((one) => text.test(one))) break
      await page.waitForTimeout(20)
    }
    await tapOn(page, text, 1)
  }
}

/** The login page is next. */
async function logOut(day: BadDay): Promise<void> {
  await goToSettings(day)
  await tapThrough(day.page, /^退出登录$/, /^确定$/)
  await day.page.waitForURL(/pages\/login/, { timeout: 3000 }).catch(() => {})
}

async function clearCache(day: BadDay): Promise<void> {
  await goToSettings(day)
  await tapThrough(day.page, /^清除缓存/, /^确定$/)
  await day.page.waitForTimeout(60)
}

const FILLER = 'chaos_filler'

/** Nothing more can be written: what the app wants to remember then is in its memory only. */
const fillStorage = ({ page }: BadDay) =>
  page.evaluate((name) => {
    for (let size = 2 ** 21, part = 0; size >= 1;) {
      try {
        localStorage.setItem(`${name}${part++}`, 'x'.repeat(size))
      } catch {
        size = Math.floor(size / 2)
      }
    }
  }, FILLER)

/** There is room again, as a login needs it. */
export const emptyStorage = (page: Page): Promise<unknown> =>
  page
    .evaluate((name) => {
      for (const key of Object.keys(localStorage)) if (key.startsWith(name)) localStorage.removeItem(key)
    }, FILLER)
    .catch(() => {})

/** The phone corrects its clock, by minutes or hours, to either side. */
const setClock = ({ page, luck: { pick } }: BadDay) =>
  page.evaluate(
    (detail) => window.dispatchEvent(new CustomEvent('chaos:clock', { detail })),
    (pick([-180, -29, -5, 5, 29, 180]) ?? 5) * 60_000,
  )

const mishaps = {
  'leave the app': (day: BadDay) => leaveApp(day.page, day.luck.upTo(60)),
  'log out': logOut,
  'clear the cache': clearCache,
  'the storage is full': fillStorage,
  'the phone corrects its clock': setClock,
}
export type Mishap = keyof typeof mishaps

export async function befall(day: BadDay, mishap: Mishap): Promise<void> {
  day.story.push(mishap)
  await mishaps[mishap](day).catch(() => {}) // the page may be on its way to another one
}
