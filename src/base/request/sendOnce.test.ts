/*
 * Checks how often sendOnce really sends, and whose look it trusts after a lost answer. The tests
 * share the intention "case" and the module's maps, which nothing resets, so each test has to end
 * with no lost answer left for buyer 7, or the next one would begin with a look instead of a send.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { clearSession } from '@/base/login/clearSession'
import { memoryStorage, replaceHost } from '@/host/testing'
import { UnansweredError } from './request'
import { sendOnce } from './sendOnce'

const lost = () => Promise.reject(new UnansweredError('网络连接失败'))

/**
 * New storage changes the buyer in the key, while the module's maps stay as they are.
 */
const logIn = (userId: string) => replaceHost({ storage: memoryStorage({ user_info: { userId } }) })
beforeEach(() => logIn('7'))

it('takes what the server made of a send whose answer was lost', async () => {
  const send = vi.fn(lost)
  expect(await sendOnce('case', { send, find: async () => 'made' })).toBe('made')
  expect(send).toHaveBeenCalledTimes(1)
})

it('looks again before the next try, and sends nothing while it cannot look', async () => {
  const send = vi.fn(lost)
  // The look right after the loss finds nothing, and the one before the second try fails. That
  // failure reaches the caller as it is and keeps the entry, so the third try looks again.
  const find = vi.fn<() => Promise<string | undefined>>().mockResolvedValueOnce(undefined).mockRejectedValueOnce('late')
  await expect(sendOnce('case', { send, find })).rejects.toThrow(UnansweredError)
  await expect(sendOnce('case', { send, find })).rejects.toBe('late')
  find.mockResolvedValue('made meanwhile')
  expect(await sendOnce('case', { send, find })).toBe('made meanwhile')
  expect(send).toHaveBeenCalledTimes(1)
})

it('sends again what is not there, and what was refused', async () => {
  const send = vi.fn().mockImplementationOnce(lost).mockRejectedValueOnce(new Error('余额不足')).mockResolvedValue('ok')
  const find = vi.fn(async () => undefined)
  await expect(sendOnce('case', { send, find })).rejects.toThrow(UnansweredError)
  await expect(sendOnce('case', { send, find })).rejects.toThrow('余额不足')
  // Two looks: one after the loss, one before the second try. The refusal leaves no entry, so the
  // third try sends at once.
  expect([await sendOnce('case', { send, find }), find.mock.calls.length]).toEqual(['ok', 2])
})

it('is one and the same for a second tap and for a page opened again', async () => {
  const send = vi.fn(async () => 'ok')
  const sending = { send, find: async () => undefined }
  // The first call is in the running map before the second one asks, so both get one promise.
  expect(await Promise.all([sendOnce('case', sending), sendOnce('case', sending)])).toEqual(['ok', 'ok'])
  expect(send).toHaveBeenCalledTimes(1)
})

it('still knows of a lost answer when the same buyer logs in again, and how to look for it', async () => {
  const send = vi.fn().mockImplementationOnce(lost).mockResolvedValue('second')
  const find = vi.fn(async () => undefined)
  // Its first look finds nothing, which leaves this function stored under buyer 7.
  const knowsWhatWasThere = vi.fn<() => Promise<string | undefined>>().mockResolvedValueOnce(undefined)
  await expect(sendOnce('case', { send, find: knowsWhatWasThere })).rejects.toThrow(UnansweredError)
  clearSession('server-expired')

  logIn('8')
  expect(await sendOnce('case', { send, find })).toBe('second') // another buyer's first try
  logIn('7')
  knowsWhatWasThere.mockResolvedValue('first')
  expect(await sendOnce('case', { send, find })).toBe('first')
  // Buyer 7's return uses the stored look, not the `find` handed in with it, and sends nothing:
  // the two sends are his first and buyer 8's.
  expect([send.mock.calls.length, find.mock.calls.length]).toEqual([2, 0])
})
