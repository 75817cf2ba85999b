import { tabStorage } from '@/host/frame/tabStorage'

/** What the chat page keeps in the tab: the login it runs under, and what it was opened for. */
export const CHAT_SESSION_STORAGE_KEY = { token: 'buyer-chat:token', context: 'buyer-chat:context' } as const

export function clearChatSession(): void {
  tabStorage.remove(CHAT_SESSION_STORAGE_KEY.token)
  tabStorage.remove(CHAT_SESSION_STORAGE_KEY.context)
}

/** The chat reads its login at each request, and so goes on under the buyer's new one. False when it has ended. */
export function renewChatLogin(token: string): boolean {
  const isOpen = tabStorage.get(CHAT_SESSION_STORAGE_KEY.token) !== null
  if (isOpen) tabStorage.set(CHAT_SESSION_STORAGE_KEY.token, token)
  return isOpen
}
