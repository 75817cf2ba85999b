import { shallowRef } from 'vue'

/** "waiting" for its answer, or "failed": then nothing may say that there is nothing. */
export type HeldStatus = 'waiting' | 'ready' | 'failed'

/**
 * What the server said about one thing, such as a month of a book. It is out of sight as soon as `getKey` names another,
 * so no money of another book or month is ever shown, however late an answer comes or fails. Hand it on whole: taken out
 * of it, `value`, `status` and `failure` would follow nothing any more.
 */
export function heldFor<T>(getKey: () => string, empty: T) {
  const held = shallowRef<{ key: string; value: T }>()
  const failed = shallowRef<{ key: string; failure: unknown }>()
  const known = () => (held.value?.key === getKey() ? held.value : undefined)
  const lastFailure = () => (failed.value?.key === getKey() ? failed.value : undefined)
  return {
    get value(): T {
      return (known() ?? { value: empty }).value
    },
    get status(): HeldStatus {
      return known() ? 'ready' : lastFailure() ? 'failed' : 'waiting'
    },
    /** The last try failed, whatever is left from before. */
    get hasFailed(): boolean {
      return lastFailure() !== undefined
    },
    /** Why. */
    get failure(): unknown {
      return lastFailure()?.failure
    },
    /** A new try begins: the failure before it is forgotten. */
    begin(): void {
      failed.value = undefined
    },
    /** Takes what was asked about `key`, if that still is what is shown. */
    take(key: string, value: T): void {
      if (key === getKey()) held.value = { key, value }
    },
    fail(key: string, failure: unknown): void {
      failed.value = { key, failure }
    },
    forget(): void {
      held.value = failed.value = undefined
    },
  }
}
export type Held<T> = ReturnType<typeof heldFor<T>>
