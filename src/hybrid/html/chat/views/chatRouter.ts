import { computed, shallowRef } from 'vue'

/** The page's own ways. They live in memory: its address belongs to the app. */

const path = shallowRef('/entry')

export type ChatRoute = { view: 'entry' | 'conversations' } | { view: 'chat'; conversationId: string }

export function routeOf(address: string): ChatRoute {
  const [, conversationId] = /^\/chat\/([^/]+)$/.exec(address) ?? []
  if (conversationId) return { view: 'chat', conversationId: decodeURIComponent(conversationId) }
  return { view: address === '/conversations' ? 'conversations' : 'entry' }
}

export const chatRouter = {
  current: computed(() => routeOf(path.value)),
  /** No view has one below it that is still drawn: the list is what it shows, and that is kept. */
  go(address: string): void {
    path.value = address
  },
}
export const chatPath = (conversationId: string): string => `/chat/${encodeURIComponent(conversationId)}`
