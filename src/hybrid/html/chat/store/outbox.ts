import type { ChatTransportMessage } from '../messages/message'
import { compareMessages } from '../messages/messageOrder'
import { encodeMessagePayload, recordBytes } from '../messages/payloadCodec'
import { previewFor, type ChatPayload } from '../messages/payloads'
import { BEGINNING, isAfter, type Position } from './messageBook'

/** What is needed to recognise a message when it comes back, and to send it again. */
export interface Unsent {
  clientMessageId: string
  conversationId: string
  payload: ChatPayload
  sentAt: Date
  /** the newest message that was known when it was sent: it itself must be newer */
  sentAfter?: Position
}

/** A message that is on its way from here, or did not get there. */
export interface Outgoing extends Unsent {
  text: string
  records: readonly Uint8Array[]
  /**
   * "waiting": it can't have arrived, since it never went out or was refused; "out": its answer is expected; "doubt": the
   * answer is late or will never come, and the message may have arrived all the same.
   */
  fate: 'waiting' | 'out' | 'doubt'
  /** A load has gone back to its time without finding it. */
  isSought?: boolean
  /** The next look that doesn't find it is the last that the buyer waits for. */
  isOverdue?: boolean
  /** It has arrived, as its answer or the history shows. */
  onFound: () => void
  /** Nobody has seen it arrive: it counts as failed, until it is found after all. */
  onMissing: () => void
}

export const toOutgoing = (unsent: Unsent, on: Pick<Outgoing, 'fate' | 'onFound' | 'onMissing'>): Outgoing => ({
  ...unsent,
  ...on,
  text: previewFor(unsent.payload),
  records: encodeMessagePayload(unsent.payload),
})

export const toUnsent = ({ clientMessageId, conversationId, payload, sentAt, sentAfter }: Outgoing): Unsent => ({
  clientMessageId,
  conversationId,
  payload,
  sentAt,
  sentAfter,
})

function isSameRecord(one: Uint8Array, other: unknown): boolean {
  const bytes = recordBytes(other)
  return bytes?.length === one.length && one.every((byte, i) => byte === bytes[i])
}

const isSame = (one: Outgoing, { text, records }: ChatTransportMessage) =>
  one.text === text &&
  one.records.length === records.length &&
  one.records.every((record, i) => isSameRecord(record, records[i]))

/** Finds in the history what was sent from here and never answered, so that it stands there once, as sent. */
export function createOutbox() {
  const outgoing = new Set<Outgoing>()
  /** Ids whose local copy is known: they are no other copy's. */
  const matched = new Set<string>()

  const of = (conversationId: string) => [...outgoing].filter((one) => one.conversationId === conversationId)
  /** Those that may have arrived, and nobody knows. */
  const inDoubt = () => [...outgoing].filter(({ fate }) => fate === 'doubt')

  return {
    all: (): Outgoing[] => [...outgoing],
    of,
    inDoubt,
    add: (one: Outgoing): void => void outgoing.add(one),
    remove: (one: Outgoing): void => void outgoing.delete(one),
    has: (one: Outgoing): boolean => outgoing.has(one),

    /** The gateway has answered. */
    confirm(one: Outgoing, messageId: string): void {
      outgoing.delete(one)
      matched.add(messageId)
      one.onFound()
    },

    /** The client ids of the copies that these own messages of the history replace. */
    match(conversationId: string, own: readonly ChatTransportMessage[]): string[] {
      const oldestFirst = own
        .map((message) => ({ message, messageId: message.id, deliveryDate: message.deliveryDate }))
        .sort(compareMessages)
      return oldestFirst.flatMap(({ message, ...position }) => {
        if (matched.has(message.id)) return []
        const candidates = of(conversationId).filter(
          (one) => one.fate !== 'waiting' && isSame(one, message) && isAfter(position, one.sentAfter),
        )
        // while the answer to one of the same words is still expected, nobody knows whose message this is
        const [found] = candidates
        if (!found || candidates.some(({ fate }) => fate === 'out')) return []
        matched.add(message.id)
        outgoing.delete(found)
        found.onFound()
        return found.clientMessageId
      })
    },

    /** How far back a load has to go to find those in doubt, and what to say when it has been there. */
    search(conversationId: string): { since?: Position; end: () => void } {
      const sought = of(conversationId).filter(({ fate, isSought }) => fate === 'doubt' && !isSought)
      const [since] = sought
        .map(({ sentAfter = BEGINNING }) => sentAfter)
        .sort((one, other) => (isAfter(one, other) ? 1 : -1))
      return { since, end: () => sought.forEach((one) => (one.isSought = true)) }
    },

    /** After a look for them: the buyer has waited long enough for those that are overdue. */
    giveUp(sought: readonly Outgoing[]): void {
      for (const one of sought) {
        if (!one.isOverdue || !outgoing.has(one)) continue
        one.isOverdue = false
        one.onMissing()
      }
    },

    /** Ids of messages that are known to be no copy of what is still in doubt. */
    matchedIds: (): string[] => [...matched],
    noteMatched: (ids: readonly string[]): void => ids.forEach((id) => matched.add(id)),

    clear(): void {
      outgoing.clear()
      matched.clear()
    },
  }
}
export type Outbox = ReturnType<typeof createOutbox>
