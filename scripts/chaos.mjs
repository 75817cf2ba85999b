import { spawn } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { fileURLToPath } from 'node:url'
import { ensureInstalled, root } from './install.mjs'

/**
 * Random mishaps on whole roads of a buyer, from fixed seeds. Each file in tests/roads/chaos/stories/ is one:
 * 300 runs of every story, `npm run chaos -- buying` for one, `npm run chaos -- buying 17 18` for these seeds alone.
 * Several run side by side, each process with a sandbox and a browser of its own. `ROADS_BUILT=1` keeps the app package
 * that is there, `LAG=3000` lets the platform's answers be so many ms behind.
 */
const all = readdirSync(`${root}tests/roads/chaos/stories`).map((file) => file.replace(/\.ts$/, ''))
const [asked, ...numbers] = process.argv.slice(2)
const seeds = numbers.map(Number)
if ((asked && !all.includes(asked)) || seeds.some((seed) => !Number.isInteger(seed))) {
  console.error(`Use: npm run chaos -- [${all.join(' | ')}] [seed ...]`)
  process.exit(1)
}

if (process.send) {
  const { runnerImport } = await import('vite')
  const { module } = await runnerImport(`${root}tests/roads/chaos/runChaos.ts`)
  await module.runChaos(asked, seeds, (failure) => process.send({ failure }))
  process.exit(0)
}

ensureInstalled()
const { requireChromium } = await import('./chromium.mjs')
const CHROMIUM_PATH = requireChromium()
const { buildApp } = await import('./build.mjs')
if (!process.env.ROADS_BUILT) await buildApp()

const wanted = seeds.length ? seeds : Array.from({ length: 300 }, (_, i) => i + 1)
const workers = Math.min(wanted.length, Math.max(1, Math.floor(availableParallelism() / 2)))
let hasFailed = false

/** ms without a word from a process: its browser hangs, and takes the run with it */
const SILENCE = 200_000

async function play(story) {
  const failures = []
  function take(failure) {
    if (!failure) return
    failures.push(failure)
    console.log(`\n${story} ${failure.seed}: ${failure.problem}\n  ${failure.story.join('\n  ')}\n`)
  }
  const work = (own) =>
    new Promise((resolve) => {
      const child = spawn(process.execPath, [fileURLToPath(import.meta.url), story, ...own.map(String)], {
        env: { ...process.env, CHROMIUM_PATH },
        stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
      })
      const silence = setTimeout(() => child.kill('SIGKILL'), SILENCE)
      let heard = 0
      child.on('message', ({ failure }) => {
        silence.refresh()
        heard++
        take(failure)
      })
      child.on('close', () => {
        clearTimeout(silence)
        const [stuck, ...left] = own.slice(heard)
        if (stuck !== undefined) take({ seed: stuck, problem: 'the browser hangs, or did not start', story: [] })
        if (heard) return resolve(left.length ? work(left) : undefined)
        for (const seed of left) failures.push({ seed, problem: 'was not run' })
        resolve()
      })
    })
  await Promise.all(Array.from({ length: workers }, (_, i) => work(wanted.filter((_, at) => at % workers === i))))
  console.log(`${story}: ${wanted.length - failures.length} of ${wanted.length} runs went well`)
  if (failures.length) console.log(`Again: npm run chaos -- ${story} ${failures.map(({ seed }) => seed).join(' ')}`)
  hasFailed ||= failures.length > 0
}

for (const story of asked ? [asked] : all) await play(story)
process.exit(hasFailed ? 1 : 0)
