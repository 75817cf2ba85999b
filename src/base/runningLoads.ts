import { ref } from 'vue'
import { after } from '@/host/clock'

/** The part of `lateAnswers` that knows of no buyer, for pages that share nothing with the app but its tools. */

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

/**
 * Newest wins, and everybody waits for it: a load asked for while another runs starts at once, the older answer no longer
 * counts, and whoever waits for that one waits for the newest instead and shares its end.
 */
export function newestForAll<A extends unknown[]>(load: (isNewest: () => boolean, ...args: A) => Promise<void>) {
  const loads = newestWins()
  const isLoading = ref(false)
  let waiting: { end: Promise<void>; settle: (end: Promise<void> | void) => void } | undefined

  function settle(end?: Promise<void>) {
    isLoading.value = false
    waiting?.settle(end)
    waiting = undefined
  }

  return {
    isLoading,
    run(...args: A): Promise<void> {
      const isNewest = loads.start()
      isLoading.value = true
      if (!waiting) {
        let settleWaiting: (end: Promise<void> | void) => void = () => {}
        waiting = { end: new Promise<void>((resolve) => (settleWaiting = resolve)), settle: settleWaiting }
      }
      const { end } = waiting
      const running = load(isNewest, ...args)
      const done = () => isNewest() && settle(running)
      running.then(done, done)
      return end
    },
    /** Nothing that runs counts any more, and nobody waits for it. */
    cancel(): void {
      loads.cancel()
      settle()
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

/** ms that a page waits for what only helps */
export const HELP_PATIENCE = 3000

/**
 * For what only helps: a page waits some seconds for it and then goes on without. It still runs, and what comes later
 * counts where its loader keeps it.
 */
export function waitBriefly<T>(help: Promise<T>, patience = HELP_PATIENCE): Promise<T | undefined> {
  return new Promise((resolve, reject) => {
    const cancel = after(patience, () => resolve(undefined))
    help.then(resolve, reject).finally(cancel)
  })
}
