import { random } from '@/host/clock'
import { tabStorage } from '@/host/frame/kit'
import { DRAFTS_KEY, UNSENT_KEY, unsentEra } from '@/shared/chat/unsentKeys'
import type { PelkoManager } from '../gateway/PelkoManager'
import { toUnsent, type Outbox, type Unsent } from './outbox'
import type { createSending } from './sending'
import { withMember } from './state'

/** What the buyer leaves behind in one conversation when the page goes. */
interface Leftover {
  buyerId: string
  conversationId: string
  messages: Unsent[]
  /** ids of messages that are known to be none of these */
  matched: string[]
  /** What was no message yet, by name: its file is gone with the page. */
  unmade: string[]
}
interface Stored extends Leftover {
  /** Several chats may lie over each other in one tab. */
  page: string
}

function read(): Stored[] {
  const dates = ['sentAt', 'deliveryDate']
  const revive = (key: string, value: unknown) => (dates.includes(key) ? new Date(String(value)) : value)
  return JSON.parse(tabStorage.get(UNSENT_KEY) ?? '[]', revive)
}

function write(leftovers: readonly Stored[]): void {
  if (leftovers.length) tabStorage.set(UNSENT_KEY, JSON.stringify(leftovers))
  else tabStorage.remove(UNSENT_KEY)
}

const readDrafts = (): Record<string, string> => JSON.parse(tabStorage.get(DRAFTS_KEY) ?? '{}')

interface Parts {
  manager: PelkoManager
  outbox: Outbox
  sending: ReturnType<typeof createSending>
}

/** Keeps in the tab what was not sent, until the buyer is back in its conversation. */
export function createUnsent({ manager, outbox, sending }: Parts) {
  const page = String(random())
  const era = unsentEra()
  /** Names of what had no message yet when its page went, by conversation */
  const lost = new Map<string, string[]>()
  let buyerId = ''
  const draftName = (conversationId: string) => {
    buyerId = manager.userId || buyerId
    return `${buyerId} ${conversationId}`
  }

  function leftoverOf(conversationId: string): Leftover {
    const messages = outbox.of(conversationId).map(toUnsent)
    const uploads = sending.unmade().filter((one) => one.conversationId === conversationId)
    const unmade = [...(lost.get(conversationId) ?? []), ...uploads.map(({ name }) => name)]
    const matched = messages.length ? outbox.matchedIds() : []
    return { buyerId, conversationId, messages, matched, unmade }
  }

  /** In place of what this page has left before. */
  function leave(leftovers: readonly Leftover[]): void {
    if (unsentEra() !== era) return
    const stored = read()
    const others = stored.filter((one) => one.page !== page)
    if (leftovers.length || others.length < stored.length) {
      write([...others, ...leftovers.map((one) => ({ ...one, page }))])
    }
  }

  return {
    draftOf: (conversationId: string): string => readDrafts()[draftName(conversationId)] ?? '',
    keepDraft(conversationId: string, text: string): void {
      if (unsentEra() !== era) return
      const drafts = withMember(readDrafts(), draftName(conversationId), text.trim() ? text : undefined)
      tabStorage.set(DRAFTS_KEY, JSON.stringify(drafts))
    },
    /** Each is told once. */
    takeLost(conversationId: string): string[] {
      const names = lost.get(conversationId) ?? []
      lost.delete(conversationId)
      return names
    },

    /** The page goes, and may never be back. */
    keep(): void {
      buyerId = manager.userId || buyerId
      const places = [...outbox.all(), ...sending.unmade()].map(({ conversationId }) => conversationId)
      leave([...new Set([...places, ...lost.keys()])].map(leftoverOf))
    },
    /** The page is back as it was: it still has all in hand. */
    takeBack: (): void => leave([]),

    restore(conversationId: string): void {
      buyerId = manager.userId || buyerId
      const stored = read()
      const taken = stored.filter(
        (one) => one.buyerId === buyerId && one.conversationId === conversationId && one.page !== page,
      )
      if (!taken.length) return
      write(stored.filter((one) => !taken.includes(one)))
      taken.forEach(({ matched }) => outbox.noteMatched(matched))
      sending.takeUp(
        conversationId,
        taken.flatMap(({ messages }) => messages),
      )
      const unmade = taken.flatMap((one) => one.unmade)
      if (unmade.length) lost.set(conversationId, [...(lost.get(conversationId) ?? []), ...unmade])
    },
    clear: (): void => lost.clear(),
  }
}
