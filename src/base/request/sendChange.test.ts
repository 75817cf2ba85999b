/*
 * Runs sendChange against made-up servers: send and isDone are closures that answer, refuse or
 * lose the answer. Each outcome is boiled down to a text, "done" or the failure's message, and
 * compared. The map of lost answers lives in the module and outlasts a test, so the tests that
 * lose one count up `records` to get a record name of their own.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { memoryStorage, replaceHost } from '@/host/testing'
import { UnansweredError, UnknownEndError } from './request'
import { sendChange } from './sendChange'

const UNKNOWN = new UnknownEndError().message
/**
 * The class decides, not the text: only an UnansweredError marks a change as perhaps carried out.
 */
const lost = () => Promise.reject(new UnansweredError('网络连接失败'))
const refused = () => Promise.reject(new Error('地址不存在'))
const logIn = (userId: string) => replaceHost({ storage: memoryStorage({ user_info: { userId } }) })
beforeEach(() => logIn('7'))

let records = 0
const deletion = (send: () => Promise<unknown>, isDone: () => Promise<boolean>) => ({
  of: `address ${records}`,
  to: 'deleted',
  send,
  isDone,
})
const endOf = (change: Promise<void>) => change.then(() => 'done').catch((failure: Error) => failure.message)

// In the last row isDone would say true but is not asked, since no answer was lost before the
// refusal.
it.each<[string, (() => Promise<unknown>)[], () => Promise<boolean>, string[]]>([
  ['was carried out though its answer was lost', [lost], async () => true, ['done']],
  ['never arrived, and goes out again', [lost, async () => 1], async () => false, ['网络连接失败', 'done']],
  ['nobody knows of, and goes out again', [lost, async () => 1], refused, [UNKNOWN, 'done']],
  ['is refused', [refused], async () => true, ['地址不存在']],
])('a change that %s', async (_, sends, isDone, ends) => {
  records++
  const seen = []
  for (const send of sends) seen.push(await endOf(sendChange(deletion(send, isDone))))
  expect(seen).toEqual(ends)
})

it('takes the refusal of a second try for what the first one has done', async () => {
  records++
  const isDone = vi.fn<() => Promise<boolean>>().mockResolvedValue(true)
  // The first two tries use up one rejection each, so the third, refused as well, reads true.
  isDone.mockRejectedValueOnce('down').mockRejectedValueOnce('down')
  expect(await endOf(sendChange(deletion(lost, isDone)))).toBe(UNKNOWN)
  expect(await endOf(sendChange(deletion(refused, isDone)))).toBe(UNKNOWN)
  expect(await endOf(sendChange(deletion(refused, isDone)))).toBe('done')
})

it('knows a lost change again, though another phone has had its part in what was sent', async () => {
  records++
  // The first try wants 甲 but sends 甲 and 乙, and is remembered under both contents. The second
  // can't read, yet finds its content there; 丙 matches neither, so its plain failure stands.
  const reads = [async () => ['甲', '乙'], lost]
  const change = (wanted: string[]) =>
    endOf(
      sendChange({
        of: `title ${records}`,
        to: JSON.stringify(wanted),
        read: () => (reads.shift() ?? lost)(),
        send: lost,
        isDone: lost,
      }),
    )
  expect([await change(['甲']), await change(['甲', '乙']), await change(['丙'])]).toEqual([
    UNKNOWN,
    UNKNOWN,
    '网络连接失败',
  ])
})

it('sends the changes of a record one after the other, and the same one once', async () => {
  records++
  const sent: string[] = []
  const rename = (to: string) =>
    sendChange({ of: 'book', to, send: async () => void sent.push(to), isDone: async () => false })
  // The second call gets the running promise of the same `to`; the third differs and waits for it
  // to end.
  await Promise.all([rename('甲店'), rename('甲店'), rename('乙店')])
  expect(sent).toEqual(['甲店', '乙店'])
})

it("keeps a buyer's late answer from the next one", async () => {
  records++
  const change = endOf(
    sendChange(
      deletion(
        async () => logIn('8'),
        async () => true,
      ),
    ),
  )
  // Buyer 8 is there once send returns, so the account check throws a DroppedError before isDone
  // is asked.
  expect(await change).toBe('')
})
