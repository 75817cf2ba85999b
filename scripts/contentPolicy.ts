import { createHash } from 'node:crypto'
import { fileURLToPath } from 'node:url'
import { loadEnv, type Plugin } from 'vite'
import { SANDBOX_MODE, sandboxAddress } from './phone/sandbox/pages.ts'

type Policy = Record<string, string[]>

const SELF = "'self'"
const INLINE = "'unsafe-inline'"

const write = (policy: Policy) =>
  Object.entries(policy)
    .map(([kind, sources]) => [kind, ...sources].join(' '))
    .join('; ')

const originOf = (address: string) => /^https:\/\/[^/]+/.exec(address)?.[0]

/**
 * What the app's documents may load, run and ask. A script that finds its way into one has nowhere to send the login.
 */

/** What no page of the package needs. */
const never: Policy = { 'object-src': ["'none'"], 'base-uri': ["'none'"] }
/** Small images stand in the styles, chosen and downloaded ones in memory. */
const pictures = [SELF, 'https:', 'data:', 'blob:']

/** The app asks the platform's hosts and nobody else; frames are for its own embedded pages and the web viewer. */
const appPolicy = (platform: string[]): Policy => ({
  'default-src': [SELF],
  'script-src': [SELF],
  'style-src': [SELF, INLINE], // descriptions bring styles, and the first page's stand in the document
  'img-src': pictures,
  'media-src': pictures,
  'connect-src': [SELF, 'data:', 'blob:', ...platform],
  'frame-src': [SELF, 'https:'],
  'form-action': ["'none'"],
  ...never,
})

/** The messaging server names its own hosts when a buyer logs in. */
const chatPolicy = (isServed: boolean): Policy => ({
  'default-src': [SELF],
  'script-src': [SELF],
  'style-src': isServed ? [SELF, INLINE] : [SELF], // the development server writes them into the page
  'img-src': pictures,
  'media-src': pictures,
  'connect-src': [SELF, 'data:', 'blob:', 'https:', 'wss:', 'ws:'],
  'form-action': ["'none'"],
  ...never,
})

/**
 * The map's script brings more scripts, styles and workers from its maker's hosts. The page itself has no origin, and
 * so no 'self' that every engine agrees on: its own scripts are named by their hashes.
 */
const mapPolicy = (scripts: string[], { maps, places }: { maps: string[]; places: string[] }): Policy => ({
  'default-src': ["'none'"],
  'script-src': [...scripts, ...maps],
  'worker-src': ['blob:'],
  'style-src': [INLINE, ...maps],
  'img-src': pictures,
  'font-src': ['data:', ...maps],
  'connect-src': [...maps, ...places],
  'form-action': ["'none'"],
  ...never,
})

/** In an emulator the sandbox has one plain address for all the https ones. */
const withSandbox = (policy: Policy): Policy =>
  Object.fromEntries(
    Object.entries(policy).map(([kind, sources]) => [
      kind,
      sources.some((source) => source.startsWith('https:')) ? [...sources, sandboxAddress] : sources,
    ]),
  )

/** Written after the character set, which has to come first, and before anything that loads. */
const addTo = (html: string, policy: Policy, mode: string) =>
  html.replace(/<meta charset="UTF-8" \/>/i, (charset) => {
    const content = write(mode === SANDBOX_MODE ? withSandbox(policy) : policy)
    return `${charset}\n    <meta http-equiv="Content-Security-Policy" content="${content}" />`
  })

const hashOf = (script: string) => `'sha256-${createHash('sha256').update(script).digest('base64')}'`

/** A script that the app's document allows to run in it, in front of `place`. */
export const addInlineScript = (html: string, place: string, script: string, id = ''): string =>
  html
    .replace("script-src 'self'", `script-src 'self' ${hashOf(script)}`)
    .replace(place, () => `<script${id && ` id="${id}"`}>${script}</script>\n    ${place}`)

const root = fileURLToPath(new URL('..', import.meta.url))

/** Where the sandbox serves a map, in builds that are no release. */
const thisMachine = ['http://127.0.0.1:*', 'http://localhost:*']

/** Hosts by the settings of `.env`: every https address there is the platform's, and so is what PLATFORM_HOSTS adds. */
function readHosts(mode: string) {
  const { PLATFORM_HOSTS = '', ...settings } = loadEnv(mode, root, ['VITE_', 'PLATFORM_'])
  const named = Object.values(settings).flatMap((address) => originOf(address) ?? [])
  const { VITE_MAP_SCRIPT_URL = '', VITE_PLACE_SEARCH_URL = '', VITE_REVERSE_GEOCODE_URL = '' } = settings
  const map = originOf(VITE_MAP_SCRIPT_URL)
  return {
    platform: [...new Set([...named, ...PLATFORM_HOSTS.split(/\s+/).filter(Boolean)])],
    // a map service spreads over the hosts of its domain
    maps: [...(map ? [map.replace(/\/\/[^.]+\.(?=.+\.)/, '//*.')] : []), ...(mode === 'production' ? [] : thisMachine)],
    places: [...new Set([VITE_PLACE_SEARCH_URL, VITE_REVERSE_GEOCODE_URL].flatMap((url) => originOf(url) ?? []))],
  }
}

/** For the documents of the map pages, with their scripts in them. */
export function withMapPolicy(html: string, mode: string): string {
  const scripts = [...html.matchAll(/<script>(.*?)<\/script>/gs)].map(([, code = '']) => hashOf(code))
  return addTo(html, mapPolicy(scripts, readHosts(mode)), mode)
}

/** Gives the app's document and the chat's their policy. */
export function contentPolicy(): Plugin {
  let mode = ''
  return {
    name: 'content-policy',
    configResolved(config) {
      mode = config.mode
    },
    transformIndexHtml(html, { path, server }) {
      if (path === '/index.html') return addTo(html, appPolicy(readHosts(mode).platform), mode)
      return path.startsWith('/hybrid/html/') ? addTo(html, chatPolicy(server !== undefined), mode) : html
    },
  }
}
