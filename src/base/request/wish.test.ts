/*
 * Drives `useWish` through lost, dropped and refused sendings against a small server in memory. A
 * test lines up one fate for each sending, calls `make` once or more, and compares how it ended,
 * which rows stand on the server, how many sendings arrived and which questions the buyer was
 * asked. Whether `prepare` has read the list before the first sending decides much: only then can
 * a fitting row be told from an older one without a question.
 */
import { beforeEach, expect, it } from 'vitest'
import { memoryStorage, replaceHost } from '@/host/testing'
import { RefusedError, UnansweredError, UnknownEndError } from './request'
import { useWish, type WishState } from './wish'

interface Post {
  title: string
  price: number
}
type Kept = Post & { id: string }
/** What becomes of a sending; "lost" ones are kept all the same, "dropped" ones never arrived. */
type Fate = 'ok' | 'lost' | 'dropped' | 'refused' | 'gone'

const UNKNOWN = new UnknownEndError().message
const lost = () => new UnansweredError('网络连接失败')
let asked: string[]
let answer: boolean
const logIn = (userId: string) =>
  replaceHost({
    storage: memoryStorage({ user_info: { userId } }),
    ui: {
      // Notes each question by its title and answers it with `answer`, so an empty `asked` proves
      // that the buyer was not bothered.
      modal: async ({ title }) => {
        asked.push(title)
        return { confirm: answer, cancel: !answer }
      },
    },
  })
beforeEach(() => {
  asked = []
  answer = true
  logIn('7')
})

/** A server that keeps posts, and a form that sends them. */
function story(rows: Kept[] = []) {
  // `fates` are used up one for each sending, and "ok" follows when none is left; `isDown` stops
  // only the list; `meanwhile` runs while a sending is under way.
  const server = { rows: [...rows], fates: [] as Fate[], isDown: false, sent: 0, meanwhile: () => {} }
  const form = () =>
    useWish<Post, Kept>({
      async send(post) {
        server.sent++
        server.meanwhile()
        const fate = server.fates.shift() ?? 'ok'
        // A plain error, not an `UnansweredError`: the wish strikes this try from its open ones.
        if (fate === 'refused') throw new Error('标题含有违规内容')
        // "lost" and "dropped" throw the same error and differ only in whether the row is there,
        // so the form has to look at the list to tell them apart.
        if (fate !== 'dropped') server.rows.push({ ...post, id: `new ${server.sent}` })
        if (fate !== 'ok') throw lost()
      },
      async list() {
        if (server.isDown) throw lost()
        return [...server.rows]
      },
      idOf: ({ id }) => id,
      holds: (one, post) => one.title === post.title && one.price === post.price,
      async correct(one, post) {
        // Both refusals are of the same class. The wish tells "too dear" from "deleted" by looking
        // whether the record is still listed.
        if (post.price > 5000) throw new RefusedError('价格过高')
        if (!server.rows.some(({ id }) => id === one.id)) throw new RefusedError('发布记录不存在')
        server.rows = server.rows.map((row) => (row.id === one.id ? { ...post, id: one.id } : row))
      },
      page: { isOnTop: () => true },
    })
  return { server, form, held: () => server.rows.map(({ title, price }) => `${title} ${price}`) }
}
const cheap = { title: '烤箱', price: 39.9 }
const dear = { title: '烤箱', price: 2600 }
/**
 * Turns an ending into a text to compare; a failure without a message, as when a sending is given
 * up, reads "nothing to tell".
 */
const settled = (promise: Promise<unknown>) =>
  promise.then(
    () => 'done',
    (failure: Error) => failure.message || 'nothing to tell',
  )

it('takes what the server made of a sending whose answer was lost', async () => {
  const { server, form, held } = story()
  const wish = form()
  wish.prepare(cheap)
  // Gives the list that `prepare` asked for its turn: `known` is then [], and a row that fits
  // later counts as new.
  await Promise.resolve()
  server.fates = ['lost']
  expect(await settled(wish.make(cheap))).toBe('done')
  expect([held(), server.sent]).toEqual([['烤箱 39.9'], 1])
})

it('corrects what has arrived to what the buyer wants now', async () => {
  const { server, form, held } = story()
  const wish = form()
  wish.prepare(cheap)
  await Promise.resolve()
  server.fates = ['lost']
  // The look after the lost answer fails too, so the first `make` ends unknown. The second finds
  // the 39.9 row, sees that 2600 is wanted, and corrects it without another sending.
  server.isDown = true
  expect(await settled(wish.make(cheap))).toBe(UNKNOWN)
  server.isDown = false
  expect([await settled(wish.make(dear)), held(), server.sent, asked]).toEqual(['done', ['烤箱 2600'], 1, []])
})

