/*
 * Runs paged lists against small made-up servers and compares the rows held, the flags and the
 * page numbers asked for. Quick servers answer as soon as they are asked, which is enough to
 * follow how a list grows and ends. Where the order of answers matters, `slowServer` lines up the
 * requests and the test settles them by their index, so an older answer can arrive after a newer
 * request has left. The page numbers are compared besides the rows, since the same rows could also
 * come from a request too many.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { renewPageInSight } from '@/base/navigation/renewal'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { usePagination, type FetchedPage, type PageRequest } from './usePagination'

/**
 * A row without an `id` has no key, which is how a test gets a record that can't be recognised
 * when it comes twice.
 */
interface Row {
  id?: string
}
const rows = (first: number, count: number): Row[] => Array.from({ length: count }, (_, i) => ({ id: `${first + i}` }))
/**
 * A row without an id leaves an empty place in the text: ids 1 and 2 and a row without one give
 * `1,2,`.
 */
const ids = (list: Row[]) => list.map(({ id }) => id).join()

/** Answers when the test says so. */
function slowServer() {
  // In the order of asking, so `waiting[1]` is the second request, whatever has been answered by
  // then.
  const waiting: { request: PageRequest; answer(page: FetchedPage<Row>): void; fail(): void }[] = []
  // The promise runs its function at once, so a request stands in `waiting` as soon as `fetchPage`
  // has been called, and a test can settle it without waiting first.
  const fetchPage = vi.fn(
    (request: PageRequest) =>
      new Promise<FetchedPage<Row>>((answer, reject) =>
        waiting.push({ request, answer, fail: () => reject(new Error('offline')) }),
      ),
  )
  return { fetchPage, waiting }
}

// New storage for each test, so that nothing stored goes from one to the next. The log is silent
// because failed loads write to it.
beforeEach(() => replaceHost({ log: { log: () => {} }, storage: memoryStorage() }))

test('pages follow each other until the total is reached', async () => {
  const fetchPage = vi.fn(async ({ page }: PageRequest) => ({ list: rows(page * 10, page < 3 ? 10 : 5), total: 25 }))
  const { list, hasMore, page, loadMore, refresh } = usePagination(fetchPage, { immediate: false })
  const seen = []
  // The fourth load finds `hasMore` false and returns before it fetches: four loads, but three
  // requests.
  for (const load of [refresh, loadMore, loadMore, loadMore]) {
    await load()
    seen.push([page.value, list.value.length, hasMore.value])
  }
  expect(seen).toEqual([
    [1, 10, true],
    [2, 20, true],
    [3, 25, false],
    [3, 25, false],
  ])
  expect(fetchPage).toHaveBeenCalledTimes(3)
})

test('rows that moved meanwhile are listed once, and a page of known rows ends the list', async () => {
  // Page 2 repeats row 3 and brings a row without a key. Page 3 is full, but its rows are all held
  // already.
  const pages = [rows(1, 3), [{ id: '3' }, { id: '4' }, {}], [{ id: '1' }, { id: '2' }, { id: '4' }]]
  const { list, hasMore, loadMore } = usePagination(async ({ page }) => ({ list: pages[page - 1] ?? [], total: 99 }), {
    pageSize: 3,
    immediate: false,
    getItemKey: (row) => row.id,
  })
  await loadMore()
  await loadMore()
  // The comma at the end stands for the row without an id, which is kept. Row 3 is there once.
  expect([ids(list.value), hasMore.value]).toEqual(['1,2,3,4,', true])
  await loadMore()
  // The total of 99 is far off, yet the list ends: a page that adds nothing would otherwise be
  // followed by one request after another.
  expect([ids(list.value), hasMore.value]).toEqual(['1,2,3,4,', false])
})

test('empty rows that the door left out still count for paging', async () => {
  // With the rows left out, the pages count 3, 3 and 1 records, which makes the total of 7. By the
  // rows alone, page 2 would look like an empty end.
  const pages = [{ list: rows(1, 1), leftOut: 2 }, { list: [], leftOut: 3 }, { list: rows(7, 1) }]
  const { list, hasMore, loadMore, renew } = usePagination(
    async ({ page }) => ({ total: 7, ...(pages[page - 1] ?? { list: [] }) }),
    { pageSize: 3, immediate: false },
  )
  for (let i = 0; i < 3; i++) await loadMore()
  expect([ids(list.value), hasMore.value]).toEqual(['1,7', false])
  // The renewal has to ask for three pages: 2 rows and 5 left out, divided by 3 and rounded up.
  // From the 2 rows alone it would ask for one page and lose row 7.
  await renew()
  expect(ids(list.value)).toEqual('1,7')
})

