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
