/*
 * Runs `everyRecord` against a small paged server whose page length and totals can differ from
 * what the reader expects.
 */
import { expect, it } from 'vitest'
import { everyRecord } from './everyRecord'

const rows = (count: number) => Array.from({ length: count }, (_, i) => i)

/** Answers pages of at most `cut` rows; `totals` are what each answer says of the whole. */
const server =
  (count: number, { totals = [] as (number | undefined)[], cut = 100 } = {}) =>
  async ({ pageNum }: { pageNum: number }) => ({
    list: rows(count).slice((pageNum - 1) * cut, pageNum * cut),
    total: totals.length ? totals.shift() : count,
  })

// In the last case the total falls from 105 to 104 on the second page, which ends the first
// attempt; the second attempt uses up the other two totals. Without a total, the 4 rows of page
// two, fewer than 100, mark the end.
it.each([
  ['one page', server(7), 7],
  ['several pages', server(204), 204],
  ['shorter pages than asked for', server(104, { cut: 50 }), 104],
  ['no total', server(104, { totals: [undefined, undefined] }), 104],
  ['a total of 0 beside rows', server(104, { totals: [0, 0] }), 104],
  ['a row that goes while it is read', server(104, { totals: [105, 104, 104, 104] }), 104],
])('reads a list to its end: %s', async (_, fetchPage, count) => {
  expect(await everyRecord(fetchPage)).toHaveLength(count)
})

it('fails where it has not seen the end', async () => {
  // An empty page short of its total ends each of the three attempts.
  await expect(everyRecord(async () => ({ list: [], total: 5 }))).rejects.toThrow()
})
