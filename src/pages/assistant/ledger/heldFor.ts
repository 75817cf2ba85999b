import { computed, shallowRef } from 'vue'

/** "waiting" for its answer, or "failed": then nothing may say that there is nothing. */
export type HeldStatus = 'waiting' | 'ready' | 'failed'

/**
 * What the server said about one thing, such as a month of a book. It is out of sight as soon as `getKey` names another,
 * so no money of another book or month is ever shown, however late an answer comes or fails.
 */
export function heldFor<T>(getKey: () => string, empty: T) {
  const held = shallowRef<{ key: string; value: T }>()
  const failed = shallowRef<{ key: string; failure: unknown }>()
  const hasFailed = () => failed.value?.key === getKey()
  const isKnown = () => held.value?.key === getKey()
  return {
    value: computed(() => (held.value && isKnown() ? held.value.value : empty)),
    status: computed<HeldStatus>(() => (isKnown() ? 'ready' : hasFailed() ? 'failed' : 'waiting')),
    /** The last try failed, whatever is left from before. */
    hasFailed: computed(hasFailed),
    /** Why. */
    failure: computed(() => (hasFailed() ? failed.value?.failure : undefined)),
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
