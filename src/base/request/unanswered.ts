import { buyerOfPages } from '@/base/login/session'
import { readStorage, removeStorage, writeStorage } from '@/base/storage'
import { tabStorage } from '@/host/frame/tabStorage'

interface Unanswered<T> {
  /** one of `UNANSWERED_KEYS`: a cleared cache keeps those */
  key: string
  /** "" for what is no record */
  idOf: (record: Partial<T>) => string
  /** for each buyer; older ones give way */
  most: number
}

/** Set by `keep`. A record without it is from an older app, and of whoever is here. */
type Owned = { buyerId?: string }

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
 * What a buyer has sent without hearing what became of it: orders, payments. Kept on the phone and shown to nobody else,
 * it outlives the page, the login, a cleared cache and the app. Ids and times only: no texts, no addresses.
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
  const all = (): T[] => ofEverybody().filter(({ buyerId }) => buyerId === undefined || buyerId === buyerOfPages())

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
    /** Its buyer knows what became of it, or need not. He may have logged out meanwhile. */
    forget(id: string): void {
      if (!ofEverybody().some((one) => idOf(one) === id)) return
      unwritten.set(id, null)
      write()
    },
  }
}
