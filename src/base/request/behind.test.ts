/*
 * Plays through changes and new records on a platform whose readable copies lag behind, with a
 * fake clock. A small model of such copies stands in for the server, and a helper measures how a
 * promise ends and in which second. The tests check that a change ends once it can be seen, that
 * waiting has a limit, and that a lost answer doesn't make a record twice.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { lookInTime, untilShown } from './behind'
import { UnansweredError, UnknownEndError } from './request'
import { requestConfig } from './requestConfig'
import { sendChange } from './sendChange'
import { hearServerTime } from './serverTime'
import { useWish } from './wish'
import { useBackend } from './testing'

useBackend()
// The limit lies in a shared config object, so it is put back to 0 after each test.
beforeEach(() => {
  vi.useFakeTimers()
  requestConfig.mostBehind = 5000
})
afterEach(() => {
  vi.useRealTimers()
  requestConfig.mostBehind = 0
})

const lost = () => Promise.reject(new UnansweredError('网络连接失败'))

/** A record's copies, `ms` behind. */
function copies<T>(before: T, ms: number) {
  // Until something changes, `changedAt` is Infinity and the difference is -Infinity, so the old
  // value is read. A lag of Infinity is never reached, which models a change that didn't arrive.
  let [shown, changedAt] = [before, Infinity]
  return {
    change: (to: T) => {
      shown = to
      changedAt = performance.now()
    },
    read: async () => (performance.now() - changedAt >= ms ? shown : before),
  }
}
/** How a promise ends, and after how many seconds. */
async function endOf(promise: Promise<unknown>) {
  // Seconds are rounded down. `lookInTime` looks at 0, 300, 800, 1500, 2500 and 3500 ms, so copies
  // that are 3000 ms behind are seen at 3500 and count as 3.
  const from = performance.now()
  let seconds = -1
  const end = promise.then(
    () => 'done',
    (failure: Error) => failure.message,
  )
  // Noted when the promise ends, because the clock is then moved on by the full 20 seconds in any
  // case.
  void end.then(() => (seconds = Math.floor((performance.now() - from) / 1000)))
  await vi.advanceTimersByTimeAsync(20_000)
  return [await end, seconds]
}

it.each([
  ['the records show it', 0, ['done', 0]],
  ['copies know it', 3000, ['done', 3]],
  ['nobody would wait any longer', 60_000, ['done', 5]],
])('a change ends when %s', async (_, ms, end) => {
  const name = copies('甲店', ms)
  const change = { of: 'book', to: `乙店 ${ms}`, send: async () => name.change('乙店') }
  expect(await endOf(sendChange({ ...change, isDone: async () => (await name.read()) === '乙店' }))).toEqual(end)
})

it.each([
  ['arrived, and is found as soon as a copy has it', 3000, ['done', 3]],
  ['never arrived, which is said when every copy would have it', Infinity, ['网络连接失败', 5]],
])('a change without an answer %s', async (_, ms, end) => {
  const name = copies('甲店', ms)
  const send = () => {
    name.change('乙店')
    return lost()
  }
  const isDone = async () => (await name.read()) === '乙店'
  expect(await endOf(sendChange({ of: 'book', to: `丙店 ${ms}`, send, isDone }))).toEqual(end)
})

/** A form for bills whose answers are all lost, over copies that are three seconds behind. */
function billForm() {
  // `send` makes the bill and then loses the answer, so only the list can tell that it exists.
  // `made` counts how often the server was really asked.
  const bills = copies<{ id: string; text: string }[]>([], 3000)
  const server = { made: 0, isInReach: true }
  const wish = useWish<string, { id: string; text: string }>({
    page: { isOnTop: () => true },
    send: (text) => {
      bills.change([{ id: String(++server.made), text }])
      return lost()
    },
    list: () => (server.isInReach ? bills.read() : lost()),
    idOf: ({ id }) => id,
    holds: ({ text }, sent) => text === sent,
    correct: async () => {},
  })
  wish.prepare('鸡蛋')
  return { wish, server }
}

it('what is new is made once, though the copies lack it when its answer is lost', async () => {
  const { wish, server } = billForm()
  expect(await endOf(wish.make('鸡蛋'))).toEqual(['done', 3])
  expect(server.made).toBe(1)
})

it('what could not be looked for is made once, though a slow answer had told the wrong time', async () => {
  const { wish, server } = billForm()
  hearServerTime(new Date(Date.now() - 5000).toUTCString())
  server.isInReach = false
  // Nobody moves the fake clock here, so this has to fail without waiting. The copies are
  // therefore still three seconds behind at the second try, which must find the first bill and not
  // send another.
  await expect(wish.make('鸡蛋')).rejects.toThrow(UnknownEndError)
  server.isInReach = true
  hearServerTime(new Date().toUTCString())
  expect(await endOf(wish.make('鸡蛋'))).toEqual(['done', 3])
  expect(server.made).toBe(1)
})

it('records that can not be read hold nobody up', async () => {
  // Two failed looks are forgiven and the third, at 800 ms, ends the waiting, hence second 0. A
  // look that never answers is cut off at the limit of 5 seconds, and `lookInTime` itself passes
  // on the first failure.
  expect(await endOf(untilShown(lost))).toEqual(['done', 0])
  expect(await endOf(untilShown(() => new Promise(() => {})))).toEqual(['done', 5])
  expect(await endOf(lookInTime(lost, Boolean))).toEqual(['网络连接失败', 0])
})
