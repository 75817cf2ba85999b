import { shallowRef, type ShallowRef } from 'vue'
import { pages } from '@/host/pages'

interface PageStateEntry {
  state: ShallowRef<unknown>
  initialValue: unknown
}

const pageStateRegistry = new Map<string, PageStateEntry>()

/** Lists and plain records are copied through, anything else is taken as it is. */
export function deepCopy<T>(value: T): T {
  if (Array.isArray(value)) return value.map(deepCopy) as T
  if (value === null || typeof value !== 'object' || Object.getPrototypeOf(value) !== Object.prototype) return value
  return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, deepCopy(member)])) as T
}

/**
 * State that outlives its page: the next page with this key finds it again. Replace its value; a change inside the
 * value is not seen. `initialValue` counts for the first caller only.
 */
export function usePageState<T>(key: string, initialValue: T): ShallowRef<T> {
  let entry = pageStateRegistry.get(key)
  if (!entry) {
    entry = { state: shallowRef(deepCopy(initialValue)), initialValue: deepCopy(initialValue) }
    pageStateRegistry.set(key, entry)
  }
  return entry.state as ShallowRef<T>
}

/** In the setup of a page: whether another one like it lies open below, which still shows what both keep. */
export function isStateInUse(): boolean {
  const [own, ...below] = pages().reverse()
  return below.some(({ route }) => route === own?.route)
}

/** A page that still shows the state sees its first value again; the next page starts with a state of its own. */
export function resetPageState(key: string): void {
  const entry = pageStateRegistry.get(key)
  if (!entry) return
  entry.state.value = deepCopy(entry.initialValue)
  pageStateRegistry.delete(key)
}

/** An empty prefix resets every page's state. */
export function resetPageStatePrefix(prefix: string): void {
  for (const key of [...pageStateRegistry.keys()]) {
    if (key.startsWith(prefix)) resetPageState(key)
  }
}
