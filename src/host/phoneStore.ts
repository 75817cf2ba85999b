import { Preferences } from '@capacitor/preferences'
import type { Store } from './storage'

/**
 * On a phone the preferences are the only store: a web view's own one may be emptied when space runs low. They are
 * read whole into memory here, since callers read without waiting; every write goes to both.
 */
export async function readPhoneStore(): Promise<Store> {
  const memory = new Map<string, string>()
  const { keys } = await Preferences.keys()
  await Promise.all(
    keys.map(async (key) => {
      const { value } = await Preferences.get({ key })
      if (value !== null) memory.set(key, value)
    }),
  )
  /** what the phone is still writing */
  const underWay = new Set<Promise<void>>()
  const write = (writing: Promise<void>) => {
    const end = writing
      .catch((failure: unknown) => console.error('[host] preferences', failure))
      .finally(() => underWay.delete(end))
    underWay.add(end)
  }
  return {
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
    written: () => Promise.all(underWay),
  }
}
