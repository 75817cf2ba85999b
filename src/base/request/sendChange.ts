import { shallowReactive } from 'vue'
import { sameAccount } from '@/base/lateAnswers'
import { isHandledAuthError } from '@/base/login/authError'
import { readSession } from '@/base/login/session'
import { toText } from '@/base/values'
import { steadyNow } from '@/host/clock'
import { lookInTime, untilShown } from './behind'
import { DroppedError, isSilent } from './droppedError'
import { UnansweredError, UnknownEndError } from './request'

export interface Change<T = unknown> {
  /** names the record: its changes go out one after the other */
  of: string
  /** Tells what becomes of it from other changes: the action, the new content. The same one is sent once at a time. */
  to: string
  /** The record as it is now, where the change is sent with all its other fields. Can't it be read, nothing is sent. */
  read?: () => Promise<T>
  send: (present: T) => Promise<unknown>
  /**
   * Whether the server's records show the change; it writes nothing. Asked after each sending, until they do or all of
   * them must know it. It fails where they can't tell, say when only the first page of a long list could be read: after a
   * lost answer the buyer then hears that the end is unknown. Without `present` it is about an earlier try, since `read`
   * has failed for this one.
   */
  isDone: (present?: T) => Promise<boolean>
}

const running = shallowReactive(new Map<string, { to: string; end: Promise<void> }>())
const keyOf = (of: string) => `${toText(readSession().userInfo?.userId)} ${of}`

/**
 * Whether a change of the record is on its way, perhaps from a page that the buyer has left: another page that shows it
 * offers no second one before he has heard of the first.
 */
export const isChanging = (of: string): boolean => running.has(keyOf(of))

/** Changes without an answer, with the moment when it was lost: the server may have carried them out. */
const unanswered = new Map<string, number>()

async function send<T>(record: string, { to, read, send, isDone }: Change<T>): Promise<void> {
  const isSameAccount = sameAccount()
  let isSent = false
  let present: T | undefined
  const tryOf = (content: string) => `${record} ${content}`
  /** What `read` has put together, with another phone's changes, stands in the form by now: the next try is to that. */
  const tries = () => [to, JSON.stringify(present) ?? to].map(tryOf)
  const look = () => {
    if (!isSameAccount()) throw new DroppedError()
    return isDone(present)
  }
  try {
    present = await read?.()
    isSent = true
    await send(present as T)
    await untilShown(async () => look())
  } catch (failure) {
    const isLost = failure instanceof UnansweredError
    if (isLost && isSent) for (const one of tries()) unanswered.set(one, steadyNow())
    // the first answer was lost, the buyer taps again, and the server refuses: "already cancelled"
    const lostAt = isHandledAuthError(failure) ? undefined : unanswered.get(tryOf(to))
    const isSeen =
      lostAt !== undefined &&
      (await lookInTime(async () => look(), Boolean, steadyNow() - lostAt).catch(() => undefined))
    if (!isSameAccount()) throw new DroppedError()
    if (!isSeen) throw isSeen === undefined ? new UnknownEndError() : failure
  }
  for (const one of tries()) unanswered.delete(one)
  if (!isSameAccount()) throw new DroppedError()
}

/**
 * The page should load its record again: the change was refused, perhaps because another phone was faster, or nobody
 * knows what became of it.
 */
export const mayHaveMoved = (failure: unknown): boolean =>
  !isSilent(failure) && (!(failure instanceof UnansweredError) || failure instanceof UnknownEndError)

/**
 * Changes or deletes a record of the server. After a lost answer its records say whether that was done; where they can't,
 * the end is unknown. The next try sends the same again, which does no harm.
 */
export async function sendChange<T>(change: Change<T>): Promise<void> {
  const record = keyOf(change.of)
  const present = running.get(record)
  if (present?.to === change.to) return present.end
  const isSameAccount = sameAccount()
  const end = (present?.end ?? Promise.resolve())
    .catch(() => {})
    .then(() => {
      if (!isSameAccount()) throw new DroppedError()
      return send(record, change)
    })
    .finally(() => {
      if (running.get(record)?.end === end) running.delete(record)
    })
  running.set(record, { to: change.to, end })
  return end
}
