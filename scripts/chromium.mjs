import { execFileSync } from 'node:child_process'
import { accessSync, constants, existsSync, mkdtempSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { brotliDecompressSync } from 'node:zlib'
import { root } from './install.mjs'

/** The shell has the same engine without a browser's own windows, which would cost the tests a third of their time. */
const SHELL = 'chromium-headless-shell'
const names = [SHELL, 'chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']

/** The Chromium to test with: CHROMIUM_PATH, else the first one on PATH, else undefined. */
export function findChromium() {
  if (process.env.CHROMIUM_PATH) return process.env.CHROMIUM_PATH
  for (const name of names) {
    for (const folder of (process.env.PATH ?? '').split(delimiter)) {
      const file = join(folder, name)
      try {
        accessSync(file, constants.X_OK)
        return file
      } catch {
        // not here
      }
    }
  }
  return undefined
}

/** Finds a Chromium or installs Debian's package where that is allowed; else the command ends here. */
export function requireChromium() {
  const found = findChromium()
  if (found) return found
  if (process.platform === 'linux' && process.getuid?.() === 0) {
    console.log('No Chromium found: installing the Debian package ...')
    try {
      execFileSync('apt-get', ['update', '-qq'], { stdio: 'inherit' })
    } catch {
      // older lists may do
    }
    for (const name of [SHELL, 'chromium']) {
      try {
        execFileSync('apt-get', ['install', '-y', '-qq', name, 'fonts-liberation'], {
          stdio: ['ignore', 'ignore', 'inherit'],
          env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
        })
      } catch {
        // not every system has the shell; the sentence below says what else to do
      }
      const installed = findChromium()
      if (installed) return installed
    }
  }
  console.error('This needs Chromium: install it, or name its program in CHROMIUM_PATH.')
  process.exit(1)
}

/**
 * The engine of a phone that was last updated in 2024, for tests. A package brings it for one kind of machine, and
 * packed: undefined where it can't run.
 */
export function findOldChromium() {
  const source = `${root}node_modules/@sparticuz/chromium/`
  const folder = `${source}unpacked`
  if (process.platform !== 'linux' || process.arch !== 'x64' || !existsSync(source)) return undefined
  try {
    if (!existsSync(folder)) {
      const unpack = (name) => brotliDecompressSync(readFileSync(`${source}bin/${name}.br`))
      const own = mkdtempSync(folder) // somebody else may start it meanwhile
      writeFileSync(`${own}/chromium`, unpack('chromium'), { mode: 0o755 })
      execFileSync('tar', ['-x', '-C', own], { input: unpack('swiftshader.tar') }) // hangs now and then without it
      renameSync(own, folder)
    }
    execFileSync(`${folder}/chromium`, ['--version'], { stdio: 'ignore' })
    return `${folder}/chromium`
  } catch {
    return undefined
  }
}
