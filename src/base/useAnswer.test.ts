import { expect, it, vi } from 'vitest'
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
  const [first, second] = [reload(), reload()]
  asked[1]?.answer('new')
  expect(await second).toBe('new')
  asked[0]?.answer('old')
  expect(await first).toBeUndefined()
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
    const before = failure.value
    if (end === 'answer') asked[n]?.answer(`${n}`)
    else asked[n]?.fail(new Error(`${n}`))
    await running
    return before
  }
  await run(0, 'fail')
  expect(tell).not.toHaveBeenCalled()
  expect(await run(1, 'answer')).toEqual(new Error('0'))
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
