/*
 * Follows the lock, the draft and the messages of a submit through success, failure and waiting
 * photos. Toasts, told failures and the end of the draft all go into one list, so a comparison
 * also shows that nothing else was said.
 */
import { expect, onTestFinished, test } from 'vitest'
import { ref } from 'vue'
import { UnknownEndError } from '@/base/request/request'
import { replaceHost } from '@/host/testing'
import { useSubmit } from './useSubmit'

function openForm() {
  const uploading = ref(false)
  const said: string[] = []
  onTestFinished(replaceHost({ ui: { toast: ({ title }) => void said.push(title) } }))
  const draft = {
    endDraft: () => void said.push('draft ended'),
    isUploading: () => uploading.value,
    isUnheard: ref(false),
    isWishOpen: () => false,
  }
  return { uploading, said, ...useSubmit(draft, (failure) => void said.push(`${failure}`)) }
}

test('a form goes out once, and stays locked after its success', async () => {
  const { submitting, submitOnce, isSent, mayBeSent, said } = openForm()
  let sendings = 0
  const send = async () => ++sendings
  // Both calls start before either has ended. The first sets `submitting` before it waits for
  // anything, so the second returns undefined without sending.
  const taps = Promise.all([submitOnce(send), submitOnce(send)])
  expect(mayBeSent()).toBe(true)
  expect(await taps).toEqual([1, undefined])
  // A later tap finds the form still locked, because a success does not release `submitting`.
  await submitOnce(send)
  expect([sendings, submitting.value, isSent(), said]).toEqual([1, true, true, ['draft ended']])
})

// Only the unknown end leaves `mayBeSent` true, since the server may have acted on it. An answer
// of false restores the earlier state and tells nothing, as `send` has done that itself.
test.each([
  ['is refused', () => Promise.reject(new Error('no')), false, ['Error: no']],
  ['has an unknown end', () => Promise.reject(new UnknownEndError()), true, [`${new UnknownEndError()}`]],
  ['sends nothing', () => Promise.resolve(false), false, []],
])('a try that %s leaves the form free, with its draft', async (_, send, mayBe, told) => {
  const { submitting, submitOnce, isSent, mayBeSent, said } = openForm()
  await submitOnce(send)
  expect([submitting.value, isSent(), mayBeSent(), said]).toEqual([false, false, mayBe, told])
})

test('nothing goes out without the photos that are on their way', async () => {
  const { uploading, isBusy, submitOnce, said } = openForm()
  uploading.value = true
  expect([isBusy.value, await submitOnce(async () => 'sent'), said]).toEqual([
    true,
    undefined,
    ['图片正在上传，请稍候'],
  ])
  // The refused try has left no lock behind, so the same form can go out now.
  uploading.value = false
  expect([isBusy.value, await submitOnce(async () => 'sent')]).toEqual([false, 'sent'])
})
