/*
 * Checks when `askedTwice` repeats a request and when it passes the failure on at once.
 */
import { expect, test, vi } from 'vitest'
import { askedTwice } from './lateAnswers'
import { AuthRequiredError } from './login/authError'

test('a lost answer is asked for once more, and nothing after an ended login', async () => {
  const ask = vi.fn<() => Promise<string>>().mockRejectedValueOnce(new Error('lost')).mockResolvedValueOnce('answer')
  expect(await askedTwice(ask)).toBe('answer')

  const ended = new AuthRequiredError('server-expired')
  // The reset also clears the calls counted above, so that "once" below speaks of this part alone.
  ask.mockReset().mockRejectedValue(ended)
  await expect(askedTwice(ask)).rejects.toBe(ended)
  expect(ask).toHaveBeenCalledOnce()
})
