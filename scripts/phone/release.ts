import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { parseEnv } from 'node:util'
import { loadEnv } from 'vite'
import { version } from '../../package.json'
import { root } from '../install.mjs'
import { SANDBOX_MODE } from './sandbox/pages.ts'

/** What a phone's project takes from the version and the company's settings. */
export interface Release {
  version: string
  build: number
  wechatAppId: string
  universalLink: string
  /** for an emulator beside the sandbox, and never for a shop */
  isSandbox: boolean
}

/** Values of `.env` that only the sandbox knows. */
const isOfSandbox = (value = '') => /\bsandbox\.test\b/.test(value) || value === 'wx0000000000000001'

export const readSettings = (isSandbox = false) =>
  loadEnv(isSandbox ? SANDBOX_MODE : 'production', root, ['VITE_', 'PLATFORM_'])

const read = (file: string): Record<string, string | undefined> =>
  existsSync(root + file) ? parseEnv(readFileSync(root + file, 'utf8')) : {}
const readGiven = () => Object.entries(read('.env'))

/** How the company's own value has to look. A browser drops a host with a comma or a path behind it without a word. */
function formOf(name: string, given = ''): RegExp {
  if (name === 'PLATFORM_HOSTS') return /^\s*(https:\/\/[\w.*:-]+\/?(\s+|$))+$/i
  return given.startsWith('https:') ? /^https:/i : /^\S/
}

/** A path of the sandbox's looks like any other: whoever builds a release has to say that the platform has the same. */
function pathFaults(): string[] {
  const stated = { ...read('.env.production'), ...read('.env.production.local'), ...process.env }
  const unfit = readGiven().flatMap(([name]) =>
    /^VITE_.+_API$/.test(name) && !/^[^/\s](.*[^/\s])?$/.test(stated[name] ?? '') ? name : [],
  )
  return unfit.length ? [`paths that are missing, or have a "/" at an end: ${unfit.join(', ')}`] : []
}

/** Why a release can't be built with the settings as they are. */
export function settingFaults(): string[] {
  const settings = readSettings()
  const faults = readGiven().flatMap(([name, given]) => {
    if (!isOfSandbox(given)) return []
    const value = settings[name] ?? ''
    if (isOfSandbox(value)) return `${name} still names the sandbox`
    return formOf(name, given).test(value) ? [] : `${name} is empty, or not in the form that .env shows`
  })
  return [...faults, ...pathFaults()]
}

/** Nobody has begun to prepare a release: what is built now is for a look at it. */
export function isUnprepared(): boolean {
  const settings = readSettings()
  return readGiven().every(([name, value]) => !isOfSandbox(value) || settings[name] === value)
}

export function readRelease(isSandbox = false): Release {
  const { VITE_WECHAT_APP_ID = '', VITE_WECHAT_UNIVERSAL_LINK = '' } = readSettings(isSandbox)
  // the same number as the app's own for a browser: the server compares it with the newest
  const build = version.split('.').reduce((code, part) => code * 100 + Number(part), 0)
  return { version, build, wechatAppId: VITE_WECHAT_APP_ID, universalLink: VITE_WECHAT_UNIVERSAL_LINK, isSandbox }
}

const LIMIT = 2_000_000

/** Why the app package should not go into a phone. */
export function packageFaults(folder: string): string[] {
  const files = readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && !/\.(png|jpe?g|webp|gif|svg|ico)$/.test(entry.name))
    .map((entry) => `${entry.parentPath}/${entry.name}`)
  const size = files.reduce((sum, file) => sum + statSync(file).size, 0)
  const ofSandbox = files.filter((file) =>
    /sandbox\.test|wx0000000000000001|13800138000/.test(readFileSync(file, 'utf8')),
  )
  return [
    ...(size > LIMIT ? [`The package has ${(size / 1e6).toFixed(2)} MB without its pictures, more than 2.`] : []),
    ...ofSandbox.map((file) => `${file} names the sandbox.`),
  ]
}
