/*
 * Runs the store of unanswered records on in-memory phone and tab storage, for the buyers 7 and 8.
 * Each call of `openApp` builds a fresh store over the same two storages, so it stands for a
 * restart or for a second tab. What one store has written is then read through itself or through
 * another.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { clearSession } from '@/base/login/clearSession'
import { useSessionStore } from '@/base/login/session'
import { memoryStorage, replaceHost } from '@/host/testing'
import { unansweredRecords } from './unanswered'

interface Sent {
  id: string
  at: number
}
const openApp = () => unansweredRecords<Sent>({ key: 'sent', idOf: ({ id = '' }) => id, most: 3 })
const logIn = (userId: string) => {
  useSessionStore().keepToken(`token of ${userId}`)
  useSessionStore().keepUser({ userId, userType: 2, username: '' })
}
const idsOf = (records: ReturnType<typeof openApp>) => records.all().map(({ id }) => id)

/**
 * While true, the phone's storage refuses to write; reading it, and the tab's storage, go on
 * working.
 */
let isFull: boolean
beforeEach(() => {
  isFull = false
  const storage = memoryStorage()
  const tab = memoryStorage()
  replaceHost({
    log: { log: () => {} },
    kit: {
      tabStorage: {
        get: (key) => (tab.content.get(key) as string | undefined) ?? null,
        set: tab.setItem,
        remove: tab.removeItem,
      },
    },
    storage: {
      ...storage,
      setItem(key, value) {
        if (isFull) throw new Error('full')
        storage.setItem(key, value)
      },
    },
  })
  setActivePinia(createPinia())
  logIn('7')
})

test('a record outlives the app and the login, and no other buyer sees it', () => {
  const records = openApp()
  records.keep({ id: 'a', at: 1 })
  clearSession('logout')
  logIn('8')
  expect(idsOf(records)).toEqual([])
  records.keep({ id: 'b', at: 2 })
  // The owner comes from the stored record, not from the login: 'a' is renewed to 3 but stays with
  // buyer 7.
  records.keep({ id: 'a', at: 3 }) // a late answer to the first one's page
  expect(idsOf(records)).toEqual(['b'])
  logIn('7')
  expect(openApp().all()).toMatchObject([{ id: 'a', at: 3 }])
})

test('a full storage hides nothing: what it still holds is older than what the app knows', () => {
  const records = openApp()
  for (const id of ['a', 'b', 'c']) records.keep({ id, at: 1 })
  isFull = true
  // With `most` at 3, 'd' pushes out 'a'. The phone still holds a, b and c; the nulls noted for
  // 'a' and 'b' hide them, and a new store reads those from the tab.
  records.keep({ id: 'd', at: 2 })
  records.forget('b')
  expect([idsOf(records), idsOf(openApp())]).toEqual([
    ['d', 'c'],
    ['d', 'c'],
  ])
  isFull = false
  // This write succeeds, so the changes that waited in the tab reach the phone with it.
  records.keep({ id: 'e', at: 3 })
  expect([idsOf(records), idsOf(openApp())]).toEqual([
    ['e', 'd', 'c'],
    ['e', 'd', 'c'],
  ])
})

test('tabs know of each other', () => {
  const [here, there] = [openApp(), openApp()]
  here.keep({ id: 'a', at: 1 })
  there.keep({ id: 'b', at: 1 })
  there.forget('a')
  expect(idsOf(here)).toEqual(['b'])
})
