import { expect, test } from 'vitest'
import { runChaos } from './chaos/runChaos'
import { GUARDS } from './chaos/stories/guards'

test('each guard of money, choice and login holds', { timeout: 240_000 }, async () => {
  expect(await runChaos('guards', GUARDS)).toEqual([])
})

/**
 * Seeds that tell: the answers that matter are slow, late, lost and never sent, buttons are tapped twice, the app is left,
 * and where much is typed the login ends.
 */
test.each([
  ['buying', [6, 7, 24, 31, 4], 'a bad day on the road to a paid order ends with one order, paid once'],
  ['invoices', [43, 47, 49, 87], 'a bad day on the road to an invoice ends with one title and one application'],
  ['account', [29, 40, 4, 15, 5, 31], 'a bad day keeps no buyer from coupons, certification and a closed account'],
  ['reviews', [1, 5, 12], 'a bad day of a buyer with much to say ends with one review of each thing'],
  ['posts', [2, 3, 12], 'a corrected post stands once, as it was sent last'],
  ['jobs', [1, 5, 8], 'a corrected job stands once, as it was sent last'],
  ['addresses', [1, 2, 4, 5], 'the address book is what the app says of it'],
  ['profile', [1, 2], 'a name is changed when the app says so'],
  ['ledger', [4, 9, 18], 'a bad day of two partners ends with one book, each bill in it once'],
])('%s %j: %s', { timeout: 120_000 }, async (story, seeds) => {
  expect(await runChaos(story, seeds)).toEqual([])
})

/** In each of them answers are lost, the connection breaks on messages, and what then stood there as failed had arrived. */
const CHATS = [1, 2, 3, 4]

test('a chat over a bad line ends as the same conversation on both sides', { timeout: 120_000 }, async () => {
  expect(await runChaos('chat', CHATS)).toEqual([])
})

/** The answer to the application is lost, late or a 502; the login ends while it is written; both buttons are tapped twice. */
const AFTERSALES = [6, 10, 46]

test('a bad day on the road to a refund ends with one case, as it was written', { timeout: 120_000 }, async () => {
  expect(await runChaos('aftersales', AFTERSALES)).toEqual([])
})
