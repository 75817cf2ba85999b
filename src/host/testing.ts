import { createApp, effectScope, type VNode } from 'vue'
import { hideApp, showApp } from './appLife'
import type { LaunchOptions } from './appLife'
import { setStandIn } from './seam'
import { createChannel, type ChannelEvents } from './stack/channel'
import { createPage, pageKey, tell } from './stack/page'

export { fakeRenderEnv } from './renderTesting'

interface HostModules {
  canvas: typeof import('./canvas')
  clock: typeof import('./clock')
  codec: typeof import('./codec')
  device: typeof import('./device')
  files: typeof import('./files')
  http: typeof import('./http') & typeof import('./transfers')
  kit: typeof import('./frame/kit')
  location: typeof import('./location')
  log: typeof import('./log')
  media: typeof import('./media')
  network: typeof import('./network')
  pages: typeof import('./pages')
  phoneText: typeof import('./phoneText')
  screen: typeof import('./screen')
  storage: typeof import('./storage')
  system: typeof import('./system')
  ui: typeof import('./ui')
}

export type HostFakes = { [M in keyof HostModules]?: Partial<HostModules[M]> }

/** Swaps single host functions; those not given keep their browser form. The result undoes it. */
export function replaceHost(fakes: HostFakes): () => void {
  const undo: (() => void)[] = []
  const replace = (path: string, functions: object) => {
    for (const [name, fake] of Object.entries(functions)) {
      const key = `${path}.${name}`
      if (typeof fake === 'object') {
        replace(key, fake) // a group of functions, such as `kit.tabStorage`
        continue
      }
      const before = setStandIn(key, fake)
      undo.push(() => setStandIn(key, before))
    }
  }
  for (const [module, functions] of Object.entries(fakes)) replace(module, functions)
  return () => undo.reverse().forEach((step) => step())
}

/** Storage in memory, with its content in reach. `replaceHost({ storage: memoryStorage() })` */
export function memoryStorage(content: Record<string, unknown> = {}) {
  const map = new Map(Object.entries(content))
  return {
    content: map,
    getItem: (key: string): unknown => (map.has(key) ? structuredClone(map.get(key)) : ''),
    setItem: (key: string, value: unknown) => void map.set(key, structuredClone(value)),
    removeItem: (key: string) => void map.delete(key),
    keys: () => [...map.keys()],
    claimKey: (_key: string, then: () => void): void => then(),
    usedKB: () => 0,
  }
}

/** What the phone reports when the buyer leaves the app or returns. It may report one return twice. */
export function emitApp(event: 'hide' | 'show', options?: LaunchOptions): void {
  if (event === 'hide') hideApp()
  else showApp(options)
}

/** Draws into the document what `picture` gives, until `remove`. */
export function drawn(picture: () => VNode): { frame: HTMLElement; remove: () => void } {
  const frame = document.createElement('div')
  document.body.append(frame)
  const app = createApp({ render: picture })
  app.mount(frame)
  return {
    frame,
    remove() {
      app.unmount()
      frame.remove()
    },
  }
}

/**
 * Runs a hook as the setup of a page that is not drawn, with load and first show. Then `emit('hide')` and so on tell it
 * what happens to the page. `events` is what its opener listens for; without them no push has opened it.
 */
export function inPage<T>(
  setup: () => T,
  { query = {}, events }: { query?: Record<string, string>; events?: ChannelEvents } = {},
) {
  const route = 'pages/test'
  const page = createPage(
    { path: route, title: '', component: async () => ({}) },
    { route, fullPath: route, query },
    events && createChannel(events),
  )
  const scope = effectScope(true)
  const noPicture = {}
  const app = createApp(noPicture).provide(pageKey, page)
  const ran = app.runWithContext(() => scope.run(() => ({ result: setup() })))
  if (!ran) throw new Error('the scope has ended')
  const emit = (event: 'show' | 'ready' | 'hide' | 'unload' | 'resize' | 'end' | 'pullDown') =>
    tell(page, event, undefined)
  tell(page, 'load', page.query)
  emit('show')
  return {
    result: ran.result,
    emit,
    close() {
      emit('unload')
      scope.stop()
    },
  }
}