test('empty rows beside a full page do not count for the records behind it', async () => {
  // Page 1 has its 3 rows and 2 empty ones besides. Added up they would reach the total of 5 at
  // once, and rows 4 and 5 would never be asked for.
  const pages = [
    { list: rows(1, 3), leftOut: 2 },
    { list: rows(4, 2), leftOut: 2 },
  ]
  const { list, hasMore, loadMore } = usePagination(
    async ({ page }) => ({ total: 5, ...(pages[page - 1] ?? { list: [] }) }),
    {
      pageSize: 3,
      immediate: false,
    },
  )
  for (let i = 0; i < 3; i++) await loadMore()
  expect([ids(list.value), hasMore.value]).toEqual(['1,2,3,4,5', false])
})

test('after a failed first page the next load asks for page 1 again', async () => {
  const { fetchPage, waiting } = slowServer()
  const { error, loadMore, loading, reset } = usePagination(fetchPage)
  waiting[0]?.fail()
  await vi.waitFor(() => expect(error.value).toBeInstanceOf(Error))
  // The failure has marked the list as one to be fetched anew, so this load goes through
  // `renew()`, which asks for at least one page even when no rows are held.
  void loadMore()
  waiting[1]?.answer({ list: rows(1, 10) })
  await vi.waitFor(() => expect(loading.value).toBe(false))
  void loadMore()
  // Page 2 is still on its way here. A running load keeps `loadMore` from asking, so the reset has
  // to release it as well as go back to the start.
  reset()
  void loadMore()
  expect(fetchPage.mock.calls.map(([{ page }]) => page)).toEqual([1, 1, 2, 1])
})

test('after a failed refresh the next load replaces the shown rows', async () => {
  const { fetchPage, waiting } = slowServer()
  const { list, loading, loadMore, refresh } = usePagination(fetchPage)
  waiting[0]?.answer({ list: rows(1, 3) })
  await vi.waitFor(() => expect(loading.value).toBe(false))
  // `refresh` sets `hasMore` to true before it asks, and a failure leaves it so. Otherwise
  // `loadMore` could return without trying again.
  const refreshed = refresh()
  waiting[1]?.fail()
  await refreshed
  const retried = loadMore()
  // Row 1 is missing from the new answer and must go: the retry replaces the list, it doesn't add
  // to it.
  waiting[2]?.answer({ list: rows(2, 2) })
  await retried
  expect([ids(list.value), fetchPage.mock.calls.map(([{ page }]) => page)]).toEqual(['2,3', [1, 1, 1]])
})

test('after a failed renewal the next load asks for all the shown pages', async () => {
  const { fetchPage, waiting } = slowServer()
  const { list, loadMore, renew } = usePagination(fetchPage, { immediate: false })
  const loads = [loadMore, loadMore, renew, loadMore]
  for (const [i, load] of loads.entries()) {
    // Only the requests of this round are settled. A renewal of 14 rows sends two, and both must
    // be out before the first answer, or the wait for the load would never end.
    const before = waiting.length
    const loaded = load()
    for (const { request, answer, fail } of waiting.slice(before)) {
      if (i === 2) fail()
      else answer({ list: rows(request.page * 10, request.page === 1 ? 10 : 4) })
    }
    await loaded
  }
  // The last load renews pages 1 and 2, since 14 rows take two pages of 10. It doesn't go on to
  // page 3, because the 4 rows of page 2 have ended the list.
  expect([list.value.length, fetchPage.mock.calls.map(([{ page }]) => page)]).toEqual([14, [1, 2, 1, 2, 1, 2]])
})

test('a lost page keeps its rows while the others are renewed, and the next load asks for all of them again', async () => {
  let lost = 0
  const server = rows(1, 35)
  const { list, error, hasMore, loadMore, renew } = usePagination(
    async ({ page }) => {
      if (page === lost) throw new Error('offline')
      return { list: server.slice((page - 1) * 10, page * 10), total: server.length }
    },
    { immediate: false, getItemKey: ({ id }) => id },
  )
  for (let i = 0; i < 3; i++) await loadMore()
  // Row 5 goes, so everything behind it moves up by one: page 1 now ends with row 11 and page 3
  // begins with row 22.
  server.splice(4, 1)
  lost = 2
  await renew()
  // Compares with the beginning of the server's list, so a gap, a double row or a wrong order
  // shows, not just a wrong length.
  const isWhole = () => ids(list.value) === ids(server.slice(0, list.value.length))
  // Rows 12 to 21 can only come from the list held before, as page 2 was lost. With 10 new rows on
  // either side that makes 30.
  expect([list.value.length, isWhole(), error.value, hasMore.value]).toEqual([30, true, new Error('offline'), true])
  lost = 0
  // Renews the three pages first. They bring 30 rows again, so the wish for more is still open and
  // page 4 follows with the last 4.
  await loadMore()
  expect([list.value.length, isWhole(), error.value]).toEqual([34, true, undefined])
})

