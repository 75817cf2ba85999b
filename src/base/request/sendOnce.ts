import { forgetWithLogin } from '@/base/login/buyerMemory'
import { UnansweredError } from './request'

export interface Sending<T> {
  send: () => Promise<T>
  /** Looks in the server's records for what an earlier `send` may have made; undefined when it is not there. */
  find: () => Promise<T | undefined>
}

const running = new Map<string, Promise<unknown>>()
/** Sent, and nobody knows what became of it. */
const unanswered = new Set<string>()
forgetWithLogin(() => {
  running.clear()
  unanswered.clear()
})

async function send<T>(key: string, sending: Sending<T>): Promise<T> {
  if (unanswered.has(key)) {
    const made = await sending.find() // a failing look sends nothing: the first one may have arrived
    unanswered.delete(key)
    if (made !== undefined) return made
  }
  try {
    return await sending.send()
  } catch (failure) {
    if (!(failure instanceof UnansweredError)) throw failure
    unanswered.add(key)
    const made = await sending.find().catch(() => undefined)
    if (made === undefined) throw failure // the server may still be at it: the next try looks again
    unanswered.delete(key)
    return made
  }
}

/**
 * Sends one intention of the buyer so that it is carried out once: after a lost answer the server's records say whether
 * it was, now and before the next try. `key` names the intention ("review 17"), not the page: a page that was left and
 * opened again joins a running one.
 */
export function sendOnce<T>(key: string, sending: Sending<T>): Promise<T> {
  const present = running.get(key) as Promise<T> | undefined
  if (present) return present
  const run = send(key, sending).finally(() => {
    if (running.get(key) === run) running.delete(key)
  })
  running.set(key, run)
  return run
}
