import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { chromium } from 'playwright'
import { requireChromium } from './chromium.mjs'
import { root } from './install.mjs'

/** Draws every SVG as the PNG of the same name: the app's below src/public/static/, the phones' beside it. Run it after a change. */
const folders = [
  [`${root}scripts/icons/`, `${root}src/public/static/`],
  [`${root}scripts/phone/pictures/`, `${root}scripts/phone/pictures/`],
]
const browser = await chromium.launch({ executablePath: requireChromium() })
const page = await browser.newPage()
for (const [sources, targets] of folders) {
  for (const file of readdirSync(sources, { recursive: true }).map(String)) {
    if (!file.endsWith('.svg')) continue
    await page.setContent(
      `<style>body { margin: 0 } svg { display: block }</style>${readFileSync(sources + file, 'utf8')}`,
    )
    const target = targets + file.replace(/svg$/, 'png')
    mkdirSync(dirname(target), { recursive: true })
    writeFileSync(target, await page.locator('svg').screenshot({ omitBackground: true }))
  }
}
await browser.close()