test.each<[string, failing: 'renew' | 'loadMore', then: 'renew' | 'loadMore']>([
  ['whose renewal failed before he came there', 'renew', 'loadMore'],
  ['whose next page failed before he looked elsewhere', 'loadMore', 'renew'],
])('at the end of a list %s the next page still comes', async (_, failing, then) => {
  let isDown = false
  const { list, ...loads } = usePagination(
    async ({ page }) => {
      if (isDown) throw new Error('offline')
      return { list: rows(page * 10, 10), total: 30 }
    },
    { immediate: false },
  )
  await loads.loadMore()
  isDown = true
  // Either failure leaves something to make up for: a failed renewal marks the list to be fetched
  // anew, a failed next page leaves the wish for more standing.
  await loads[failing]()
  isDown = false
  await loads[then]()
  expect(list.value).toHaveLength(20)
  // The wish ended when page 2 arrived, so a renewal by itself adds no page.
  await loads.renew() // he has what he wanted
  expect(list.value).toHaveLength(20)
  const renewed = loads.renew()
  // While a load runs this sends nothing and only notes the wish. The renewal brings the same 20
  // rows, sees the wish and fetches page 3.
  void loads.loadMore() // he comes to the end meanwhile
  await renewed
  expect(list.value).toHaveLength(30)
})

// A number of pages counts before a total: in the second case 4 rows reach the total of 4 after
// page 2, but page 3 is still fetched. When the server tells nothing, the first short page ends
// the list.
test.each<[string, Partial<FetchedPage<Row>>, number]>([
  ['a total', { total: 5 }, 5],
  ['a number of pages', { pages: 3, total: 4 }, 5],
  ['nothing', {}, 2],
  ['a total that never comes', { total: 9 }, 6],
])('short pages go on as long as the server tells of more: %s', async (_, told, length) => {
  // With a total of 9 only 6 rows ever come. The empty page 5 ends the list, whatever the total
  // promises.
  const pages = [rows(1, 2), rows(3, 2), rows(5, 1), told.total === 9 ? rows(6, 1) : []]
  const { list, hasMore, loadMore } = usePagination(async ({ page }) => ({ list: pages[page - 1] ?? [], ...told }), {
    immediate: false,
    hasShortPages: true,
  })
  for (let i = 0; i < 9; i++) await loadMore()
  expect([list.value.length, hasMore.value]).toEqual([length, false])
})

test('a changed filter resets and refreshes, and the older answer is dropped', async () => {
  const { fetchPage, waiting } = slowServer()
  const { list, loading, refresh, reset } = usePagination(fetchPage)
  reset()
  const refreshed = refresh()
  waiting[0]?.answer({ list: rows(1, 2) })
  await Promise.resolve()
  // The answer belongs to an older generation. It must neither fill the list nor end `loading`,
  // which now stands for the refresh.
  expect([list.value, loading.value]).toEqual([[], true])
  waiting[1]?.answer({ list: rows(7, 2) })
  await refreshed
  expect([ids(list.value), loading.value]).toEqual(['7,8', false])
})

test('a refresh asks anew while an older load runs, and keeps the shown rows until its own answer', async () => {
  const { fetchPage, waiting } = slowServer()
  const { list, loading, refresh, loadMore } = usePagination(fetchPage)
  waiting[0]?.answer({ list: rows(1, 10) })
  await vi.waitFor(() => expect(loading.value).toBe(false))
  void loadMore()
  const refreshed = refresh()
  // It sends no request, so three remain in the end. The wish it leaves isn't followed up either,
  // since a plain refresh doesn't go on to another page.
  void loadMore() // would mix the old rows with the new ones
  waiting[1]?.answer({ list: rows(11, 10) })
  await Promise.resolve()
  expect([list.value.length, loading.value]).toEqual([10, true])
  waiting[2]?.answer({ list: rows(5, 2) })
  await refreshed
  expect([ids(list.value), loading.value, waiting.length]).toEqual(['5,6', false, 3])
})

