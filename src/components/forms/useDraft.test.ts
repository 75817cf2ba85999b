import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { nextTick } from 'vue'
import { clearSession } from '@/base/login/clearSession'
import { removeStorage } from '@/base/storage'
import { LAST_BUYER_KEY } from '@/base/storageKeys'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { installKeptForms } from './keptForms'
import { useDraft } from './useDraft'

const logIn = (userId: string) =>
  useUserStore().setSession({ token: userId, expiresAt: null, userInfo: { userId, userType: 2, username: '' } })

function openForm() {
  const { result, close } = inPage(() => useDraft({ text: '' }))
  result.resumeDraft('form')
  return { form: result.form, close }
}

beforeEach(() => {
  replaceHost({ storage: memoryStorage() })
  setActivePinia(createPinia())
})

test.each([
  ['ends, and the same buyer comes back', 'typed', () => clearSession('server-expired'), () => logIn('7')],
  ['is given up', '', () => clearSession('logout'), () => logIn('7')],
  ['is given up in another tab', '', () => removeStorage(LAST_BUYER_KEY), () => logIn('7')],
  [
    'ends, and another buyer was there before he comes back',
    '',
    () => clearSession('server-expired'),
    () => {
      logIn('8')
      logIn('7')
    },
  ],
])('the login %s: of a form there is left "%s"', (_, left, end, comeBack) => {
  logIn('7')
  const { form, close } = openForm()
  form.value.text = 'typed'
  end()
  if (useUserStore().token) clearSession('server-expired')
  close()
  comeBack()
  expect(openForm().form.value.text).toBe(left)
})

test.each([
  ['a reload', 'typed', () => {}],
  ['a reload after the way back', '', (close: () => void) => close()],
  ['a reload after a logout', '', () => clearSession('logout')],
])('after %s of a form that outlives it there is left "%s", and no trace of the rest', async (_, left, act) => {
  const tab = new Map<string, string>()
  const get = (key: string) => tab.get(key) ?? null
  const set = (key: string, text: string) => void tab.set(key, text)
  replaceHost({ kit: { tabStorage: { get, set, remove: (key) => void tab.delete(key) } } })
  installKeptForms()
  const open = () => {
    const { result, close } = inPage(() => useDraft({ text: '' }, { outlivesReload: true }))
    result.resumeDraft('form')
    return { form: result.form, close }
  }
  logIn('7')
  const { form, close } = open()
  form.value.text = 'typed'
  await nextTick()
  act(close)
  expect(tab.size).toBe(left ? 1 : 0)
  logIn('7')
  expect(open().form.value.text).toBe(left)
})

test('what was sent without an answer is no change of another phone, and a pair stays as one phone has left it', () => {
  logIn('7')
  const open = () => {
    const { result, close } = inPage(() => useDraft({ name: '', number: '', note: '' }))
    result.takeRecord({ name: 'A', number: '1', note: '' })
    result.resumeDraft('form')
    return { ...result, close }
  }
  const pair = ['name', 'number'] as const
  const first = open()
  Object.assign(first.form.value, { name: 'B', number: '2' })
  first.putUpon({ name: 'A', number: '1', note: '' }, pair)
  clearSession('server-expired')
  first.close()
  logIn('7')

  const { form, putUpon } = open()
  Object.assign(form.value, { name: 'A', number: '1', note: 'mine' })
  const wanted = putUpon({ name: 'B', number: '2', note: '' }, pair)
  expect(wanted).toEqual({ name: 'A', number: '1', note: 'mine' })
  expect(putUpon({ name: 'C', number: '2', note: 'theirs' }, pair)).toEqual({ name: 'C', number: '2', note: 'mine' })
})
