/*
 * Drives the circle's home logic through a fake backend whose answers are set by name, with `data`
 * for the requests that have none. An answer that is an Error plays a refusal, and `lost` plays an
 * answer that never arrived. Requests and toasts are recorded, so the tests check what was sent as
 * well as what the cards show. Emitting "show" plays the buyer's return to the page.
 */
import { expect, test, vi } from 'vitest'
import { clearSession } from '@/base/login/clearSession'
import { lost, useBackend } from '@/base/request/testing'
import { inPage } from '@/host/testing'
import { useCircleHome } from './useCircleHome'

const { backend, countOf } = useBackend()
const card = (id: string) => ({ id, author: { id: `by-${id}` } })

test('each channel keeps its cards, and a failed one says so and can be tried again', async () => {
  const cursors: unknown[] = []
  backend.answers.feed = ({ data }) => {
    const { channel, cursor } = data as Record<string, string>
    // Records channel and cursor of each request, so the final comparison also proves which
    // requests were not made.
    cursors.push(`${channel}:${cursor}`)
    if (channel === 'recipe') return new Error('稍后再试')
    return cursor
      ? { columns: [[null, card('3')], null], cursor: null, hasMore: false }
      : {
          columns: [[card('1')], [{ id: 2, title: null, author: null, avatarGroup: null }]],
          cursor: 'c2',
          hasMore: true,
        }
  }
  const { result: circle } = inPage(() => useCircleHome())
  // Two simultaneous first loads share one request: "square:" is recorded only once.
  await Promise.all([circle.fetchCurrentFeed(true), circle.fetchCurrentFeed(true)])
  await circle.loadMore()
  // The second page said that nothing more follows, so this call sends nothing.
  await circle.loadMore()
  // Pages join column by column: "3" goes below "1" on the left. The null card and null column of
  // the second page leave no trace, and the numeric id 2 comes out as text.
  expect(circle.currentColumns.value.map((column) => column.map(({ id }) => id))).toEqual([['1', '3'], ['2']])

  await circle.switchChannel('recipe')
  expect([circle.isCurrentEmpty.value, circle.currentError.value?.message]).toEqual([true, '稍后再试'])
  // Coming back shows the cards kept for this channel, without a request and without the other
  // channel's error.
  await circle.switchChannel('square')
  expect([circle.isCurrentEmpty.value, circle.currentError.value]).toEqual([false, null])
  expect(cursors).toEqual(['square:', 'square:c2', 'recipe:'])
})

test('a like or follow shows at once and is taken back when refused', async () => {
  backend.data = { columns: [[card('1')], []], cursor: '', hasMore: false }
  const { result: circle } = inPage(() => useCircleHome())
  await circle.fetchCurrentFeed(true)
  const item = circle.currentColumns.value[0]?.[0]
  if (!item) throw new Error('no card')

  // Not awaited yet, so the next check sees the heart before any answer can have come.
  const liking = circle.likeItem(item)
  expect(item.isLiked).toBe(true)
  await liking
  expect([item.isLiked, backend.sent.at(-1)?.data]).toEqual([true, { liked: true }])

  backend.answers.follow = () => new Error('操作太快')
  await circle.followItemAuthor(item)
  expect([item.isFollowed, item.author.isFollowed, backend.toasts.at(-1)]).toEqual([false, false, '操作失败'])

  // An author without an id can't be followed: the count stays at the one refused attempt.
  await circle.followItemAuthor({ ...item, author: { ...item.author, id: '' } })
  expect(countOf('follow')).toBe(1)
})

test('a heart shows in the end what the server has, after lost answers and second taps', async () => {
  let isLiked = false
  backend.answers.feed = () => ({ columns: [[{ ...card('1'), isLiked }]] })
  const { result: circle } = inPage(() => useCircleHome())
  await circle.fetchCurrentFeed(true)
  const item = circle.currentColumns.value[0]?.[0]
  if (!item) throw new Error('no card')
  const tap = () => circle.likeItem(item)

  // The server stores the like but its answer is lost, so only a new look at the feed can tell
  // what it holds.
  backend.answers.like = ({ data }) => {
    isLiked = (data as { liked: boolean }).liked
    return lost()
  }
  await tap()
  expect([item.isLiked, isLiked, backend.toasts]).toEqual([true, true, []])
  // Off and on again: two quick taps end where they began, and the server agrees.
  await Promise.all([tap(), tap()])
  expect([item.isLiked, isLiked, backend.toasts]).toEqual([true, true, []])

  // Now the feed is lost as well, so the truth can't be looked up. The heart falls back to the
  // last known state, and three taps give one message, not three.
  backend.answers.like = backend.answers.feed = lost
  await Promise.all([tap(), tap(), tap()])
  expect([item.isLiked, backend.toasts]).toEqual([true, ['没有收到结果，请检查网络后查看']])
})

test('"关注" shows at the next look whom the buyer has begun to follow', async () => {
  // "following" has a card only once a follow has been sent; "square" has it from the start.
  backend.answers.feed = ({ data }) => ({
    columns: [(data as { channel: string }).channel === 'square' || countOf('follow') ? [card('1')] : []],
  })
  const { result: circle } = inPage(() => useCircleHome())
  // This first look leaves an empty list behind, which would go on showing if the follow didn't
  // make it out of date.
  await circle.switchChannel('following')
  await circle.switchChannel('square')
  await circle.fetchCurrentFeed(true)
  const item = circle.currentColumns.value[0]?.[0]
  if (!item) throw new Error('no card')
  const following = circle.followItemAuthor(item)
  await circle.switchChannel('following') // quicker than the answer
  await following
  await vi.waitFor(() => expect(circle.currentColumns.value[0]?.map(({ id }) => id)).toEqual(['1']))
})

test('cards that stay show the likes of who is logged in', async () => {
  let liked = ['1']
  backend.answers.feed = () => ({ columns: [['1', '2'].map((id) => ({ ...card(id), isLiked: liked.includes(id) }))] })
  const { result: circle, emit } = inPage(() => useCircleHome())
  await circle.fetchCurrentFeed(true)
  // Taken once and read to the end: later answers must write into these same card objects for
  // `shown` to see them.
  const cards = circle.currentColumns.value[0] ?? []
  const shown = () => cards.flatMap(({ id, isLiked }) => (isLiked ? id : []))
  expect(shown()).toEqual(['1'])
  clearSession('logout')
  liked = ['2']
  emit('show')
  // The former login's hearts are gone at once, before the new feed has come.
  expect(shown()).toEqual([])
  const [first] = cards
  if (first) await circle.likeItem(first) // sooner than they come
  // "2" comes from the new feed, which doesn't list "1" as liked. The tap on "1" is newer than
  // that and must survive it.
  await vi.waitFor(() => expect(shown()).toEqual(['1', '2']))
  // With the old heart still standing, the tap would have meant taking the like back.
  expect(backend.sent.at(-1)?.data).toEqual({ liked: true })
})

test('"关注" is asked for anew after the login has changed', async () => {
  backend.data = { columns: [[card('1')]], cursor: '', hasMore: false }
  const { result: circle, emit } = inPage(() => useCircleHome())
  await circle.switchChannel('following')
  emit('show')
  // Showing the page again under the same login asks for nothing; only the changed login below
  // does.
  expect(countOf('feed')).toBe(1)
  clearSession('logout')
  backend.data = { columns: [[card('2')]], cursor: '', hasMore: false }
  emit('show')
  await vi.waitFor(() => expect(circle.currentColumns.value[0]?.map(({ id }) => id)).toEqual(['2']))
})
