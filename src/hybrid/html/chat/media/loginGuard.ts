import { tabStorage } from '@/host/frame/kit'
import { CHAT_SESSION_STORAGE_KEY } from '@/shared/chat/chatSession'

/** What belongs to one login goes with it: `forget` runs as soon as another one is seen. */
export function followLogin(forget: () => void) {
  let token: string | undefined
  let generation = 0
  function syncAuthSession(): void {
    const current = tabStorage.get(CHAT_SESSION_STORAGE_KEY.token) ?? ''
    if (token !== undefined && token !== current) {
      generation++
      forget()
    }
    token = current
  }
  return {
    syncAuthSession,
    /** The result tells whether an answer still comes to the login that asked. */
    take(): () => boolean {
      syncAuthSession()
      const mine = generation
      return () => {
        syncAuthSession()
        return mine === generation
      }
    },
  }
}
