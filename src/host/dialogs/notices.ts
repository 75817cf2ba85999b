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

export function showLoading(title: string, mask?: boolean): () => void {
  mountOnce()
  const loading = { title, mask }
  notices.loadings = [...notices.loadings, loading]
  return () => {
    notices.loadings = notices.loadings.filter((other) => other !== loading)
  }
}

/** Stays until the buyer takes it or touches something else; the result takes it away. */
export function offerRetry(title: string, retry: () => void): () => void {
  mountOnce()
  const close = () => {
    document.removeEventListener('pointerdown', leave, true)
    if (notices.offer === offer) notices.offer = undefined
  }
  const leave = ({ target }: Event) => {
    if (!(target instanceof Element && target.closest('.offer'))) close()
  }
  const offer = {
    title,
    retry() {
      close()
      retry()
    },
  }
  notices.offer = offer
  document.addEventListener('pointerdown', leave, true)
  return close
}
