import { effectScope, onMounted, onScopeDispose, watch, type Ref } from 'vue'
import { callSafely } from './callSafely'
import { boxOf, type ElementBox } from './geometry'
import { onPageHide, onPageShow } from './pages'
import { ownPage } from './stack/page'
import { systemInfo } from './system'

/** Scripts that work on an element of their own, such as the inline videos: they hear values and answer with calls. */
export interface RenderModule {
  created?(): void
  destroyed?(): void
  /** set before `created` */
  ownerInstance?: RenderOwner
  /** handlers of the bound attributes: (newValue, oldValue, owner, element) */
  [handler: string]: unknown
}

/** The component that a module belongs to. */
export interface RenderOwner {
  $el?: Element
  /** may throw */
  callMethod(name: string, argument: unknown): void
}

/** What a module may use of the browser. Tests have `fakeRenderEnv`. */
export interface RenderEnv {
  document: Document
  userAgent: string
  /** the app is in the background, or the page is covered; "visibility" tells of both */
  isHidden(): boolean
  box(element: Element): ElementBox
  viewport(): { width: number; height: number }
  /** "resize" also for a turned phone */
  on(event: RenderEvent, fn: () => void): () => void
  /** A `margin` also reaches past the scroll areas around the element. */
  observe?(element: Element, options: ObserveOptions, fn: (seen: Seen) => void): () => void
  requestFrame?(fn: () => void): number
  cancelFrame?(id: number): void
}
export type RenderEvent = 'visibility' | 'pageshow' | 'resize'
export interface ObserveOptions {
  thresholds: number[]
  /** as in CSS, "300px 0px" */
  margin?: string
}
export interface Seen {
  isIntersecting: boolean
  ratio: number
}

export type RenderModuleId = 'reference' | 'decoration' | 'content'

const modules = new Map<RenderModuleId, (env: RenderEnv) => RenderModule>()

export function registerRenderModule(id: RenderModuleId, create: (env: RenderEnv) => RenderModule): void {
  modules.set(id, create)
}

export interface RenderBinding {
  /** the component's own name for the module it binds */
  name: string
  module: RenderModuleId
  attributes: Record<string, { value: () => unknown; handler: string }>
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- what a module reports is between it and its component
  methods: Record<string, (argument: any) => void>
}

/** In a component's setup: runs one instance of the module for as long as the element is there. */
export function useRenderModule(host: Readonly<Ref<HTMLElement | null | undefined>>, binding: RenderBinding): void {
  const env = browserEnv()

  function run(element: HTMLElement): () => void {
    const create = modules.get(binding.module)
    if (!create) throw new Error(`${binding.name}: no render module "${binding.module}"`)
    const owner: RenderOwner = { $el: element, callMethod: (name, argument) => binding.methods[name]?.(argument) }
    const module = create(env)
    module.ownerInstance = owner
    callSafely(() => module.created?.())

    const scope = effectScope(true)
    scope.run(() => {
      for (const { value, handler } of Object.values(binding.attributes)) {
        const handle = module[handler]
        if (typeof handle !== 'function') throw new Error(`${binding.name}: no handler "${handler}"`)
        watch(value, (now, before) => callSafely(() => handle.call(module, now, before, owner, element)), {
          immediate: true,
        })
      }
    })
    return () => {
      scope.stop()
      callSafely(() => module.destroyed?.())
    }
  }

  let current: HTMLElement | null | undefined
  let end = () => {}
  const follow = () => {
    if (host.value === current) return
    end()
    current = host.value
    end = current ? run(current) : () => {}
  }
  onMounted(follow)
  watch(host, follow, { flush: 'post' })
  onScopeDispose(() => end())
}

function browserEnv(): RenderEnv {
  const page = ownPage()
  const visibility = new Set<() => void>()
  const tellVisibility = () => [...visibility].forEach((fn) => callSafely(fn))
  onPageShow(tellVisibility)
  onPageHide(tellVisibility)

  return {
    document,
    userAgent: navigator.userAgent,
    isHidden: () => page !== undefined && !page.shown,
    box: boxOf,
    viewport: () => ({ width: systemInfo().windowWidth, height: systemInfo().windowHeight }),
    on(event, fn) {
      const listener = () => fn()
      if (event === 'visibility') {
        visibility.add(listener)
        return () => visibility.delete(listener)
      }
      const names = event === 'resize' ? ['resize', 'orientationchange'] : [event]
      for (const name of names) window.addEventListener(name, listener)
      return () => names.forEach((name) => window.removeEventListener(name, listener))
    },
    observe,
    requestFrame: (fn) => requestAnimationFrame(fn),
    cancelFrame: (id) => cancelAnimationFrame(id),
  }
}

/**
 * The margin of an observer grows its root only, and whatever lies in between cuts the element off: scroll areas in old
 * engines, the app's frame in all of them. So the root is the page's own area; newer engines reach past inner ones too.
 */
function areaFor(element: Element, margin: string): IntersectionObserverInit {
  const areas: Element[] = []
  for (let parent = element.parentElement; parent; parent = parent.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(parent).overflowY)) areas.push(parent)
  }
  const [inner] = areas
  const [outer] = areas.slice(-1)
  if (!inner || !outer) return { root: document, rootMargin: margin }
  return 'scrollMargin' in IntersectionObserver.prototype
    ? { root: outer, scrollMargin: margin } // counts for the root too
    : { root: inner, rootMargin: margin }
}

export function observe(
  element: Element,
  { thresholds, margin }: ObserveOptions,
  fn: (seen: Seen) => void,
): () => void {
  const observer = new IntersectionObserver(
    (entries) => {
      const last = entries[entries.length - 1]
      if (last) fn({ isIntersecting: last.isIntersecting, ratio: last.intersectionRatio })
    },
    { threshold: thresholds, ...(margin ? areaFor(element, margin) : {}) },
  )
  observer.observe(element)
  return () => observer.disconnect()
}
