import { ref, shallowRef } from 'vue'
import { log } from '@/host/log'
import { onRenewal } from './navigation/renewal'
import { newestWins } from './runningLoads'

export interface AnswerOptions<T> {
  /** For what follows from an answer, once it stands in `value`. */
  taken?: (answer: T) => void
  /** Runs when another load fails while the former answer stands. Without one the page itself shows the `failure`. */
  tell?: (failure: unknown) => void
  /** begins the failure's line in the log */
  logText?: string
  /** the buyer's own record, on a page that shows it: renewed quietly when the server's answers were behind */
  isOwn?: boolean
}

/**
 * One thing that a page loads, and may load again. Only the newest load counts, however late the others answer. What
 * stands stays until the next answer, and so does a failure, so that a page may look at `value` first, then at `loading`
 * and at `failure` last.
 */
export function useAnswer<T, A extends unknown[] = []>(
  load: (...args: A) => Promise<T>,
  { taken, tell, logText = '[useAnswer] 加载失败:', isOwn }: AnswerOptions<T> = {},
) {
  const value = shallowRef<T>()
  const loading = ref(false)
  const failure = shallowRef<unknown>()
  const loads = newestWins()
  let asked: A | undefined

  function take(answer: T): void {
    value.value = answer
    failure.value = undefined
    taken?.(answer)
  }

  /** Answers what it has loaded; undefined when it failed, or when a newer load has taken its place. */
  async function reload(...args: A): Promise<T | undefined> {
    const isNewest = loads.start()
    asked = args
    loading.value = true
    try {
      const answer = await load(...args)
      if (!isNewest()) return undefined
      take(answer)
      return answer
    } catch (reason) {
      log('error', logText, reason)
      if (!isNewest()) return undefined
      failure.value = reason
      if (value.value !== undefined) tell?.(reason)
      return undefined
    } finally {
      if (isNewest()) loading.value = false
    }
  }

  async function renew(): Promise<void> {
    if (!asked || loading.value) return
    const isNewest = loads.start()
    try {
      const answer = await load(...asked)
      if (isNewest()) take(answer)
    } catch (reason) {
      log('warn', logText, reason)
    }
  }
  if (isOwn) onRenewal(renew)

  /** For another thing in its place: nothing stands, and no load that runs counts. */
  function reset(): void {
    loads.cancel()
    asked = undefined
    value.value = failure.value = undefined
    loading.value = false
  }

  return { value, loading, failure, reload, reset }
}
