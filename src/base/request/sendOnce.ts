import { readSession } from '@/base/login/session'
import { toText } from '@/base/values'
import { UnansweredError } from './request'

export interface Sending<T> {
  send: () => Promise<T>
  /** Looks in the server's records for what an earlier `send` may have made; undefined when it is not there. */
  find: () => Promise<T | undefined>
}

// Both outlive the login: the buyer whose login has ended comes back to the same form. Their keys name the buyer.
const running = new Map<string, Promise<unknown>>()
/** Sent, and nobody knows what became of it. The look that belongs to it knows what was there before. */
const unanswered = new Map<string, () => Promise<unknown>>()

async function send<T>(key: string, sending: Sending<T>): Promise<T> {
  const find = unanswered.get(key)
  if (find) {
    const made = await find() // a failing look sends nothing: the first one may have arrived
    unanswered.delete(key)
    if (made !== undefined) return made as T
  }
  try {
    return await sending.send()
  } catch (failure) {
    if (!(failure instanceof UnansweredError)) throw failure
    unanswered.set(key, sending.find)
    const made = await sending.find().catch(() => undefined)
    if (made === undefined) throw failure // the server may still be at it: the next try looks again
    unanswered.delete(key)
    return made
  }
}

/**
 * Sends one intention of the buyer so that it is carried out once: after a lost answer the server's records say whether
 * it was, now and before the next try. `intention` is a name for it ("review 17"), not for the page: a page that was
 * left and opened again joins a running one.
 */
export function sendOnce<T>(intention: string, sending: Sending<T>): Promise<T> {
  const key = `${toText(readSession().userInfo?.userId)} ${intention}`
  const present = running.get(key) as Promise<T> | undefined
  if (present) return present
  const run = send(key, sending).finally(() => {
    if (running.get(key) === run) running.delete(key)
  })
  running.set(key, run)
  return run
}
