import { onPhone } from './phone'
import { seam } from './seam'

/** What the phone keeps; a browser's own store where there is no phone. */
interface Store {
  get(key: string): string | null
  set(key: string, text: string): void
  remove(key: string): void
  keys(): string[]
}

const browserStore: Store = {
  get: (key) => localStorage.getItem(key),
  set: (key, text) => localStorage.setItem(key, text),
  remove: (key) => localStorage.removeItem(key),
  keys: () => Object.keys(localStorage),
}

let store = browserStore
/** what the phone is still writing */
const underWay = new Set<Promise<void>>()

/** All that was stored will be there after a new start. */
export const storageWritten = async (): Promise<void> => void (await Promise.all(underWay))

/**
 * On a phone the preferences are the only store: a web view's own one may be emptied when space runs low. They are
 * read whole into memory here, since callers read without waiting; every write goes to both.
 */
export async function prepareStorage(): Promise<void> {
  if (!onPhone) return
  const { Preferences } = await import('@capacitor/preferences')
  const memory = new Map<string, string>()
  const { keys } = await Preferences.keys()
  await Promise.all(
    keys.map(async (key) => {
      const { value } = await Preferences.get({ key })
      if (value !== null) memory.set(key, value)
    }),
  )
  const write = (writing: Promise<void>) => {
    const end = writing
      .catch((failure: unknown) => console.error('[host] preferences', failure))
      .finally(() => underWay.delete(end))
    underWay.add(end)
  }
  store = {
    get: (key) => memory.get(key) ?? null,
    set: (key, text) => {
      memory.set(key, text)
      write(Preferences.set({ key, value: text }))
    },
    remove: (key) => {
      memory.delete(key)
      write(Preferences.remove({ key }))
    },
    keys: () => [...memory.keys()],
  }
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