it('makes anew what was deleted on another phone before it could be corrected', async () => {
  const { server, form, held } = story()
  const wish = form()
  wish.prepare(cheap)
  await Promise.resolve()
  server.fates = ['lost']
  server.isDown = true
  await settled(wish.make(cheap))
  server.isDown = false
  expect(await settled(wish.make({ ...cheap, price: 9000 }))).toBe('价格过高') // another reason, and it is still there
  expect(held()).toEqual(['烤箱 39.9'])
  // The wish still holds the row as made. Its correction is now refused, the list no longer has
  // it, and so 2600 is sent as new.
  server.rows = []
  expect([await settled(wish.make(dear)), held(), asked]).toEqual(['done', ['烤箱 2600'], []])
})

// Columns: rows there before, whether the first sending arrived, whether he continues, how the
// second `make` ends, and what is left on the server.
it.each<[string, Kept[], boolean, boolean, string, string[]]>([
  ['asks where a record fits that may have been there before', [], true, true, 'done', ['烤箱 39.9', '烤箱 39.9']],
  ['sends nothing when he declines', [], true, false, 'nothing to tell', ['烤箱 39.9']],
])('%s', async (_, rows, hasArrived, continues, end, left) => {
  const { server, form, held } = story(rows)
  const wish = form() // nobody has read what was there before
  answer = continues
  server.fates = [hasArrived ? 'lost' : 'dropped']
  expect(await settled(wish.make(cheap))).toBe(UNKNOWN)
  expect([await settled(wish.make(cheap)), held(), asked]).toEqual([end, left, ['上次提交没有收到结果']])
})

it('sends again without a question what a whole list proves missing', async () => {
  const { server, form, held } = story()
  const wish = form()
  // No row fits what was sent, so the look ends in "none" even though nothing was read beforehand,
  // and the second sending needs no question.
  server.fates = ['dropped']
  await settled(wish.make(cheap))
  expect([await settled(wish.make(cheap)), held(), asked]).toEqual(['done', ['烤箱 39.9'], []])
})

it('asks while the list cannot be read, and never takes a refusal for the end of an earlier try', async () => {
  const { server, form, held } = story()
  const wish = form()
  wish.prepare(cheap)
  await Promise.resolve()
  // The second try is asked about, as the list is down, and then refused. Only that try is struck
  // out; the first stays open, and the last `make` finds its row instead of sending a third time.
  server.fates = ['lost', 'refused']
  server.isDown = true
  await settled(wish.make(cheap))
  expect(await settled(wish.make({ ...cheap, title: '违规' }))).toBe('标题含有违规内容')
  server.isDown = false
  expect([await settled(wish.make(cheap)), held(), asked.length]).toEqual(['done', ['烤箱 39.9'], 1])
})

it('goes on with the draft of the same form after an ended login', async () => {
  const { server, form, held } = story()
  const first = form()
  first.prepare(cheap)
  await Promise.resolve()
  server.fates = ['lost']
  server.isDown = true
  await settled(first.make(cheap))
  server.isDown = false
  const second = form()
  // The tries carry their `known` ids along, so the second form needs no `prepare` of its own.
  second.resume(first.held() as WishState)
  expect([await settled(second.make(dear)), held(), second.held()]).toEqual(['done', ['烤箱 2600'], undefined])
})

it('finds what was still on its way when the form went with its login', async () => {
  const { server, form, held } = story()
  const first = form()
  first.prepare(cheap)
  await Promise.resolve()
  const sending = settled(first.make(cheap))
  // Lets `make` get as far as noting its sending as running. Before that, `held` would give
  // undefined and `handOn` would see nothing on its way.
  await Promise.resolve()
  const second = form()
  // From here the first form leaves its try noted even though it succeeds; the second waits for
  // it, finds the row and corrects it to 2600.
  first.handOn()
  second.resume(first.held() as WishState)
  expect([await settled(second.make(dear)), await sending]).toEqual(['done', 'done'])
  expect([held(), server.sent, second.held()]).toEqual([['烤箱 2600'], 1, undefined])
})

it('tells another buyer nothing, and joins a second tap', async () => {
  const { server, form } = story()
  const wish = form()
  // The login changes during the sending, so its success is kept from buyer 8. Both taps share one
  // promise and end alike, with one sending.
  server.meanwhile = () => logIn('8')
  const taps = [wish.make(cheap), wish.make(cheap)].map(settled)
  expect([await Promise.all(taps), server.sent]).toEqual([['nothing to tell', 'nothing to tell'], 1])
})
