/** Which of two messages comes later. Ids are decimal texts, or placeholders until the gateway has answered. */

const digits = /^\d+$/

export function compareMessageIds(a: string, b: string): number {
  const [x, y] = digits.test(a) && digits.test(b) ? [BigInt(a), BigInt(b)] : [a, b]
  return x < y ? -1 : x > y ? 1 : 0
}

/** Any position is later than none. */
export function compareMessagePositions(dateA: Date, idA: string, dateB?: Date | null, idB?: string | null): number {
  if (!dateB) return 1
  return dateA.getTime() - dateB.getTime() || (idB ? compareMessageIds(idA, idB) : 0)
}

interface PlacedMessage {
  deliveryDate: Date
  messageId: string
}

/** Oldest first. */
export const compareMessages = (a: PlacedMessage, b: PlacedMessage): number =>
  a.deliveryDate.getTime() - b.deliveryDate.getTime() || compareMessageIds(a.messageId, b.messageId)

export function isMessageAfter(a: string, b?: string | null): boolean {
  if (!b) return true
  return digits.test(a) && digits.test(b) ? BigInt(a) > BigInt(b) : a !== b
}
