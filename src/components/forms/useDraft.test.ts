/*
 * Runs drafts through ended logins, reloads and changes from another phone, and checks what a form
 * shows when it is opened again. The first tests keep the app running, so a draft passes from one
 * page to the next in memory. The reload test replaces the store and reads the tab storage anew.
 * The last ones call `takeRecord` and `putUpon` with records that differ from those the form was
 * filled with.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { shallowRef } from 'vue'
import { clearSession } from '@/base/login/clearSession'
import { useWish } from '@/base/request/wish'
import { removeStorage } from '@/base/storage'
import { LAST_BUYER_KEY } from '@/base/storageKeys'
import { nextTurn } from '@/host/clock'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { installKeptForms } from './keptForms'
import { useDraft } from './useDraft'

/**
 * Gives the draft's watcher its turn: it runs after the change, not within it, and only then is
 * the draft written.
 */
const settle = () => new Promise<void>(nextTurn)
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
      // The stay of buyer 8 is all that differs from the first row, where the same return finds
      // the draft.
      logIn('8')
      logIn('7')
    },
  ],
])('the login %s: of a form there is left "%s"', (_, left, end, comeBack) => {
  logIn('7')
  const { form, close } = openForm()
  form.value.text = 'typed'
  end()
  // Where `end` has left the token in place, the login ends now. A page that closes with a valid
  // session counts as left by the buyer himself, and its draft would go in every case.
  if (useUserStore().token) clearSession('server-expired')
  close()
  comeBack()
  expect(openForm().form.value.text).toBe(left)
})

test.each([
  ['a reload', 'typed', () => {}],
  ['a reload after the way back', '', (close: () => void) => close()],
  ['a reload after a logout', '', () => clearSession('logout')],
  ['a reload after a logout in another tab', '', () => void replaceHost({ storage: memoryStorage() })],
  ['a reload on the next day', '', () => void replaceHost({ clock: { now: () => Date.now() + 86_400_000 } })],
])('after %s of a form there is left "%s", and no trace of the rest', async (_, left, act) => {
  // The outer call gets the undo of this replacement, so the clock that one row sets a day ahead
  // does not reach later tests. That row moves it by the full 86,400,000 ms, and a draft has to be
  // younger than that to be found.
  onTestFinished(replaceHost({ clock: { now: () => Date.now() } }))
  const tab = new Map<string, string>()
  const get = (key: string) => tab.get(key) ?? null
  const set = (key: string, text: string) => void tab.set(key, text)
  replaceHost({ kit: { tabStorage: { get, set, remove: (key) => void tab.delete(key) } } })
  installKeptForms()
  const open = () => {
    const imageItems = shallowRef<string[]>([])
    const wish = useWish<string, object>({
      // This never settles, so the wish is still held when the page is reloaded and has to come
      // back with the draft.
      send: () => new Promise(() => {}),
      list: () => Promise.resolve([]),
      idOf: () => '',
      holds: () => false,
      correct: () => Promise.resolve(),
      page: { isOnTop: () => true },
    })
    const unfinished = shallowRef(0)
    const restoreImages = (items: string[]) => void (imageItems.value = items)
    const pictures = [{ imageItems, unfinished, uploading: shallowRef(false), restoreImages }]
    const { result, close } = inPage(() => useDraft({ text: '' }, { pictures, wish }))
    result.resumeDraft('form')
    return { form: result.form, imageItems, unfinished, wish, close }
  }
  logIn('7')
  const said: string[] = []
  replaceHost({ ui: { toast: ({ title }) => void said.push(title) } })
  const { form, imageItems, unfinished, wish, close } = open()
  form.value.text = 'typed'
  await settle()
  imageItems.value = ['photo']
  // Two pictures on their way cannot be kept, only their number; it returns as the 2 in the toast.
  unfinished.value = 2
  await settle()
  void wish.make('sent')
  await settle()
  act(close)
  await settle()
  // Stands for the reload: a new store without a login, and the drafts in memory replaced by what
  // the tab storage still holds.
  setActivePinia(createPinia())
  installKeptForms()
  // Checked before the login: a draft that has no claim any more has to be gone from the storage
  // itself, not merely hidden from the form. An empty set of drafts removes its key, hence 0.
  expect(tab.size).toBe(left ? 1 : 0)
  logIn('7')
  const again = open()
  expect([again.form.value.text, again.imageItems.value]).toEqual([left, left ? ['photo'] : []])
  expect(said).toEqual(left ? ['2张图片未上传，请重新选择'] : [])
  expect(again.wish.held()).toEqual(left ? { tries: [{ sent: 'sent', sentAt: expect.any(Number) }] } : undefined)
})

test('what was sent without an answer is no change of another phone, and a pair stays as one phone has left it', () => {
  logIn('7')
  const open = () => {
    const { result, close } = inPage(() => useDraft({ name: '', number: '', note: '' }, { unit: ['name', 'number'] }))
    result.takeRecord({ name: 'A', number: '1', note: '' })
    result.resumeDraft('form')
    return { ...result, close }
  }
  const first = open()
  Object.assign(first.form.value, { name: 'B', number: '2' })
  // Nothing has changed elsewhere yet, so this only notes B and 2 as sent. With `isUnheard` set,
  // that note outlives the closed page.
  first.putUpon({ name: 'A', number: '1', note: '' })
  first.isUnheard.value = true
  clearSession('server-expired')
  first.close()
  logIn('7')

  const { form, putUpon, isUnheard } = open()
  expect(isUnheard.value).toBe(true)
  // Typing A and 1 again makes both fields equal to the record the form was filled with, so only
  // the note counts as changed here.
  Object.assign(form.value, { name: 'A', number: '1', note: 'mine' })
  // B and 2 differ from the record but match what was sent before, so they are this phone's own
  // change arriving late and do not replace A and 1.
  const wanted = putUpon({ name: 'B', number: '2', note: '' })
  expect(wanted).toEqual({ name: 'A', number: '1', note: 'mine' })
  // C was never known here, so it comes from another phone. The number 2 was known, yet it comes
  // along because the pair moves as one; otherwise C would stand beside 1. The note was changed on
  // both sides, and the one typed here wins.
  expect(putUpon({ name: 'C', number: '2', note: 'theirs' })).toEqual({ name: 'C', number: '2', note: 'mine' })
})

test.each(['before', 'after'])(
  'a draft taken up %s the record comes stays whole over the change of another phone',
  (order) => {
    logIn('7')
    const open = (record: { name: string; number: string }) => {
      const { result, close } = inPage(() => useDraft({ name: '', number: '' }, { unit: ['name', 'number'] }))
      if (order === 'after') result.takeRecord(record)
      result.resumeDraft('form')
      // Here the empty number equals the initial one when the record arrives. It stays empty only
      // because the draft remembers which fields it has taken up; without that, "mine" would be
      // paired with the other phone's 2.
      if (order === 'before') result.takeRecord(record)
      return { form: result.form, close }
    }
    const { form, close } = open({ name: 'A', number: '' })
    form.value.name = 'mine'
    clearSession('server-expired')
    close()
    logIn('7')
    expect(open({ name: 'B', number: '2' }).form.value).toEqual({ name: 'mine', number: '' })
  },
)