test('a list that is renewed keeps its length, and what has left it meanwhile leaves no gap', async () => {
  const { fetchPage, waiting } = slowServer()
  const { list, page, renew, loadMore, removeItems } = usePagination(fetchPage, { getItemKey: (row) => row.id })
  waiting[0]?.answer({ list: rows(1, 10) })
  await vi.waitFor(() => expect(list.value.length).toBe(10))
  const more = loadMore()
  waiting[1]?.answer({ list: rows(11, 5) })
  await more

  const renewed = renew()
  waiting[2]?.answer({ list: rows(0, 10) })
  waiting[3]?.answer({ list: rows(11, 5) }) // read when 10 had moved up to the first page
  // Comes before the renewal has taken up its answers. It finds that a row was removed since it
  // began, drops both pages and asks for two again, as 14 rows still need two.
  removeItems(({ id }) => id === '1')
  await vi.waitFor(() => expect(waiting.length).toBe(6))
  // Until the second answers arrive the list stays as the removal left it. The dropped pages would
  // have brought row 1 back and left out row 10.
  expect(list.value.length).toBe(14)
  waiting[4]?.answer({ list: [...rows(0, 1), ...rows(2, 9)] })
  waiting[5]?.answer({ list: rows(11, 5) })
  await renewed
  expect([ids(list.value), page.value]).toEqual([ids([...rows(0, 1), ...rows(2, 14)]), 2])
})

test('a kept list is found again', async () => {
  const fetchPage = vi.fn(async () => ({ list: rows(1, 2) }))
  await usePagination(fetchPage, { stateKey: 'market-hall:sale', immediate: false }).refresh()
  // `immediate` is on here, but the list found under the key isn't empty, so no request leaves.
  const again = usePagination(fetchPage, { stateKey: 'market-hall:sale' })
  expect([ids(again.list.value), fetchPage.mock.calls.length]).toEqual(['1,2', 1])
})

test.each([
  ['begins with its first page', ['list'], [1, 2, 3, 1]],
  ['stays whole for another page that shows it', ['list', 'detail', 'list'], [1, 2, 3, 1, 2, 3]],
])('a long list that is opened anew %s', async (_, open, asked) => {
  replaceHost({ pages: { pages: () => open.map((route) => ({ route, fullPath: route, query: {}, title: '' })) } })
  const fetchPage = vi.fn(async ({ page }: PageRequest) => ({ list: rows(page * 10, 10) }))
  // The key is made from the open pages, so the two cases don't find each other's list.
  const options = { stateKey: open.join(), immediate: false }
  const { loadMore } = usePagination(fetchPage, options)
  for (let i = 0; i < 3; i++) await loadMore()
  // How much is asked for shows how much was kept: the first page alone, or all 30 rows and so
  // three pages.
  await usePagination(fetchPage, options).renew()
  expect(fetchPage.mock.calls.map(([{ page }]) => page)).toEqual(asked)
})

test("a buyer's own list is renewed unseen, and gives way to what he asks for", async () => {
  const { fetchPage, waiting } = slowServer()
  const { list, loading, error, refresh, loadMore } = inPage(() =>
    usePagination(fetchPage, { immediate: false, isOwn: true, getItemKey: ({ id }) => id }),
  ).result
  const answer = async (first: number, isLost = false) => {
    const next = waiting.shift()
    if (isLost) next?.fail()
    else next?.answer({ list: rows(first, 10), total: 30 })
    // A timer runs after the promise steps that are already waiting, so the load has dealt with
    // the answer before the state is read.
    await new Promise((done) => setTimeout(done))
    return [ids(list.value.slice(0, 1)), list.value.length, loading.value, error.value]
  }
  const renew = async () => {
    renewPageInSight()
    await nextTick()
    return loading.value
  }
  void refresh()
  // The entries are worked out from left to right, so each answer goes to the renewal before it.
  // The lost one changes neither the rows nor `error`.
  const seen = [await answer(1), await renew(), await answer(5, true), await renew(), await answer(2)]
  expect(seen).toEqual([
    ['1', 10, false, undefined],
    false,
    ['1', 10, false, undefined],
    false,
    ['2', 10, false, undefined],
  ])
  await renew()
  // A quiet renewal doesn't set `loading`, so page 2 is asked for at once and starts a new
  // generation. The renewal's answer then comes too late and row 2 stays first.
  void loadMore()
  expect([await answer(1), await answer(12)]).toEqual([
    ['2', 10, true, undefined],
    ['2', 20, false, undefined],
  ])
})
