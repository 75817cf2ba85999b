import { sameAccount } from '@/base/lateAnswers'
import { isHandledAuthError } from '@/base/login/authError'
import { readSession } from '@/base/login/session'
import { toText } from '@/base/values'
import { DroppedError } from './droppedError'
import { UnansweredError } from './request'

export interface Change {
  /** names the record: its changes go out one after the other */
  of: string
  /** Tells what becomes of it from other changes: the action, the new content. The same one is sent once at a time. */
  to: string
  send: () => Promise<unknown>
  /** Whether the server's records show it. Fails where they can't tell: a look proves only what it has seen. */
  isDone: () => Promise<boolean>
}

const running = new Map<string, { to: string; end: Promise<void> }>()
/** Changes without an answer: the server may have carried them out. */
const unanswered = new Set<string>()

async function send(key: string, { send, isDone }: Change): Promise<void> {
  const isSameBuyer = sameAccount()
  try {
    await send()
  } catch (failure) {
    if (failure instanceof UnansweredError) unanswered.add(key)
    // who asks for the same again is refused when the first time was heard
    const isOpen = unanswered.has(key) && !isHandledAuthError(failure)
    const isSeen = isOpen && (await isDone().catch(() => false))
    if (!isSeen) throw isSameBuyer() ? failure : new DroppedError()
  }
  unanswered.delete(key)
  if (!isSameBuyer()) throw new DroppedError()
}

/**
 * Changes or deletes a record of the server. After a lost answer its records say whether that was done; where they
 * don't, the failure is told, and the next try sends the same again, which does no harm.
 */
export async function sendChange(change: Change): Promise<void> {
  const record = `${toText(readSession().userInfo?.userId)} ${change.of}`
  const present = running.get(record)
  if (present?.to === change.to) return present.end
  const isSameBuyer = sameAccount()
  const end = (present?.end ?? Promise.resolve())
    .catch(() => {})
    .then(() => {
      if (!isSameBuyer()) throw new DroppedError()
      return send(`${record} ${change.to}`, change)
    })
    .finally(() => {
      if (running.get(record)?.end === end) running.delete(record)
    })
  running.set(record, { to: change.to, end })
  return end
}
