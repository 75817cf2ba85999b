import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { chromium } from 'playwright'
import { requireChromium } from './chromium.mjs'
import { root } from './install.mjs'

/** Draws every SVG of scripts/icons/ as the PNG of the same name below src/public/static/: run it after a change. */
const sources = `${root}scripts/icons/`
const browser = await chromium.launch({ executablePath: requireChromium() })
const page = await browser.newPage()
for (const file of readdirSync(sources, { recursive: true }).map(String)) {
  if (!file.endsWith('.svg')) continue
  await page.setContent(
    `<style>body { margin: 0 } svg { display: block }</style>${readFileSync(sources + file, 'utf8')}`,
  )
  const target = `${root}src/public/static/${file.replace(/svg$/, 'png')}`
  mkdirSync(dirname(target), { recursive: true })
  writeFileSync(target, await page.locator('svg').screenshot({ omitBackground: true }))
}
await browser.close()
