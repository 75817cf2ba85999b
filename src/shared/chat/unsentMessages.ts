import { watch } from 'vue'
import { forgetWithLogin } from '@/base/login/buyerMemory'
import { useSessionStore } from '@/base/login/session'
import { readStorage } from '@/base/storage'
import { LAST_BUYER_KEY } from '@/base/storageKeys'
import { clearChatSession } from './chatSession'
import { forgetUnsent } from './unsentKeys'

/**
 * The chat's login and what a buyer could not send there wait in the tab for his return: also after a login that has run
 * out, but not after a logout, and for nobody else.
 */
export function installUnsentMessages(): void {
  const session = useSessionStore()
  const forget = () => {
    clearChatSession()
    forgetUnsent()
  }
  watch(() => session.lastBuyerId, forget, { flush: 'sync' })
  // another tab's logout has removed the key already
  forgetWithLogin((reason) => (reason === 'logout' || !readStorage(LAST_BUYER_KEY)) && forget())
}
