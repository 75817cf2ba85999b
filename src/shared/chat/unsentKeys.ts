import { random } from '@/host/clock'
import { tabStorage } from '@/host/frame/tabStorage'

/** What the chat page leaves in the tab, and the app takes away. */
export const UNSENT_KEY = 'buyer-chat:unsent'
/** Half-written texts by buyer and conversation: chats of the tab that lie over each other go on with the same one. */
export const DRAFTS_KEY = 'buyer-chat:drafts'

const FORGOTTEN_KEY = 'buyer-chat:forgotten'
/** Changes when all is taken away: a chat that was open by then has nothing more to leave. */
export const unsentEra = (): string | null => tabStorage.get(FORGOTTEN_KEY)

export function forgetUnsent(): void {
  tabStorage.remove(UNSENT_KEY)
  tabStorage.remove(DRAFTS_KEY)
  tabStorage.set(FORGOTTEN_KEY, String(random()))
}
