/*
 * Shows one page of a shop's chat messages as plain paragraphs, with the login token and shop id
 * taken from the address's hash. After mounting it asks the API for a session and a conversation,
 * logs a client in with the session, and queries the conversation's group. The answer lands in a
 * shallow ref, whose replacement repaints the list.
 */
import { createApp, h, onMounted, shallowRef } from 'vue'
import { PelkoClient } from '@/hybrid/html/chat/pelko-client/PelkoClient'

/** The least that Vue needs to show the last messages of a shop: the yardstick for the chat's opening. */
const query = new URLSearchParams(location.hash.slice(1))
const api = `${import.meta.env.VITE_API_BASE_URL}apis/im/buyer/chat/`

async function ask(path: string, body: object) {
  const headers = { 'Content-Type': 'application/json', token: query.get('token') ?? '' }
  const answer = await fetch(api + path, { method: 'POST', headers, body: JSON.stringify(body) })
  return (await answer.json()).data
}

const Bare = {
  setup() {
    const messages = shallowRef<{ id?: unknown; text?: unknown }[]>([])
    onMounted(async () => {
      // Neither request needs the other's answer, so they run side by side.
      const [session, conversation] = await Promise.all([
        ask('session', {}),
        ask('conversations/merchant', { shopId: query.get('shopId') }),
      ])
      const { userService, messageService } = new PelkoClient({ wsUrl: session.gatewayUrl })
      await userService.login({ userId: session.pelkoUserId, password: session.token })
      const fromIds = [conversation.pelkoGroupId]
      const { data } = await messageService.queryMessages({ areGroupMessages: true, fromIds, descending: true })
      // The query asks for descending order; reversing puts the oldest message at the top.
      messages.value = data.reverse()
    })
    return () => messages.value.map(({ id, text }) => h('p', { key: String(id), class: 'message' }, String(text)))
  },
}
createApp(Bare).mount('#app')
