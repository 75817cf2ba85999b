import type { Page } from 'playwright'
import { getThere, inSight, type Hand } from './hand'
import { look, saysFailed } from './hurriedPhone'
import { spoil } from './mishaps'

/**
 * Something is done to a record that is there: deleted, made the default. When the app says "done" the server has done
 * it, and when it says "failed" the server has not.
 */
export interface Deed {
  path: string
  change: string
  looks: readonly string[]
  /** selects the record's row */
  row: string
  /** from the row on; "" taps the row itself */
  taps: readonly [first: string, ...questions: string[]]
  done: RegExp
  /** what its row shows once it is done; without it the row goes */
  doneSign?: string
  isDone: () => boolean
}

/** In the question only: once it has closed, a row of another record may offer the same word. */
const answer = (page: Page, text: string, taps: number): Promise<void> =>
  page
    .evaluate(
      ([text, taps]) => {
        const buttons = [...document.querySelectorAll<HTMLElement>('[role="dialog"] button')]
        const found = buttons.find((one) => one.innerText.trim() === text && one.offsetParent)
        for (let tap = 0; tap < taps; tap++) found?.click()
      },
      [text, taps] as const,
    )
    .catch(() => {})

export async function doDeed(hand: Hand, deed: Deed): Promise<string | undefined> {
  const { page, url, luck, story } = hand
  const [first, ...questions] = deed.taps
  let isTold = false
  let rounds = 0
  hand.onTold((text) => {
    const isClaim = deed.done.test(text)
    isTold ||= isClaim
    if (isClaim && !deed.isDone()) return `"${text}", and the server has not done it`
    return saysFailed(text) && deed.isDone() ? `"${text}", and the server has done it` : undefined
  })
  await page.goto(url + deed.path)
  spoil(hand, [deed.change, ...deed.looks])
  const row = inSight(page).locator(deed.row)
  const isSeen = async () =>
    deed.isDone() && (deed.doneSign ? (await row.locator(deed.doneSign).count()) > 0 : !(await row.count()))
  return getThere(
    hand,
    () => isTold,
    async (path) => {
      if (!deed.path.startsWith(path.slice(1))) {
        if (++rounds % 8 === 0) await page.goto(url + deed.path)
        return
      }
      const buttons = await look(page)
      const question = [...questions].reverse().find((text) => buttons.includes(text) && buttons.includes('取消'))
      if (question) {
        story.push(`tap ${question}`)
        return answer(page, question, 1 + luck.upTo(1))
      }
      if (await isSeen()) return void (isTold = true) // he sees it in the list
      const start = first ? row.getByText(first, { exact: true }) : row
      story.push(`tap ${first || 'the row'}`)
      await start.click({ timeout: 300 }).catch(() => {})
      await page.waitForTimeout(30)
    },
  )
}
