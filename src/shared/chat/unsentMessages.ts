import { forgetWithoutReturn } from '@/base/login/returningBuyer'
import { clearChatSession } from './chatSession'
import { forgetUnsent } from './unsentKeys'

/** The chat's login and what a buyer could not send there wait in the tab for his return, and for nobody else. */
export function installUnsentMessages(): void {
  forgetWithoutReturn(() => {
    clearChatSession()
    forgetUnsent()
  })
}
