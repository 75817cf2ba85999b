/*
 * Drives one page by looking again and again until what is wanted stands there, and throws with
 * the end of the screen's text when it does not come. Taps, text checks and trips to the other app
 * all wait through `until`; network failures are switched on and off in the sandbox without
 * waiting.
 */
import { outsideApp, tapOn } from './hurriedPhone'
import { startAt } from '../phone'
import type { BadDay } from './runChaos'

/** A buyer who waits until he sees what he is looking for. */
export function patientHand(day: BadDay) {
  const { page, url, sandbox, story } = day
  const until = async <T>(what: string, find: () => Promise<T | undefined | false>): Promise<T> => {
    // 400 looks with 30 ms between them make about 12 seconds, more when `find` is slow. An empty
    // string or 0 counts as not found, and a `find` that throws ends the wait at once.
    for (let look = 0; look < 400; look++) {
      const found = await find()
      if (found) return found
      await page.waitForTimeout(30)
    }
    const text = await page.evaluate(() => document.body.innerText.replace(/\s+/g, ' ')).catch(() => '')
    throw new Error(`${what} does not come. On the screen: ${text.slice(-300)}`)
  }
  return {
    until,
    async tap(wanted: RegExp, taps = 1): Promise<void> {
      const found = () => tapOn(page, wanted, taps, ':disabled, .dimmed')
      // Looking and tapping are one step here, so the first hit has to end the wait, or the button
      // would be tapped again.
      const tryOnce = async () => (await found()).find((one) => wanted.test(one))
      story.push(`tap ${await until(`a button ${wanted}`, tryOnce)}`)
    },
    see: (wanted: RegExp) =>
      until(`the text ${wanted}`, () => page.evaluate(() => document.body.innerText).then((text) => wanted.test(text))),
    async open(path: string): Promise<void> {
      story.push(`start at ${path}`)
      await startAt(page, url + path)
    },
    back: () => page.evaluate(() => history.back()),
    /** in the other app, once it has opened */
    async outside(choice: string): Promise<void> {
      const frame = await until('the other app', async () => outsideApp(page))
      await frame.getByText(choice, { exact: true }).click()
      story.push(`other app: ${choice}`)
      await until('the way back', async () => !outsideApp(page))
    },
    fail: (call: string, as: string, times = 1, ms = 0) =>
      void sandbox.control('net.fail', { match: call, as, times, ms, text: '系统繁忙' }),
    heal: () => void sandbox.control('net.clear'),
  }
}
export type PatientHand = ReturnType<typeof patientHand>
