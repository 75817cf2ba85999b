import { forgetForNextBuyer } from '@/base/login/buyerMemory'
import { clearChatSession } from './chatSession'
import { forgetUnsent } from './unsentKeys'

/** The chat's login and what a buyer could not send there wait in the tab for his return, and for nobody else. */
export function installUnsentMessages(): void {
  forgetForNextBuyer(() => {
    clearChatSession()
    forgetUnsent()
  })
}
