import type { ChatMessage } from '../messages/message'

const SIZE = 40

export interface MessageBlock {
  key: number
  messages: readonly ChatMessage[]
}

/**
 * Cuts a growing list into stretches that stay the same while older messages come in above and new ones below: only a
 * stretch that has changed is drawn again.
 */
export function messageBlocks() {
  let blocks = new Map<number, MessageBlock>()
  /** The message from which stretches are counted. */
  let origin = ''

  const isSame = (one: readonly ChatMessage[], other: readonly ChatMessage[]) =>
    one.length === other.length && one.every((message, i) => message === other[i])

  return (messages: readonly ChatMessage[]): MessageBlock[] => {
    let start = messages.findIndex(({ messageId }) => messageId === origin)
    if (start < 0) {
      origin = messages[0]?.messageId ?? ''
      start = 0
    }
    const cut = new Map<number, MessageBlock>()
    const first = Math.floor(-start / SIZE)
    for (let key = first; start + key * SIZE < messages.length; key++) {
      const part = messages.slice(Math.max(0, start + key * SIZE), start + (key + 1) * SIZE)
      const known = blocks.get(key)
      cut.set(key, known && isSame(known.messages, part) ? known : { key, messages: part })
    }
    blocks = cut
    return [...cut.values()]
  }
}
