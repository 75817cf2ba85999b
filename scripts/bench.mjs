import { ensureInstalled, root } from './install.mjs'

ensureInstalled()

const { readdirSync } = await import('node:fs')
const { createServer } = await import('vite')
const { requireChromium } = await import('./chromium.mjs')

/**
 * A benchmark, not a test: prints a table and never fails for being slow. Every file in bench/ exports
 * `run(): Promise<{ name: string; value: string }[]>`; `npm run bench -- start` runs only bench/start.ts.
 */
process.env.CHROMIUM_PATH = requireChromium()
process.env.NODE_ENV = 'production' // pages are built here too
const wanted = process.argv.slice(2)
const vite = await createServer({
  root: `${root}src`,
  configFile: `${root}vite.config.ts`,
  server: { middlewareMode: true, ws: false },
  appType: 'custom',
  logLevel: 'error',
})

const rows = []
for (const file of readdirSync(`${root}bench`).sort()) {
  const name = file.replace(/\.ts$/, '')
  if (name === file || (wanted.length && !wanted.includes(name))) continue
  console.log(`measuring ${name} ...`)
  const { run } = await vite.ssrLoadModule(`${root}bench/${file}`)
  rows.push(...(await run()))
}
await vite.close()

const width = Math.max(...rows.map((row) => row.name.length))
console.log()
for (const { name, value } of rows) console.log(`${name.padEnd(width)}  ${value}`)
process.exit(0)
