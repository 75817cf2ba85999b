import { shallowReactive } from 'vue'
import { isHandledAuthError } from '@/base/login/authError'
import { sameAccount } from '@/base/lateAnswers'
import { modal } from '@/host/ui'
import { lookInTime, untilShown } from './behind'
import { DroppedError } from './droppedError'
import { RefusedError, UnansweredError, UnknownEndError } from './request'
import { noteMoment, timeSinceMoment } from './serverTime'

/**
 * For forms that make something new, an address say. The answer got lost, the buyer taps "保存" again: was the address
 * made? A wish looks for it before it sends anything, so that there is one and not two, also when he has corrected the
 * text in between. It begins when the form opens and ends when the record is known to be there.
 */

export interface Making<S, R> {
  /** `known` are the ids that stood in its place before, where they could be read. */
  send: (wanted: S, known?: string[]) => Promise<R | null | undefined | void>
  /**
   * All records among which the new one would stand, to the last page (`everyRecord`). Can't it read them all, it fails:
   * the new one may stand on the page that is missing.
   */
  list: (sent: S) => Promise<R[]>
  idOf: (record: R) => string
  /** Whether the record holds what was sent. Whatever the server keeps of it counts: others may want nearly the same. */
  holds: (record: R, sent: S) => boolean
  /**
   * The record is there, but with what the buyer has sent before he corrected it: change it, tell him by an error what
   * stands there, or take it away and answer with `again()`. One that was deleted on another phone is made anew.
   */
  correct: (record: R, wanted: S, again: () => Promise<R | undefined>) => Promise<unknown>
  /** For lists that differ with what is sent: names the one that `list` asks for. */
  placeOf?: (sent: S) => string
  /** The page of the form: nobody is asked who looks at another one. */
  page: { isOnTop: () => boolean }
}

export interface Try<S> {
  sent: S
  /** what stood in its place before anything was sent there; absent when nobody knows */
  known?: string[]
  /** ms; some time later all of the server's records know what it has made */
  sentAt?: number
}
/** Goes with the form's draft when an ended login, a reload or the phone takes the page away. */
export interface WishState<S = unknown, R = unknown> {
  /** still without an answer, in the order of their sending */
  tries: Try<S>[]
  /** the record that they made, once it was seen */
  made?: { record: R; sent: S; isUnsure?: boolean }
  /** on its way, perhaps from a page that an ended login has taken away */
  running?: Promise<unknown>
}

/** "unknown": nobody can say whether it is there. */
type Look<R, S> = { record: R; sent: S } | 'none' | 'unknown'

const isSame = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b)

/** For what makes something new, and perhaps has done so already. */
async function askToSendAgain(): Promise<boolean> {
  const { confirm } = await modal({
    title: '上次提交没有收到结果',
    content: '它可能已经成功。继续提交，可能会重复。',
    confirmText: '继续提交',
    cancelText: '暂不提交',
  })
  return confirm
}

