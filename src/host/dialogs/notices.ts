import { createApp, shallowReactive, type App } from 'vue'
import { after } from '../clock'
import NoticesView, { type Notices } from './Notices.vue'

const notices = shallowReactive<Notices>({ loadings: [] })
let view: App | undefined

function mountOnce(): void {
  if (view) return
  view = createApp(NoticesView, { notices })
  view.mount(document.body.appendChild(document.createElement('div')))
}

let endToast = () => {}

export function showToast(toast: { title: string; icon?: 'none' | 'success' }, duration: number): void {
  mountOnce()
  endToast()
  notices.toast = toast
  endToast = after(duration, () => (notices.toast = undefined))
}

/** ms after which a tap without an answer needs a sign that it has arrived */
const SLOW = 600

export function showLoading(title: string, mask?: boolean): () => void {
  mountOnce()
  const loading = { title, mask }
  notices.loadings = [...notices.loadings, loading]
  return () => {
    notices.loadings = notices.loadings.filter((other) => other !== loading)
  }
}

/** For a tap; the result ends it, whether it has come or not. */
export function signWhenSlow(show: (title: string) => () => void = showLoading): () => void {
  let hide = () => {}
  const cancel = after(SLOW, () => (hide = show('加载中...')))
  return () => {
    cancel()
    hide()
  }
}

let endOffer = () => {}

/** Stays until the buyer takes it, touches something else or gets another one; the result takes it away. */
export function offerRetry(title: string, answer: (isTaken: boolean) => void): () => void {
  mountOnce()
  endOffer()
  const end = (isTaken: boolean) => {
    if (notices.offer !== offer) return
    document.removeEventListener('pointerdown', leave, true)
    notices.offer = undefined
    answer(isTaken)
  }
  const close = (endOffer = () => end(false))
  const leave = ({ target }: Event) => {
    if (!(target instanceof Element && target.closest('.offer'))) close()
  }
  const offer = { title, retry: () => end(true) }
  notices.offer = offer
  document.addEventListener('pointerdown', leave, true)
  return close
}
