import { isHidden } from '@/host/frame/kit'
import { clearChatSession } from '@/shared/chat/chatSession'
import { notifyAuthenticationExpired } from './launch/hostBridge'
import { readChatSession } from './launch/launch'

/** The server no longer takes this login: the page forgets it, tells the app and closes. */
export function endChat(token: string): void {
  const session = readChatSession()
  // several calls may learn it, and a newer login is none of their business: only the first one ends the chat
  if (session?.token !== token) return
  if (isHidden()) return // the buyer may log in anew before he is back; if not, the next call ends the chat
  clearChatSession()
  notifyAuthenticationExpired(session.context.clientPlatform)
}
