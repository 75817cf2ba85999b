import {
  h,
  provide,
  render,
  setTransitionHooks,
  type AppContext,
  type Component,
  type TransitionHooks,
  type VNode,
} from 'vue'
import type { RouteRecord } from '../start'
import { pageKey, tell, type Page } from './page'
import { showTopPage, stack, topPage } from './stack'
import './view.css'

/** A page's component, and the system's title bar where the route wants it. */
export interface PageContent {
  page: Component
  bar?: Component
}

export async function loadContent(record: RouteRecord): Promise<PageContent> {
  const [page, bar] = await Promise.all([
    record.component(),
    record.systemBar ? import('./SystemBar.vue').then((module) => module.default) : undefined,
  ])
  return { page, bar }
}

let place: { container: Element; context: AppContext } | undefined

/** Where the pages stand, and the app whose plugins they use. */
export function setPlace(container: Element, context: AppContext): void {
  place = { container, context }
}

function slide(element: Element, way: 'in' | 'out', duration: number, done: () => void): void {
  if (duration <= 0) return done()
  const motion = [{ transform: 'translateX(100%)' }, { transform: 'none' }]
  const animation = element.animate(way === 'in' ? motion : motion.reverse(), { duration, easing: 'ease-out' })
  animation.onfinish = animation.oncancel = done
}

/** Covered pages take no room in the engine's layout, but keep their state. */
function concealCovered(): void {
  for (const page of stack) page.element?.classList.toggle('host-page--covered', page !== topPage())
}

/** Sets the page up, gives it load and first show, and draws it, all before this returns. */
export function mountPage(page: Page, content: PageContent, duration: number): void {
  if (!place) return
  const holder = document.createElement('div')
  place.container.append(holder)

  // Comes after the page's first components are set up and before they are mounted.
  const firstEvents = {
    setup() {
      page.loaded = true
      tell(page, 'load', page.query)
      showTopPage()
      return () => null
    },
  }
  // The page is gone at once; only its picture stays until it has left.
  let leaveDuration = 0
  const transition: TransitionHooks<HTMLElement> = {
    mode: 'default',
    persisted: false,
    beforeEnter() {},
    enter() {},
    leave(layer, remove) {
      layer.classList.add('host-page--leaving')
      slide(layer, 'out', leaveDuration, () => {
        remove()
        holder.remove()
      })
    },
    clone: () => transition,
  }
  const frame = {
    setup() {
      provide(pageKey, page)
      return (): VNode => {
        const layer = h('div', { class: 'host-page', style: { background: page.record.background } }, [
          content.bar && h(content.bar, { title: page.title.value }),
          h('div', { class: 'host-page__scroll' }, [h(content.page), h(firstEvents)]),
        ])
        setTransitionHooks(layer, transition)
        return layer
      }
    },
  }
  const node = h(frame)
  node.appContext = place.context
  render(node, holder)

  page.element = holder.firstElementChild ?? undefined
  page.unmount = (after) => {
    leaveDuration = after
    page.element = undefined
    concealCovered()
    render(null, holder)
  }
  if (page.element) slide(page.element, 'in', duration, concealCovered)
}
