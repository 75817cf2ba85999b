/*
 * Drives `useCursorList` through overlapping requests, changed keys and failures. Each fetch is
 * parked in `open` with its cursor, and a test settles it by its index, in whatever order it wants
 * to try. As a call that is dropped parks nothing, the indexes and the length of `open` also prove
 * how many requests were made.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { replaceHost } from '@/host/testing'
import type { CursorPage } from './paging'
import { useCursorList } from './useCursorList'

interface Row {
  id: string
}
const page = (ids: string, nextCursor: string | null = null): CursorPage<Row> => ({
  list: [...ids].map((id) => ({ id })),
  nextCursor,
  hasMore: nextCursor !== null,
})

/** Requests that stay open until the test answers them, oldest first. */
let open: { cursor: string | null; answer: (page: CursorPage<Row>) => void; fail: () => void }[]
/**
 * The promise runs this at once, so the request stands in `open` as soon as the list has asked.
 */
const fetchPage = (cursor: string | null) =>
  new Promise<CursorPage<Row>>((resolve, reject) => open.push({ cursor, answer: resolve, fail: () => reject('down') }))
/**
 * A timer fires after the pending promise callbacks, so the list has taken in the answer by then.
 */
const settled = () => new Promise<void>((resolve) => setTimeout(resolve))
async function answer(at: number, reply?: CursorPage<Row>) {
  // Without a reply the request fails with "down".
  if (reply) open[at]?.answer(reply)
  else open[at]?.fail()
  await settled()
}
const idsOf = ({ list }: ReturnType<typeof useCursorList<Row>>) => list.value.map(({ id }) => id).join('')

let undo = () => {}
beforeEach(() => {
  open = []
  // Failed loads write to the log, which is silenced here.
  undo = replaceHost({ log: { log: () => {} } })
})
afterEach(() => undo())

test('grows by cursor, asks once at a time, shows no record twice and ends without a cursor', async () => {
  const rows = useCursorList(fetchPage)
  void rows.reload()
  // Dropped, because the reload is still running.
  void rows.loadMore()
  await answer(0, page('ab', 'c1'))
  void rows.loadMore()
  await answer(1, page('bc'))
  // Asks for nothing: the last page came without a cursor, and there is no error to repeat.
  void rows.loadMore()
  expect([idsOf(rows), rows.hasMore.value, open.map(({ cursor }) => cursor)]).toEqual(['abc', false, [null, 'c1']])
})

test('the newest load wins, also when an earlier page of the app asked', async () => {
  let category = 'flour'
  const options = { getKey: () => category, stateKey: 'test:rows' }
  void useCursorList(fetchPage, options).reload()
  category = 'butter'
  // Both lists share one state through `stateKey`, so this reload replaces the load that the first
  // list began.
  const rows = useCursorList(fetchPage, options)
  void rows.reload()
  await answer(1, page('b'))
  // The older answer comes last and finds that the state is no longer the one it set.
  await answer(0, page('f'))
  expect(idsOf(rows)).toBe('b')
})

test('an answer for other filters is dropped, and the next call starts anew', async () => {
  let filter = 'all'
  const rows = useCursorList(fetchPage, { getKey: () => filter })
  void rows.reload()
  filter = 'cheap'
  await answer(0, page('x'))
  // Even a dropped answer has to end the loading, or `loadMore` would be blocked from then on.
  expect([idsOf(rows), rows.loading.value]).toEqual(['', false])
  filter = 'all' // as before, but nothing has come for it
  void rows.loadMore()
  await answer(1, page('a', 'c1'))
  expect(idsOf(rows)).toBe('a')
  void rows.loadMore()
  filter = 'cheap'
  await answer(2)
  expect(rows.error.value).toBe('down') // nobody waits for what will not come
})

test('a next page stays with its rows, though the buyer tries out another filter when it comes', async () => {
  let filter = 'all'
  const rows = useCursorList(fetchPage, { getKey: () => filter })
  void rows.reload()
  await answer(0, page('a', 'c1'))
  void rows.loadMore()
  filter = 'cheap'
  // Unlike a first page, a next page is accepted under a changed key, since it continues the rows
  // that are held.
  await answer(1, page('b', 'c2'))
  filter = 'all' // he is back at the end of his list, where nothing else would ask for more
  // The state still carries the key "all", so going back to that filter makes the list current
  // again without a request.
  expect([idsOf(rows), rows.isCurrent()]).toEqual(['ab', true])
  void rows.loadMore()
  expect(open[2]?.cursor).toBe('c2')
})

test('a failure keeps what is there, and the next call asks for the same page', async () => {
  const rows = useCursorList(fetchPage)
  void rows.reload()
  await answer(0)
  expect([rows.error.value, rows.loading.value]).toEqual(['down', false])
  void rows.loadMore()
  await answer(1, page('a', 'c1'))
  void rows.loadMore()
  await answer(2)
  void rows.loadMore()
  await answer(3, page('b'))
  void rows.reload()
  await answer(4)
  // The failed reload left the rows and `hasMore` false, but also an error, and that makes this
  // call start from the first page.
  void rows.loadMore() // nothing more to come, but the list may be old
  await answer(5, page('c'))
  expect([idsOf(rows), open.map(({ cursor }) => cursor)]).toEqual(['c', [null, null, 'c1', 'c1', null, null]])
})

test('a place found late, while the buyer waits at the end for more, brings him more', async () => {
  let place = ''
  const rows = useCursorList(fetchPage, { getKey: () => place })
  void rows.reload()
  await answer(0, page('ab', 'c1'))
  void rows.loadMore()
  place = 'Hangzhou'
  // Two rows are held and one more is wanted, so the renewal needs at least 3.
  void rows.renew()
  // The next page for the old place comes too late, as the renewal has taken over the state.
  await answer(1, page('cd'))
  // Two rows are fewer than 3, so the same renewal goes on to ask with "C1"; four rows then end
  // it.
  await answer(2, page('AB', 'C1'))
  await answer(3, page('CD', 'C2'))
  expect([idsOf(rows), rows.loading.value, open.length]).toEqual(['ABCD', false, 4])
})
