import { spawn } from 'node:child_process'
import { availableParallelism } from 'node:os'
import { fileURLToPath } from 'node:url'
import { ensureInstalled, root } from './install.mjs'

/**
 * Random mishaps on the road to a paid order, from fixed seeds: 300 runs, or `npm run chaos -- 17 18` for these alone.
 * Each process has a sandbox and a browser of its own.
 */
const seeds = process.argv.slice(2).map(Number)
if (seeds.some((seed) => !Number.isInteger(seed))) {
  console.error('Seeds are whole numbers.')
  process.exit(1)
}

if (process.send) {
  const { runnerImport } = await import('vite')
  const { module } = await runnerImport(`${root}tests/roads/chaos.ts`)
  await module.runChaos(seeds, (failure) => process.send({ failure }))
  process.exit(0)
}

ensureInstalled()
const { requireChromium } = await import('./chromium.mjs')
const CHROMIUM_PATH = requireChromium()
const { buildApp } = await import('./build.mjs')
await buildApp()

const all = seeds.length ? seeds : Array.from({ length: 300 }, (_, i) => i + 1)
const workers = Math.min(all.length, Math.max(1, Math.floor(availableParallelism() / 2)))
const failures = []
let done = 0

const work = (own) =>
  new Promise((resolve) => {
    const child = spawn(process.execPath, [fileURLToPath(import.meta.url), ...own.map(String)], {
      env: { ...process.env, CHROMIUM_PATH },
      stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
    })
    let heard = 0
    child.on('message', ({ failure }) => {
      heard++
      if (++done % 25 === 0) console.log(`${done} of ${all.length} runs`)
      if (!failure) return
      failures.push(failure)
      console.log(`\nSeed ${failure.seed}: ${failure.problem}\n  ${failure.story.join('\n  ')}\n`)
    })
    child.on('close', () => {
      for (const seed of own.slice(heard)) failures.push({ seed, problem: 'was not run' })
      resolve()
    })
  })

await Promise.all(Array.from({ length: workers }, (_, i) => work(all.filter((_, at) => at % workers === i))))
console.log(`${all.length - failures.length} of ${all.length} runs went well`)
if (failures.length) console.log(`Again: npm run chaos -- ${failures.map(({ seed }) => seed).join(' ')}`)
process.exit(failures.length ? 1 : 0)
