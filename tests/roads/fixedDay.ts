import { chromium } from 'playwright'
import { moved, moveDate } from '../../scripts/fixedDay'

/** The pages live on the same day as this process, where the sandbox runs. */
const launch = chromium.launch.bind(chromium)
chromium.launch = async (options) => {
  const browser = await launch(options)
  const newContext = browser.newContext.bind(browser)
  browser.newContext = async (wanted) => {
    const context = await newContext(wanted)
    await context.addInitScript(moveDate, moved)
    return context
  }
  return browser
}
