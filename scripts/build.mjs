import { readFileSync, realpathSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { ensureInstalled, root } from './install.mjs'

/** What tests and benchmarks drive: a release may lie in `dist/` meanwhile, waiting for its upload. */
export const testedApp = `${root}.cache/app`

/** What Capacitor puts into a phone's project. */
export const phoneApp = root + JSON.parse(readFileSync(`${root}capacitor.config.json`, 'utf8')).webDir

/**
 * Makes the app package. Tests and benchmarks call it too, and theirs must be the app that ships, but for its addresses:
 * only a release takes the company's own from `.env.production.local`.
 */
export async function buildApp({
  isRelease = false,
  isForPhone = false,
  folder = isForPhone ? phoneApp : isRelease ? `${root}dist` : testedApp,
  mode = isRelease ? 'production' : 'sandbox',
} = {}) {
  const { build } = await import('vite')
  const caller = process.env.NODE_ENV
  process.env.NODE_ENV = 'production'
  if (isForPhone) process.env.FOR_PHONE = 'true'
  try {
    await build({
      configFile: `${root}vite.config.ts`,
      mode,
      build: { outDir: folder },
      logLevel: 'warn',
    })
  } finally {
    if (caller === undefined) delete process.env.NODE_ENV
    else process.env.NODE_ENV = caller
    delete process.env.FOR_PHONE
  }
}

const [, command] = process.argv
if (command && realpathSync(command) === fileURLToPath(import.meta.url)) {
  ensureInstalled()
  const { runnerImport } = await import('vite')
  const { isUnprepared, settingFaults } = (await runnerImport(`${root}scripts/phone/release.ts`)).module
  const unfit = settingFaults()
  const advice = [`.env.production.local has to give the company's own addresses:`, ...unfit].join('\n  ')
  if (unfit.length && !isUnprepared()) {
    console.error(advice)
    process.exit(1)
  }

  await buildApp({ isRelease: true })
  console.log(`The app package is in ${root}dist/`)
  const { startSize } = await import('./startSize.mjs')
  console.log(`Its start loads ${(startSize(`${root}dist`) / 1024).toFixed(1)} KB of script, compressed.`)
  if (unfit.length) console.warn(`It works with the sandbox only. ${advice}`)
}
