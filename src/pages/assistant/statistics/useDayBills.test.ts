/*
 * Opens the same day three times against a fake backend and collects the totals after each answer.
 */
import { expect, test } from 'vitest'
import { settle, useLedgerBackend } from '../ledger/testing'
import { getLedger } from '../ledger/useLedger'
import { useDayBills } from './useDayBills'

const { backend } = useLedgerBackend()

test('the money of a day is told once the server has told it', async () => {
  await getLedger().initialize()
  const { openDay, totals } = useDayBills(getLedger().books)
  const seen = []
  // The last loss follows an answered, empty day: its zeros must not survive the reopening.
  for (const answer of ['lost', { list: [] }, 'lost']) {
    backend.answers['bill/findGroupedByPage'] = answer
    openDay('2026-03-05')
    await settle()
    seen.push(totals.value)
  }
  expect(seen).toEqual([undefined, { income: 0, expense: 0, profit: 0 }, undefined])
})
