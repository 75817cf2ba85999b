import { execFileSync, spawn } from 'node:child_process'
import { existsSync } from 'node:fs'

const DRIVER = '/usr/bin/WebKitWebDriver'
const SCREEN = '/usr/bin/xvfb-run'

/** An iPhone's engine, as Debian packs it; undefined where it is missing. */
export function findWebKit() {
  if (process.platform !== 'linux' || !existsSync(DRIVER) || !existsSync(SCREEN)) return undefined
  try {
    const files = execFileSync('dpkg', ['-L', 'libwebkit2gtk-4.1-0'], { encoding: 'utf8', stdio: 'pipe' })
    const browser = files.split('\n').find((file) => file.endsWith('/MiniBrowser'))
    return browser && { driver: DRIVER, screen: SCREEN, browser }
  } catch {
    return undefined
  }
}

/** Installs it where that is allowed, beside whatever else runs. Answers whether it is there. */
export async function provideWebKit() {
  if (!findWebKit() && process.platform === 'linux' && process.getuid?.() === 0) {
    await new Promise((resolve) => {
      spawn('apt-get', ['install', '-y', '-qq', '-o', 'DPkg::Lock::Timeout=120', 'webkit2gtk-driver', 'xvfb'], {
        stdio: 'ignore',
        env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
      })
        .on('error', resolve)
        .on('close', resolve)
    })
  }
  return findWebKit() !== undefined
}
