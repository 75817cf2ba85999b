/*
 * Runs the checks and tests as child processes of Node and ends with one tally and an exit code.
 * Each result is a pair of `passed` and `failed` counts: test projects read theirs from vitest's
 * JSON report, other tools count as one.
 */
import { ensureInstalled, root } from './install.mjs'

ensureInstalled()

const { spawn } = await import('node:child_process')
const { mkdirSync, readFileSync, rmSync } = await import('node:fs')
const { findOldChromium, requireChromium } = await import('./chromium.mjs')
const { provideWebKit } = await import('./webkit.mjs')

/**
 * All checks, side by side where they can be. The roads drive the built app, so they wait for the build and for the
 * browser tests: a busy machine must not be what fails them.
 */
const chromium = requireChromium()
/**
 * Not awaited yet: an installation can go on beside the first checks, and the answer is needed
 * only before the roads.
 */
const webkit = provideWebKit()
const results = `${root}node_modules/.cache/test-results`
// Old reports go first, so that a test process that dies early is not counted by an earlier run's
// file.
rmSync(results, { recursive: true, force: true })
mkdirSync(results, { recursive: true })

/**
 * A failing exit code resolves to false instead of rejecting, so `Promise.all` still waits for the
 * other checks. Output is collected and printed on failure, in one piece, as parallel checks would
 * mix their lines.
 */
const run = (name, command, args) =>
  new Promise((resolve) => {
    const started = performance.now()
    const child = spawn(process.execPath, [`${root}${command}`, ...args], {
      cwd: root,
      env: { ...process.env, CHROMIUM_PATH: chromium, NO_COLOR: '1' },
      stdio: ['ignore', 'pipe', 'pipe'],
    })
    let output = ''
    child.stdout.on('data', (text) => (output += text))
    child.stderr.on('data', (text) => (output += text))
    child.on('close', (code) => {
      const seconds = ((performance.now() - started) / 1000).toFixed(1)
      console.log(`${name}: ${code === 0 ? 'ok' : 'FAILED'} (${seconds} s)`)
      if (code !== 0) console.log(output.trimEnd())
      resolve(code === 0)
    })
  })

const tests = async (name, projects) => {
  const file = `${results}/${projects.join('-')}.json`
  const ok = await run(`${name} tests`, 'node_modules/vitest/vitest.mjs', [
    'run',
    ...projects.flatMap((project) => ['--project', project]),
    '--reporter=dot',
    '--reporter=json',
    `--outputFile.json=${file}`,
  ])
  try {
    const { numPassedTests: passed, numFailedTests: failed } = JSON.parse(readFileSync(file, 'utf8'))
    // A run can fail without a failed test: 0 failed with a bad exit code counts as 1, while 3
    // failed stay 3.
    return { passed, failed: Math.max(failed, ok ? 0 : 1) }
  } catch {
    return { passed: 0, failed: 1 }
  }
}
const check = async (...args) => ((await run(...args)) ? { passed: 1, failed: 0 } : { passed: 0, failed: 1 })

const checks = [
  check('type check', 'node_modules/vue-tsc/bin/vue-tsc.js', ['-p', root]),
  check('import circles', 'scripts/circles.mjs', []),
  check('lint', 'node_modules/eslint/bin/eslint.js', [root, '--max-warnings=0']),
  tests('unit', ['unit']).then(async (unit) => [unit, await tests('browser', ['browser'])]),
]
/**
 * Unit and browser results arrive as a pair, which `flat()` puts beside the single ones.
 */
const first = (await Promise.all(checks)).flat()
if (!(await webkit)) {
  console.log("No WebKit: the road in an iPhone's engine is left out (on Debian: webkit2gtk-driver and xvfb).")
}
const hasOld = findOldChromium() !== undefined
if (!hasOld) console.log('No older Chromium: the roads in it are left out (its package has it for Linux on x64 only).')
const roads = await tests('road', hasOld ? ['roads', 'old-roads'] : ['roads'])

const sum = (key) => [...first, roads].reduce((total, result) => total + result[key], 0)
console.log(`\n${sum('passed')} passed, ${sum('failed')} failed`)
process.exit(sum('failed') ? 1 : 0)
