import { readSession } from '@/base/login/session'

/**
 * Most of what goes wrong here is an answer that arrives too late. These tools say in one word which answer counts.
 */

/** Newest wins: each `start()` makes the ones before it stale; the result tells whether its own answer still counts. */
export function newestWins() {
  let newest = 0
  return {
    start(): () => boolean {
      const mine = ++newest
      return () => mine === newest
    },
    /** Makes the running load stale without starting another. */
    cancel(): void {
      newest++
    },
  }
}

/** One at a time: callers that ask while a load runs share it, whatever they ask for. */
export function oneAtATime<A extends unknown[], T>(load: (...args: A) => Promise<T>): (...args: A) => Promise<T> {
  let running: Promise<T> | undefined
  return (...args) => {
    running ??= load(...args).finally(() => {
      running = undefined
    })
    return running
  }
}

/** One at a time for what `getKey` names, a place say: after it has changed nobody shares the load of before. */
export function oneAtATimeFor<T>(getKey: () => unknown, load: () => Promise<T>): () => Promise<T> {
  let running: { answer: Promise<T>; key: unknown } | undefined
  return () => {
    const key = getKey()
    if (running && running.key === key) return running.answer
    const answer = load().finally(() => {
      if (running?.answer === answer) running = undefined
    })
    running = { answer, key }
    return answer
  }
}

/** One at a time for a buyer's own records. */
export const oneAtATimeForBuyer = <T>(load: () => Promise<T>): (() => Promise<T>) =>
  oneAtATimeFor(() => readSession().token, load)

/** Same buyer: take it before asking; it says whether the login that asked is still held. */
export function sameBuyer(): () => boolean {
  const { token } = readSession()
  return () => readSession().token === token
}
