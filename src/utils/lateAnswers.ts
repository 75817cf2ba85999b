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

/** One at a time: callers that ask while a load runs share it. */
export function oneAtATime<T>(load: () => Promise<T>): () => Promise<T> {
  let running: Promise<T> | undefined
  return () => {
    running ??= load().finally(() => {
      running = undefined
    })
    return running
  }
}
