import { getItem, removeItem, setItem } from '@/host/storage'

/** Values keep their type here, and a full or blocked storage never reaches the page that records an event. */

function quietly<T>(action: () => T): T | undefined {
  try {
    return action()
  } catch {
    return undefined
  }
}

export const load = (key: string): unknown => quietly(() => getItem(key))
export const save = (key: string, value: unknown): void => quietly(() => setItem(key, value))
export const remove = (key: string): void => quietly(() => removeItem(key))
