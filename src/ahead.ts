import { createPinia, setActivePinia } from 'pinia'
import { beginFirstLoad } from './pages/home/firstLoad'

/** What needs no page: it runs while the code of the pages is still being loaded. */
export const pinia = createPinia()
setActivePinia(pinia)
beginFirstLoad()
