import { clock } from './clock'
import { db, type Db } from './kit'

/** ms; set by the control `lag.set`. 0: every answer is up to date. */
export const lag = {
  /** Reads answer from copies that are so far behind. */
  ms: 0,
  /** so long after he has paid, a buyer's money is known */
  money: 0,
  /** and so long after that his order is marked as paid */
  order: 0,
}

/** Logins, catalogue, files and what the company writes come from elsewhere, and messages are pushed. */
const upToDate: (keyof Db)[] = [
  'names',
  'login',
  'catalog',
  'media',
  'cms',
  'shop',
  'storefront',
  'logistics',
  'analytics',
  'chat',
]

/** The records as they were before each change, oldest first. */
let copies: { until: number; records: Partial<Db> }[] = []

export function endLag(): void {
  Object.assign(lag, { ms: 0, money: 0, order: 0 })
  copies = []
}

/** Before anything changes. */
export function copyRecords(): void {
  if (!lag.ms) return
  copies = copies.filter(({ until }) => until > clock.now() - lag.ms)
  const lagging = Object.entries(db).filter(([name]) => !upToDate.includes(name as keyof Db))
  copies.push({ until: clock.now(), records: structuredClone(Object.fromEntries(lagging)) })
}
clock.beforeJob = copyRecords

/** POSTs that only read; the price preview is none of them, and always up to date. */
const READING = /\/(\w*page\w*|mine|jobs-public|calculateRefundAmount)$/i

/** Runs what answers a call: a reading one on the records of `lag.ms` ago. */
export function answerBehind<T>(method: string, path: string, answer: () => T): T {
  if (!lag.ms) return answer()
  if (method !== 'GET' && !READING.test(path)) {
    copyRecords()
    return answer()
  }
  const behind = copies.find(({ until }) => until > clock.now() - lag.ms)
  if (!behind) return answer()
  const present = { ...db }
  Object.assign(db, behind.records)
  try {
    return answer()
  } finally {
    Object.assign(db, present)
  }
}
