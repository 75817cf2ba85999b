import { createPinia, setActivePinia } from 'pinia'
import { beginFirstLoad } from './pages/home/firstLoad'

export const pinia = createPinia()

/** What needs no page runs while the code of the pages is still being loaded. */
export function workAhead(): void {
  setActivePinia(pinia)
  beginFirstLoad()
}
