import { replaceHost, type HostFakes } from '@/host/testing'
import { CHAT_SESSION_STORAGE_KEY } from '@/shared/chat/chatSession'

/** One after the other, as tabs get it. */
function tabTurns() {
  let last = Promise.resolve()
  return async () => {
    const before = last
    let free = () => {}
    last = new Promise((resolve) => (free = resolve))
    await before
    return free
  }
}

/** The page's document, of which a test needs no more than this: what the tab keeps, and a buyer who is logged in. */
export function fakePage(kit: HostFakes['kit'] = {}) {
  const kept = new Map<string, string>([
    [CHAT_SESSION_STORAGE_KEY.token, 'a.b'],
    [CHAT_SESSION_STORAGE_KEY.context, '{"scene":"platform-support","clientPlatform":"2"}'],
  ])
  const tabStorage = {
    get: (key: string) => kept.get(key) ?? null,
    set: (key: string, value: string) => void kept.set(key, value),
    remove: (key: string) => void kept.delete(key),
  }
  const restore = replaceHost({
    kit: {
      bridge: () => undefined,
      isHidden: () => false,
      isInApp: () => true,
      takeTabTurn: tabTurns(),
      tabStorage,
      ...kit,
    },
    log: { log: () => {} },
  })
  return { kept, restore }
}

export const answered = (text: string, status = 200) => ({
  ok: status < 300,
  status,
  text: async () => text,
  bytes: async () => new Uint8Array(),
})
