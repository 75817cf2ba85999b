/*
 * Checks that stored values survive a restart, which is played by loading the storage module anew
 * over a Map that takes the place of the phone's preferences. The Map outlives the module, so a
 * second start can know only what the first one has written through to it.
 */
import { beforeEach, expect, test, vi } from 'vitest'

/**
 * vi.mock calls move above the imports, so what their factories use has to move up with them.
 */
const phone = vi.hoisted(() => new Map<string, string>())

vi.mock('./phone', () => ({ onPhone: true }))
vi.mock('@capacitor/preferences', () => ({
  Preferences: {
    keys: async () => ({ keys: [...phone.keys()] }),
    get: async ({ key }: { key: string }) => ({ value: phone.get(key) ?? null }),
    set: async ({ key, value }: { key: string; value: string }) => void phone.set(key, value),
    remove: async ({ key }: { key: string }) => void phone.delete(key),
  },
}))

async function startApp() {
  vi.resetModules()
  const storage = await import('./storage')
  await storage.prepareStorage()
  return storage
}

beforeEach(() => phone.clear())

test('a value comes back after a restart with the type it was stored with', async () => {
  const values = ['true', true, '12', 12, '', '{"a":1}', { a: [1, '2'] }, [], false, null]
  const before = await startApp()
  values.forEach((value, i) => before.setItem(`key${i}`, value))
  const after = await startApp()
  expect(values.map((_, i) => after.getItem(`key${i}`))).toEqual(values)
  expect(after.keys()).toContain('key4') // the empty text is there, unlike an absent key
  expect(after.getItem('absent')).toBe('')
})

test('what was removed stays away, and a read value can be changed without changing the store', async () => {
  const before = await startApp()
  before.setItem('cart', { ids: ['1'] })
  before.setItem('token', 'secret')
  before.removeItem('token')
  const read = before.getItem('cart')
  // Were the store to hand out its own object, `before` would answer with empty ids below.
  if (read instanceof Object) Object.assign(read, { ids: [] })
  const after = await startApp()
  expect(after.keys()).toEqual(['cart'])
  expect([before, after].map((storage) => storage.getItem('cart'))).toEqual([{ ids: ['1'] }, { ids: ['1'] }])
})