export function useWish<S, R>(making: Making<S, R>) {
  const placeOf = making.placeOf ?? (() => '')
  /** what stands in each place, as far as it was read before something was sent there */
  const before = new Map<string, { known?: string[] }>()
  /** Can be watched: the draft has to know at once what was sent. */
  let state: WishState<S, R> = shallowReactive({ tries: [] })

  /**
   * When the form opens: reads what is there already, so that a look after a lost answer can tell the new record from an
   * old one with the same text. An answer that comes after the first sending is dropped: the new one may be in it.
   */
  function prepare(sent: S): void {
    const place = placeOf(sent)
    if (before.has(place)) return
    const read: { known?: string[] } = {}
    before.set(place, read)
    making.list(sent).then(
      (records) => {
        if (!state.tries.some((one) => placeOf(one.sent) === place)) read.known = records.map(making.idOf)
      },
      () => before.delete(place),
    )
  }

  async function lookOnce(): Promise<Look<R, S>> {
    const lists = new Map<string, Promise<R[]>>()
    let isUnknown = false
    for (const { sent, known } of [...state.tries].reverse()) {
      const place = placeOf(sent)
      const list = lists.get(place) ?? making.list(sent)
      lists.set(place, list)
      const records = (await list).filter((one) => making.holds(one, sent) && !known?.includes(making.idOf(one)))
      const [record] = records
      if (record !== undefined && known) return { record, sent }
      isUnknown ||= record !== undefined
    }
    return isUnknown ? 'unknown' : 'none'
  }

  /** "none" counts when all of the server's records must know the last try. */
  function look(): Promise<Look<R, S>> {
    const passed = Math.min(...state.tries.map(({ sentAt = 0 }) => timeSinceMoment(sentAt)))
    return lookInTime(lookOnce, (seen) => typeof seen !== 'string', passed)
  }

  async function lookPatiently(): Promise<Look<R, S>> {
    try {
      return await look()
    } catch (failure) {
      if (isHandledAuthError(failure)) throw failure
      return 'unknown'
    }
  }

  const again = (wanted: S): Promise<R | undefined> => {
    state.made = undefined
    state.tries = []
    return send(wanted)
  }

  const isThere = async ({ record, sent }: { record: R; sent: S }) =>
    (await making.list(sent)).some((one) => making.idOf(one) === making.idOf(record))

  /** The record was made by an earlier try. Has the buyer corrected the text since, it is changed. */
  async function settle(wanted: S): Promise<R | undefined> {
    const { made } = state
    if (!made) return undefined
    if (made.isUnsure || !isSame(made.sent, wanted)) {
      made.isUnsure = true // until this is answered nobody knows what it holds
      const isSameAccount = sameAccount()
      const renewed = await making
        .correct(made.record, wanted, () => again(wanted))
        .catch(async (failure: unknown) => {
          const isRefused = failure instanceof RefusedError && state.made === made
          if (!isRefused || (await isThere(made).catch(() => true))) throw failure
          return isSameAccount() ? again(wanted) : undefined
        })
      if (!isSameAccount()) throw new DroppedError()
      if (state.made !== made) return renewed as R | undefined
    }
    end()
    return made.record
  }

  const isListed = async (sent: S, made?: R, known?: string[]) =>
    (await making.list(sent)).some((one) =>
      made ? making.idOf(one) === making.idOf(made) : making.holds(one, sent) && !known?.includes(making.idOf(one)),
    )

  /**
   * An ended login took the form away while it was sending, and the buyer may have it open again: what was sent stays
   * noted for that one, also when this one hears of its success.
   */
  let isHandedOn = false

  function end(): void {
    if (isHandedOn) return
    state.tries = []
    state.made = undefined
    before.clear() // what was made now stands there too
  }

  async function send(wanted: S): Promise<R | undefined> {
    const place = placeOf(wanted)
    const earlier = state.tries.find((one) => placeOf(one.sent) === place)
    const mine: Try<S> = { sent: wanted, known: earlier ? earlier.known : before.get(place)?.known }
    mine.sentAt = noteMoment()
    state.tries = [...state.tries, mine]
    const isSameAccount = sameAccount()
    try {
      const answer = await making.send(wanted, mine.known)
      if (!isSameAccount()) throw new DroppedError() // found again, should he come back to this form
      await untilShown(() => isListed(wanted, answer ?? undefined, mine.known))
      if (!isSameAccount()) throw new DroppedError()
      end()
      return answer ?? undefined
    } catch (failure) {
      if (failure instanceof DroppedError) throw failure
      // refused: this try has made nothing. An earlier one without an answer still may have
      const isLost = failure instanceof UnansweredError
      if (isLost) mine.sentAt = noteMoment() // it may have acted just now
      state.tries = state.tries.filter((one) => isLost || one !== mine)
      if (!state.tries.length || isHandledAuthError(failure)) throw failure
      const seen = await look().catch(() => 'unknown' as const)
      if (!isSameAccount()) throw new DroppedError()
      // the server may still be at it: the next try looks again
      if (typeof seen === 'string') throw isLost && seen === 'unknown' ? new UnknownEndError() : failure
      state.made = seen
      return settle(wanted)
    }
  }

  async function fulfil(wanted: S): Promise<R | undefined> {
    const isSameAccount = sameAccount()
    if (!state.made && state.tries.length) {
      const seen = await lookPatiently()
      if (typeof seen !== 'string') state.made = seen
      else if (seen === 'unknown' && !(making.page.isOnTop() && (await askToSendAgain()))) throw new DroppedError()
      if (!isSameAccount()) throw new DroppedError()
    }
    return state.made ? settle(wanted) : send(wanted)
  }

  /** of this page */
  let running: Promise<R | undefined> | undefined

  async function run(wanted: S): Promise<R | undefined> {
    const mine = state
    const isSameAccount = sameAccount()
    await mine.running?.catch(() => {})
    if (!isSameAccount()) throw new DroppedError()
    const sending = fulfil(wanted)
    mine.running = sending
    try {
      return await sending
    } finally {
      mine.running = undefined
      running = undefined
    }
  }

  return {
    prepare,
    /**
     * Makes it once, however often it has to be sent; a second tap joins the first. The answer is the record, where the
     * server tells it.
     */
    make: (wanted: S): Promise<R | undefined> => (running ??= run(wanted)),
    /** What an earlier try has made, if that can be seen and is meant; the wish ends with it. Sends nothing. */
    async find(isMeant: (record: R) => boolean): Promise<R | undefined> {
      const isSameAccount = sameAccount()
      const seen = state.made ?? (state.tries.length ? await look().catch(() => 'unknown' as const) : 'none')
      if (typeof seen === 'string' || !isMeant(seen.record) || !isSameAccount()) return undefined
      end()
      return seen.record
    },
    /** For `useDraft`: what goes with the draft, undefined when nothing is open. */
    held: (): WishState | undefined => (state.tries.length || state.made || state.running ? state : undefined),
    /** The page goes with its login; the next one with this form resumes what is held. */
    handOn: () => void (isHandedOn = state.running !== undefined),
    resume(held: WishState): void {
      state = shallowReactive(held as WishState<S, R>)
    },
    /**
     * What pages that are gone have sent without an answer. It counts unless this wish has something open itself; what
     * is not `isMeant` any more is left to whoever remembers it.
     */
    recall(tries: Try<S>[], isMeant: (sent: S) => boolean): boolean {
      if (!state.running) {
        state.tries = state.tries.filter(({ sent }) => isMeant(sent))
        if (state.made && !isMeant(state.made.sent)) state.made = undefined
      }
      const isFree = !(state.tries.length || state.made || state.running)
      if (isFree) state.tries = tries
      return isFree && tries.length > 0
    },
  }
}
