import { h, provide, render, setTransitionHooks, type AppContext, type VNode } from 'vue'
import { fetchQuietly } from '../fetchQuietly'
import { firstScreen } from '../firstPicture'
import type { PageContent } from './content'
import { slideIn, slideOut } from './motion'
import { ownPage, pageKey, tell, type Page } from './page'
import { followScroll } from './scroll'
import { showTopPage, stack, topPage } from './stack'
import './view.css'

/** Where the pages stand, the app whose plugins they use, and what they stand on. */
interface Place {
  container: Element
  context: AppContext
  background: string
}
let place: Place | undefined

export function setPlace(given: Place): void {
  place = given
}

/** Covered pages take no room in the engine's layout, but keep their state. */
export function concealCovered(): void {
  for (const page of stack) {
    page.element?.classList.toggle('host-page--covered', page !== topPage())
    page.aside?.element?.classList.add('host-page--covered')
  }
}

/** Sets the page up, gives it load and first show, and draws it, all before this returns. */
export function mountPage(page: Page, content: PageContent, duration: number): void {
  if (!place) return
  const holder = document.createElement('div')
  place.container.append(holder)
  let leaveWithin = 0
  const leaving = slideOut(
    () => leaveWithin,
    () => holder.remove(),
  )

  const node = h({
    setup() {
      provide(pageKey, page)
      const hooks = import.meta.hot && restartAfterEdit(page)
      return () => {
        const layer = drawPage(page, content, hooks)
        setTransitionHooks(layer, leaving)
        return layer
      }
    },
  })
  node.appContext = place.context
  render(node, holder)

  const layer = holder.querySelector<HTMLElement>('.host-page')
  const area = holder.querySelector('.host-page__area')
  if (!layer || !area) return
  page.element = layer
  page.unmount = (within) => {
    leaveWithin = within
    page.element = undefined
    concealCovered()
    holder.className = 'host-tap-shield'
    render(null, holder)
  }
  followScroll(page, area)
  if (page.record.pullDown) {
    void firstScreen().then(async () => (await fetchQuietly(() => import('./pullDown'))).refreshByPull(page, area))
  }
  holder.className = 'host-tap-shield'
  slideIn(layer, duration, () => {
    if (page.element === layer) holder.className = ''
    concealCovered()
  })
}

function drawPage(page: Page, content: PageContent, hooks?: object): VNode {
  const { background = place?.background, keyboardResize, pageScroll } = page.record
  return h('div', { class: ['host-page', { 'host-page--above-keyboard': keyboardResize }], style: { background } }, [
    content.bar && h(content.bar, { title: page.title.value }),
    h('main', { class: ['host-page__area', { 'host-page__area--still': pageScroll === false }] }, [
      h(content.page, hooks),
      h(FirstEvents),
    ]),
  ])
}

/** Draws nothing. Its setup comes after that of the page's first components, and before they are mounted. */
const FirstEvents = {
  setup() {
    const page = ownPage()
    if (page) {
      page.loaded = true
      tell(page, 'load', page.query)
      showTopPage()
    }
    return () => null
  },
}

/** In development an edited page is set up anew in its place, and needs its first events again. */
function restartAfterEdit(page: Page): object {
  let edited = false
  const onVnodeMounted = () => {
    if (edited) tell(page, 'load', page.query)
    if (edited && page.shown) tell(page, 'show', undefined)
    edited = true
  }
  return { onVnodeMounted }
}
