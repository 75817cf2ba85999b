import type { WebSocket } from 'ws'
import { Fields } from './fields'

export { clock, time, SECOND, MINUTE, HOUR, DAY } from './clock'
export { Fields } from './fields'
export { picture, tones, type Picture, type Shape, type Tone } from './picture'

/** An account; kept by the login family. */
export interface Buyer {
  id: string
  phone: string
  nickname: string
  avatar: string
  /** 1 enterprise, 2 personal */
  userType: number
  /** 0 none, 1 pending, 2 approved, 3 refused */
  certStatus: 0 | 1 | 2 | 3
  gender: number
  birthday: string
  isNewUser: boolean
  isPromoter: boolean
  promoterId: string
  createdTime: string
}

/** The state of the sandbox. Each family declares its own slice and writes no other. */
export interface Db {
  /** ids behind the names of the seed data, such as "shop.full" */
  names: Record<string, string>
}
export const db = { names: {} } as Db

/** What one family tells the others; a family may declare its own beside its slice. Lines are what the order held: they give back or count stock. */
export interface Events {
  'order.paid': { buyerId: string; orderId: string; subOrderId: string; lines: Line[] }
  /** `userCouponId`: set when no part of the order is left, so the coupon goes back */
  'order.cancelled': { buyerId: string; orderId: string; subOrderId: string; lines: Line[]; userCouponId?: string }
  /** `amount`: cents */
  'aftersale.refunded': { buyerId: string; subOrderId: string; orderItemIds: string[]; amount: number }
  /** after how many seconds the merchants do by themselves what is open; 0: never */
  'merchant.auto': { seconds: number }
  'certification.changed': { buyerId: string; certStatus: Buyer['certStatus'] }
  /** a login ended by the buyer, by the platform or by its age */
  'login.revoked': { buyerId: string; token: string }
  /** asked before an account is closed: whoever objects adds to the lists */
  'account.closing': { buyerId: string; blockers: string[]; aftersaleDeadlines: number[] }
}
export interface Line {
  skuId: string
  quantity: number
}

/** Throw it to refuse a call with a text for the buyer. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly code = '500',
    readonly status = 200,
  ) {
    super(message)
  }
}

/** One call: its fields whatever way they came (query, body, path), and who calls. */
export class Call<B = Buyer> extends Fields {
  constructor(
    readonly request: Request,
    readonly query: Record<string, string | string[]>,
    readonly body: Record<string, unknown>,
    readonly params: Record<string, string>,
    readonly buyer: B,
  ) {
    super({ ...query, ...body, ...params })
  }
}

type Method = 'GET' | 'POST' | 'PUT' | 'DELETE'
type Answer<B> = (c: Call<B>, db: Db) => unknown

export interface Family {
  name: string
  /** families whose seed runs first */
  after?: string[]
  /**
   * "POST apis/…" needs a login, "○ GET apis/…" answers visitors too. Other hosts are written out
   * ("○ GET https://map.sandbox.test/…"), know no login and answer without an envelope.
   * The result is the answer's `data`; `raw()` answers as it stands.
   */
  routes?: { [call: `○ ${Method} ${string}`]: Answer<Buyer | null>; [call: `${Method} ${string}`]: Answer<Buyer> }
  /** "name { field, other? }": the fields become the inputs of the controls page */
  controls?: Record<string, (args: Fields, db: Db) => unknown>
  on?: { [E in keyof Events]?: (event: Events[E], db: Db) => void }
  /** WebSocket addresses of the sandbox itself, such as "/im" */
  sockets?: Record<string, (socket: WebSocket, db: Db) => void>
  /** Creates the family's slice, with the data that every start begins with. */
  seed?(db: Db): void
}

export const defineFamily = (family: Family): Family => family

const listeners = new Map<string, ((event: never, db: Db) => void)[]>()

export function listen(on: NonNullable<Family['on']>): void {
  for (const [event, listener] of Object.entries(on)) {
    listeners.set(event, [...(listeners.get(event) ?? []), listener])
  }
}
export function emit<E extends keyof Events>(event: E, payload: Events[E]): void {
  for (const listener of listeners.get(event) ?? []) listener(payload as never, db)
}

let made = 0

/** 19 digits and odd: a client that rounds ids to a number never finds them again. */
export function newId(): string {
  return String(1_900_000_000_000_000_001n + BigInt(++made) * 7_306n)
}
export function restartIds(): void {
  made = 0
}

/** Gives an id a name of the seed data; `db.names` and the control `names` find it. */
export function name(label: string, id: string): string {
  db.names[label] = id
  return id
}
export function named(label: string): string {
  const id = db.names[label]
  if (!id) throw new Error(`sandbox: no seed is named "${label}"`)
  return id
}

/** Numbered pages: reads `pageNum` and `pageSize`. */
export function page<T>(c: Fields, all: readonly T[]) {
  const pageNum = Math.max(1, c.number('pageNum', 1))
  const pageSize = Math.max(1, c.number('pageSize', 10))
  return {
    list: all.slice((pageNum - 1) * pageSize, pageNum * pageSize),
    total: all.length,
    pageNum,
    pageSize,
    pages: Math.ceil(all.length / pageSize),
  }
}

/** Cursor pages: reads `pageSize` and `cursor`. */
export function cursor<T>(c: Fields, all: readonly T[]) {
  const from = c.has('cursor') ? Number.parseInt(c.text('cursor').slice(1), 36) || 0 : 0
  const to = from + Math.max(1, c.number('pageSize', 10))
  const hasMore = to < all.length
  return { list: all.slice(from, to), nextCursor: hasMore ? `c${to.toString(36)}` : null, hasMore }
}

/** An answer without envelope: a file, a page, a status of its own. */
export function raw(
  body: BodyInit | null,
  o: { status?: number; type?: string; headers?: Record<string, string> } = {},
) {
  return new Response(body, {
    status: o.status ?? 200,
    headers: { ...(o.type ? { 'content-type': o.type } : {}), ...o.headers },
  })
}

/** Newest first, as every list of a buyer's own records. */
export const newestFirst = <T extends { createdTime: string }>(a: T, b: T) => b.createdTime.localeCompare(a.createdTime)

let running = ''
/** http://127.0.0.1:PORT of the running sandbox, for addresses that it hands out. */
export const origin = () => running
export function setOrigin(address: string): void {
  running = address
}
