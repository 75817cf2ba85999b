import { createPinia, setActivePinia } from 'pinia'
import { forgetForNextBuyer } from '@/base/login/buyerMemory'
import { installLoginGuard } from '@/base/login/loginGuard'
import { installSharedLogin } from '@/base/login/otherTabs'
import { IMAGE_PLACEHOLDER_PATH } from '@/base/media/packedPictures'
import { OPEN_CHECKOUTS_KEY } from '@/base/storageKeys'
import App from './App.vue'
import { installKeptForms } from './components/forms/keptForms'
import { appConfig } from './config/app'
import { routes } from './config/pages'
import { nextTurn } from './host/clock'
import { tabStorage } from './host/frame/tabStorage'
import { replaceMissingPictures } from './host/missingPictures'
import { createHostApp } from './host/start'
import { beginFirstLoad } from './pages/home/firstLoad'
import { installUnsentMessages } from './shared/chat/unsentMessages'

/** Reads phone and storage, so the host has to be ready. */
export async function startApp(): Promise<void> {
  const pinia = createPinia()
  setActivePinia(pinia)
  beginFirstLoad()
  await new Promise<void>(nextTurn) // now the request has left, and its answer is on its way while the app gets ready
  installLoginGuard() // before anything else that follows navigations
  installSharedLogin()
  installUnsentMessages()
  forgetForNextBuyer(() => tabStorage.remove(OPEN_CHECKOUTS_KEY)) // a logout may come before any page that knows them
  installKeptForms()
  replaceMissingPictures(IMAGE_PLACEHOLDER_PATH)
  createHostApp(App, { routes, config: appConfig }).use(pinia).mount('#app')
}
