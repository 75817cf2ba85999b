import { buyerOfPages } from '@/base/login/session'
import { readStorage, removeStorage, writeStorage } from '@/base/storage'
import { toText } from '@/base/values'
import { tabStorage } from '@/host/frame/tabStorage'
import { noteMoment, timeSinceMoment } from './serverTime'

interface Unanswered<T> {
  /** one of `UNANSWERED_KEYS`: a cleared cache keeps those */
  key: string
  /** "" for what is no record */
  idOf: (record: Partial<T>) => string
  /** for each buyer; older ones give way */
  most: number
}

/** Set by `keep`. */
type Owned = { buyerId: string }

type Changes<T> = [id: string, record: T | null][]

function readTab<T>(key: string): Changes<T> {
  try {
    return JSON.parse(tabStorage.get(key) ?? '[]') as Changes<T>
  } catch {
    return [] // blocked, like the other storage perhaps
  }
}

function writeTab<T>(key: string, changes: Changes<T>): void {
  try {
    if (changes.length) tabStorage.set(key, JSON.stringify(changes))
    else tabStorage.remove(key)
  } catch {
    // then they last as long as the app runs
  }
}

/**
 * What a buyer has sent without hearing what became of it: orders, payments, refunds. Kept on the phone and shown to
 * nobody else, it outlives the page, the login, a cleared cache and the app. Ids and times only: no texts, no addresses.
 */
export function unansweredRecords<T extends object>({ key, idOf, most }: Unanswered<T>) {
  type Kept = T & Owned
  /** What a full storage did not take, by id; null for a record that is gone. The tab keeps it over a reload. */
  const unwritten = new Map(readTab<Kept>(key))

  /** Read each time: another tab may have written. */
  function ofEverybody(): Kept[] {
    const stored = [readStorage(key)].flat().filter((one): one is Kept => idOf(Object(one) as Partial<T>) !== '')
    const newest = [...unwritten.values()].filter((one) => one !== null).reverse()
    return [...newest, ...stored.filter((one) => !unwritten.has(idOf(one)))]
  }

  function write(): void {
    const records = ofEverybody()
    if (records.length ? writeStorage(key, records) : removeStorage(key)) unwritten.clear()
    writeTab(key, [...unwritten])
  }

  /** newest first */
  const all = (): T[] => ofEverybody().filter(({ buyerId }) => buyerId === buyerOfPages())

  return {
    all,
    /** Also renews the record with the same id, which stays its buyer's. */
    keep(record: T): void {
      const id = idOf(record)
      const buyerId = ofEverybody().find((one) => idOf(one) === id)?.buyerId ?? buyerOfPages()
      const others = all().filter((one) => idOf(one) !== id)
      for (const tooOld of others.slice(most - 1)) unwritten.set(idOf(tooOld), null)
      unwritten.delete(id) // to come first
      unwritten.set(id, { ...record, buyerId })
      write()
    },
    /** It keeps its place among the others. */
    change(id: string, news: Partial<T>): void {
      for (const one of ofEverybody().reverse()) {
        unwritten.delete(idOf(one))
        unwritten.set(idOf(one), idOf(one) === id ? { ...one, ...news } : one)
      }
      write()
    },
    /** Its buyer knows what became of it, or need not. He may have logged out meanwhile. */
    forget(id: string): void {
      if (!ofEverybody().some((one) => idOf(one) === id)) return
      unwritten.set(id, null)
      write()
    },
  }
}

interface Sendings {
  /** one of `UNANSWERED_KEYS` */
  key: string
  /** ms: later, who sends the same wants it again */
  rememberedFor: number
}

/** What makes something new each time it is sent: who sends the like again hears of the first one before. */
export function unheardSendings<T extends { id: string }>({ key, rememberedFor }: Sendings) {
  type Sent = T & { /** ms */ sentAt: number }
  const records = unansweredRecords<Sent>({ key, idOf: ({ id }) => toText(id), most: 20 })
  const unheard = () => records.all().filter(({ sentAt }) => timeSinceMoment(sentAt) < rememberedFor)

  return {
    unheard,
    keep: records.keep,
    forget: records.forget,
    /** Before it is sent, and sent again. */
    remember(sending: T) {
      const { id } = sending
      const earlier = unheard().find((one) => one.id === id)
      const sent: Sent = { ...sending, sentAt: noteMoment() }
      records.keep(sent)
      return {
        sent,
        /** This try made nothing; an earlier one that nobody has answered may have. */
        refused: () => (earlier ? records.keep(earlier) : records.forget(id)),
      }
    },
  }
}
