/*
 * Checks how `useAnswer` treats answers that overlap, fail, are forgotten or are renewed. In the
 * first three tests every load is a promise kept in `asked`, which the test settles by index in
 * the order it wants. The last one takes its answers from a list and runs inside a simulated page
 * that can be hidden and shown.
 */
import { expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { inPage } from '@/host/testing'
import { renewPageInSight } from './navigation/renewal'
import { useAnswer } from './useAnswer'

/** Each load waits in a row for the test's answer. */
function setUp() {
  const asked: { answer: (text: string) => void; fail: (failure: Error) => void }[] = []
  const tell = vi.fn()
  const taken = vi.fn()
  const load = () => new Promise<string>((answer, fail) => asked.push({ answer, fail }))
  return { asked, tell, taken, ...useAnswer(load, { tell, taken }) }
}

it('counts the newest load only, whichever answers last', async () => {
  const { asked, value, loading, failure, taken, reload } = setUp()
  // Both loads have started before either is answered, so `asked[0]` is already stale when
  // `asked[1]` answers.
  const [first, second] = [reload(), reload()]
  asked[1]?.answer('new')
  expect(await second).toBe('new')
  asked[0]?.answer('old')
  expect(await first).toBeUndefined()
  // This load fails after a fourth has started, so its failure is dropped. `loading` stays true
  // for the fourth, which is never answered.
  const late = reload()
  void reload()
  asked[2]?.fail(new Error('late'))
  await late
  expect([value.value, failure.value, loading.value]).toEqual(['new', undefined, true])
  expect(taken.mock.calls).toEqual([['new']])
})

it('leaves the first failure to the page, tells of a later one, and keeps it until the next answer', async () => {
  const { asked, value, failure, tell, reload } = setUp()
  const run = async (n: number, end: 'answer' | 'fail') => {
    const running = reload()
    // `reload()` has run as far as its first await, so this is what a page sees while loading: in
    // run 1 still the failure of run 0.
    const before = failure.value
    if (end === 'answer') asked[n]?.answer(`${n}`)
    else asked[n]?.fail(new Error(`${n}`))
    await running
    return before
  }
  await run(0, 'fail')
  expect(tell).not.toHaveBeenCalled()
  expect(await run(1, 'answer')).toEqual(new Error('0'))
  // Run 1 has left '1' in `value`, so this failure goes to `tell` as well, unlike that of run 0.
  await run(2, 'fail')
  expect(tell).toHaveBeenCalledWith(new Error('2'))
  expect([value.value, failure.value]).toEqual(['1', new Error('2')])
})

it('forgets the thing and the load that still runs for it', async () => {
  const { asked, value, loading, reload, reset } = setUp()
  const running = reload()
  reset()
  expect(loading.value).toBe(false)
  asked[0]?.answer('the one before')
  await running
  expect(value.value).toBeUndefined()
})

it('renews its own record while the page is in sight, without a sign of it', async () => {
  const answers = ['old', new Error('lost'), 'new']
  const load = vi.fn(async () => {
    const answer = answers.shift()
    if (typeof answer === 'string') return answer
    throw answer
  })
  const tell = vi.fn()
  const { result, emit } = inPage(() => useAnswer(load, { tell, isOwn: true }))
  const { value, loading, failure } = result
  // A renewal repeats the last arguments and does nothing before a first `reload`.
  await result.reload()
  emit('hide')
  renewPageInSight()
  await nextTick()
  expect(load).toHaveBeenCalledTimes(1)
  emit('show')
  const seen = []
  // `load` takes entries out of `answers` during the loop. Without the copy the loop would end
  // after one round instead of two.
  for (const _ of answers.slice()) {
    renewPageInSight()
    await nextTick()
    seen.push(loading.value)
    await Promise.resolve()
    seen.push(value.value)
  }
  // The failed renewal leaves 'old' in place and reaches neither `failure` nor `tell`.
  expect([seen, failure.value, tell.mock.calls]).toEqual([[false, 'old', false, 'new'], undefined, []])
})
