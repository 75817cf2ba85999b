import { expect, test } from 'vitest'
import { runChaos } from './chaos/runChaos'

/**
 * From the product, the cart, the confirmation and the cashier. Submission and payment each meet an answer that is slow,
 * late, lost and never sent; both buttons are tapped twice; the app is left.
 */
const SEEDS = [24, 80, 81, 72]

test('a bad day on the road to a paid order ends with one order, paid once', { timeout: 120_000 }, async () => {
  expect(await runChaos('buying', SEEDS)).toEqual([])
})

/** In each of them answers are lost, the connection breaks on messages, and what then stood there as failed had arrived. */
const CHATS = [1, 2, 3, 4]

test('a chat over a bad line ends as the same conversation on both sides', { timeout: 120_000 }, async () => {
  expect(await runChaos('chat', CHATS)).toEqual([])
})
