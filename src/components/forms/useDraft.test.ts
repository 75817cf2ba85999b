import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { clearSession } from '@/base/login/clearSession'
import { removeStorage } from '@/base/storage'
import { LAST_BUYER_KEY } from '@/base/storageKeys'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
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
