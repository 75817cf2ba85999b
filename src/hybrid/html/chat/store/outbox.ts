import type { ChatTransportMessage } from '../messages/message'
import { compareMessages } from '../messages/messageOrder'
import { recordBytes } from '../messages/payloadCodec'
import { isAfter, type Position } from './messageBook'

/** A message on its way from here, and what is needed to recognise it when it comes back. */
export interface Outgoing {
  clientMessageId: string
  conversationId: string
  text: string
  records: readonly Uint8Array[]
  /** the newest message that was known when it was sent: it itself must be newer */
  sentAfter?: Position
  /** The gateway's answer is late or will never come: the message may have arrived all the same. */
  isInDoubt: boolean
  /** It has arrived, as the history shows. */
  onFound: () => void
}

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

  return {
    add: (one: Outgoing): void => void outgoing.add(one),
    remove: (one: Outgoing): void => void outgoing.delete(one),

    /** The gateway has answered. */
    confirm(one: Outgoing, messageId: string): void {
      outgoing.delete(one)
      matched.add(messageId)
    },

    /** The conversations of which a message may have arrived, and nobody knows. */
    inDoubt: (): string[] => [...new Set([...outgoing].flatMap((one) => (one.isInDoubt ? one.conversationId : [])))],

    /** The client ids of the copies that these own messages of the history replace. */
    match(conversationId: string, own: readonly ChatTransportMessage[]): string[] {
      const oldestFirst = own
        .map((message) => ({ message, messageId: message.id, deliveryDate: message.deliveryDate }))
        .sort(compareMessages)
      return oldestFirst.flatMap(({ message, ...position }) => {
        if (matched.has(message.id)) return []
        const candidates = [...outgoing].filter(
          (one) => one.conversationId === conversationId && isSame(one, message) && isAfter(position, one.sentAfter),
        )
        // while the answer to one of the same words is still expected, nobody knows whose message this is
        const [found] = candidates
        if (!found || candidates.some((one) => !one.isInDoubt)) return []
        matched.add(message.id)
        outgoing.delete(found)
        found.onFound()
        return found.clientMessageId
      })
    },

    clear(): void {
      outgoing.clear()
      matched.clear()
    },
  }
}
export type Outbox = ReturnType<typeof createOutbox>
