/*
 * Brings node_modules in line with package-lock.json before a command needs any package, and tells
 * the other scripts where the project lies. A hash of the lock file, kept as a stamp, shows
 * whether the last install still fits.
 */
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

/**
 * Ends with a slash, so paths are appended without one.
 */
export const root = fileURLToPath(new URL('..', import.meta.url))

/** Every command starts here: the right Node, and the packages that the lock file names. Uses nothing but Node. */
export function ensureInstalled() {
  const [major = 0, minor = 0] = process.versions.node.split('.').map(Number)
  if (major < 20 || (major === 20 && minor < 19)) {
    console.error(`This project needs Node 20.19 or newer; this is ${process.versions.node}.`)
    process.exit(1)
  }
  const lock = createHash('sha256')
    .update(readFileSync(`${root}package-lock.json`))
    .digest('hex')
  // Lies inside node_modules, so deleting that folder also forces a new install.
  const stamp = `${root}node_modules/.installed`
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === lock) return
  console.log('Installing packages ...')
  const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm'
  const install = spawnSync(npm, ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  })
  if (install.status !== 0) {
    console.error('The packages could not be installed: see the lines above.')
    process.exit(1)
  }
  // Written after npm has succeeded: a failed install is tried again next time.
  writeFileSync(stamp, lock)
}
