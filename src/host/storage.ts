import { fetchQuietly } from './fetchQuietly'
import { onPhone } from './phone'
import { seam } from './seam'

/** What the phone keeps; a browser's own store where there is no phone. */
export interface Store {
  get(key: string): string | null
  set(key: string, text: string): void
  remove(key: string): void
  keys(): string[]
  /** ends when all that was stored will be there after a new start */
  written?(): Promise<unknown>
}

const browserStore: Store = {
  get: (key) => localStorage.getItem(key),
  set: (key, text) => localStorage.setItem(key, text),
  remove: (key) => localStorage.removeItem(key),
  keys: () => Object.keys(localStorage),
}

let store = browserStore

/** All that was stored will be there after a new start. */
export const storageWritten = async (): Promise<void> => void (await store.written?.())

export async function prepareStorage(): Promise<void> {
  if (onPhone) store = await (await fetchQuietly(() => import('./phoneStore'))).readPhoneStore()
}

/** Another tab of this browser has changed what is kept; null: everything. A phone has no tabs. */
export const onStorageChange = seam('storage.onStorageChange', (fn: (key: string | null) => void): (() => void) => {
  if (store !== browserStore) return () => {}
  const tell = (event: StorageEvent) => {
    if (event.storageArea === localStorage) fn(event.key)
  }
  window.addEventListener('storage', tell)
  return () => window.removeEventListener('storage', tell)
})

/**
 * For a key that only one tab may keep: runs `then` when no other open tab has it, and holds it until this one closes.
 * A phone has no tabs, so there it runs at once.
 */
export const claimKey = seam('storage.claimKey', (key: string, then: () => void): void => {
  const locks = store === browserStore ? navigator.locks : undefined // old browsers have none
  if (!locks) return then()
  void locks.request(`storage:${key}`, () => {
    then()
    return new Promise(() => {})
  })
})

/** The value with the type it was stored with; "" when there is none. Throws when storage is blocked. */
export const getItem = seam('storage.getItem', (key: string): unknown => {
  const text = store.get(key)
  if (text === null) return ''
  try {
    return JSON.parse(text)
  } catch {
    return text // written by something else than this module
  }
})

export const setItem = seam('storage.setItem', (key: string, value: unknown): void => {
  store.set(key, JSON.stringify(value) ?? '""')
})

export const removeItem = seam('storage.removeItem', (key: string): void => store.remove(key))

export const keys = seam('storage.keys', (): string[] => store.keys())

export const usedKB = seam('storage.usedKB', (): number => {
  // two bytes for each character, as the engines count
  const characters = store.keys().reduce((sum, key) => sum + key.length + (store.get(key)?.length ?? 0), 0)
  return Math.ceil((characters * 2) / 1024)
})
