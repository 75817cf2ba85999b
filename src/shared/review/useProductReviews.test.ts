/*
 * Checks paging and the order of answers in useProductReviews. The replaced host leaves each
 * request open and stores it in sent with an answer function, so a test decides when and in what
 * order answers arrive. The usual course is to start a call without awaiting it, wait for settled,
 * answer the last request, and look at the refs.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { memoryStorage, replaceHost } from '@/host/testing'
import { useProductReviews } from './useProductReviews'

interface Sent {
  url: string
  data: { spuId: string; tagType?: string; pageNum?: number }
  answer(data: unknown): Promise<void>
}
let sent: Sent[]
let undo = () => {}

/**
 * setImmediate fires after the waiting promise callbacks have run, so by then a started call has
 * reached the host or an answer has reached the refs.
 */
const settled = () => new Promise((resolve) => setImmediate(resolve))

beforeEach(() => {
  sent = []
  undo = replaceHost({
    storage: memoryStorage(),
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    log: { log: () => {} },
    http: {
      request: ({ url, data }) =>
        new Promise((resolve) => {
          const answer = async (data: unknown) => {
            // An Error is sent as a failure code within a response of status 200, not as a failed
            // connection.
            const body = data instanceof Error ? { code: '500', message: data.message } : { code: '0', data }
            resolve({ statusCode: 200, header: {}, data: body })
            await settled()
          }
          sent.push({ url, data: data as Sent['data'], answer })
        }),
    },
  })
})
afterEach(() => undo())

/**
 * from shifts the ids, so that a test can tell which answer a review came from.
 */
const reviews = (n: number, from = 0) => Array.from({ length: n }, (_, i) => ({ id: `${from + i}` }))
const last = () => sent[sent.length - 1] as Sent

// A positive pages decides first, even against a total of 50. With pages 0 the total does: 25 is
// more than 10. With neither, a full page means more. The last column adds null entries: 9 reviews
// and one null still make a full page of 10, although only 9 can be shown.
test.each<[numbers: object, received: number, more: boolean, empty?: number]>([
  [{ pages: 3 }, 10, true],
  [{ pages: 1, total: 50 }, 10, false],
  [{ pages: 0, total: 25 }, 10, true],
  [{ total: 10 }, 10, false],
  [{}, 10, true],
  [{}, 9, false],
  [{ total: 10 }, 9, false, 1],
  [{}, 9, true, 1],
])('page 1 of %o with %i reviews: more to come is %s', async (numbers, received, more, empty = 0) => {
  const { initialize, fetchReviews, hasMore } = useProductReviews()
  initialize('7')
  void fetchReviews()
  await settled()
  await last().answer({ ...numbers, list: [...reviews(received), ...Array(empty).fill(null)] })
  expect(hasMore.value).toBe(more)
})

test('a change of the tag wins over the page that was loading, and paging goes on', async () => {
  const { initialize, fetchReviews, loadMore, changeTag, reviews: shown, loadingMore } = useProductReviews()
  initialize('7')
  void fetchReviews()
  await settled()
  await last().answer({ pages: 3, list: reviews(10) })
  void loadMore()
  await settled()
  // Kept now, because last() will point to the request of the new tag a moment later.
  const late = last()
  void changeTag('IMAGE')
  await settled()
  await last().answer({ pages: 2, list: reviews(10, 100) })
  // The older page arrives last; its ids 10 to 19 must not be appended, and loadingMore must not
  // stay true.
  await late.answer({ pages: 3, list: reviews(10, 10) })
  expect([shown.value.length, shown.value[0]?.id, loadingMore.value]).toEqual([10, '100', false])

  void loadMore()
  await settled()
  expect(last().data).toMatchObject({ pageNum: 2, tagType: 'IMAGE' })
  await last().answer(new Error('x'))
  // The tag is already chosen, so no request follows: the count stays at 4, two first pages and
  // two further ones.
  await changeTag('IMAGE')
  expect(sent).toHaveLength(4)
})

test("another product's answers never arrive", async () => {
  const { initialize, fetchSummary, fetchReviews, summary, reviews: shown, summaryLoading } = useProductReviews()
  initialize('7')
  void fetchSummary()
  void fetchReviews()
  await settled()
  // Takes both open requests out of sent, so that last() below finds the one for product 8.
  const late = sent.splice(0)
  initialize('8')
  // The change of product ends the loading state at once, while the old request is still open.
  expect(summaryLoading.value).toBe(false)
  void fetchSummary()
  await settled()
  await last().answer({ total: 8 })
  for (const one of late) await one.answer({ total: 7, list: reviews(1) })
  expect([summary.value?.total, shown.value]).toEqual([8, []])
})
