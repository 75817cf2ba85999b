/*
 * Checks when the chat's leftovers in the tab survive and when they go. A map stands in for the
 * tab storage, and logins and session endings run through the real user store and clearSession, so
 * that the callback given to forgetForNextBuyer is what empties it.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, it } from 'vitest'
import { clearSession } from '@/base/login/clearSession'
import { memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { CHAT_SESSION_STORAGE_KEY } from './chatSession'
import { UNSENT_KEY, unsentEra } from './unsentKeys'
import { installUnsentMessages } from './unsentMessages'

it('keeps what the chat left for the same buyer, over a login that has run out', () => {
  const tab = new Map<string, string>()
  replaceHost({
    storage: memoryStorage(),
    kit: {
      tabStorage: {
        get: (key) => tab.get(key) ?? null,
        set: (key, text) => void tab.set(key, text),
        remove: (key) => void tab.delete(key),
      },
    },
  })
  setActivePinia(createPinia())
  installUnsentMessages()
  const logIn = (userId: string) =>
    useUserStore().setSession({ token: userId, expiresAt: null, userInfo: { userId, userType: 2, username: userId } })
  /** Whether it is gone after this; then a chat that is still open has to notice. */
  const isGoneAfter = (act: () => void) => {
    tab.set(UNSENT_KEY, '[]')
    tab.set(CHAT_SESSION_STORAGE_KEY.token, 'a.b')
    const era = unsentEra()
    act()
    // forgetUnsent writes a new random era, so the era stays equal exactly when the unsent texts
    // stay.
    expect(unsentEra() === era).toBe(tab.has(UNSENT_KEY))
    expect(tab.has(CHAT_SESSION_STORAGE_KEY.token)).toBe(tab.has(UNSENT_KEY))
    return !tab.has(UNSENT_KEY)
  }
  logIn('7')
  // The order counts: buyer 7 expires and returns, then 8 takes over and logs out. Each step
  // refills the tab first.
  expect([
    isGoneAfter(() => clearSession('server-expired')),
    isGoneAfter(() => logIn('7')),
    isGoneAfter(() => logIn('8')),
    isGoneAfter(() => clearSession('logout')),
  ]).toEqual([false, false, true, true])
})
