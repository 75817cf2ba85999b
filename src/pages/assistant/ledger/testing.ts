import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, vi } from 'vitest'
import type { HttpRequest } from '@/host/http'
import { memoryStorage, replaceHost, type HostFakes } from '@/host/testing'
import { readBook } from './ledgerRecords'
import { resetLedger } from './useLedger'

type Query = Record<string, string>
type Answer = (query: Query) => unknown

export const personal = readBook({ id: 1, bookType: 2, bookName: '我的个人账本' })
export const team = readBook({ id: 2, bookType: 1, bookName: '幸福烘焙店', isAdmin: 1, ownerUserId: 7 })

/** For the tests of ledger pages: a logged-in buyer with two books, and a backend whose answers can be held back. */
export function useLedgerBackend(fakes: HostFakes = {}) {
  const start = () => ({
    books: [personal, team],
    /** by the end of the path: what it answers, or an Error to refuse, or "lost" */
    answers: {} as Record<string, unknown>,
    sent: [] as [path: string, query: Query][],
    toasts: [] as string[],
    held: new Map<string, Promise<void>>(),
    storage: memoryStorage({ token: 'a.b', user_info: { userId: '7', userType: 1, nickname: '张小禾' } }),
  })
  const backend = start()
  let undo = () => {}

  /** What a book with nothing special answers: its money says whose it is. */
  const usual: Record<string, Answer> = {
    'book/list': () => backend.books,
    'book/monthlyStatistics': ({ bookId, month }) => ({ profitAmount: Number(bookId) * 100 + Number(month) }),
    'bill/findByPage': ({ bookId }) => ({ list: [{ id: `${bookId}0`, bookId, type: 2, amount: 5 }] }),
    'message/pendingCount': () => ({ orderCount: 1 }),
  }

  async function request({ url, data }: HttpRequest) {
    const [path = '', search = ''] = (url.split('/ledger/buyer/')[1] ?? '').split('?')
    const query = { ...Object.fromEntries(new URLSearchParams(search)), ...(data as Query) }
    if (path) backend.sent.push([path, query])
    const given = backend.answers[path]
    const answer = typeof given === 'function' ? (given as Answer)(query) : (given ?? usual[path]?.(query) ?? null)
    await backend.held.get(path)
    if (answer === 'lost') throw Object.assign(new Error(), { errMsg: 'request:fail' })
    const body = answer instanceof Error ? { code: '500', message: answer.message } : { code: '0', data: answer }
    return { statusCode: 200, data: body, header: {} }
  }

  beforeEach(() => {
    vi.useFakeTimers({ now: new Date(2026, 2, 5) })
    Object.assign(backend, start())
    undo = replaceHost({
      storage: backend.storage,
      network: { networkType: async () => ({ networkType: 'wifi' }) },
      http: { request },
      log: { log: () => {} },
      ...fakes,
      ui: { toast: ({ title }) => void backend.toasts.push(title), ...fakes.ui },
    })
    setActivePinia(createPinia())
  })
  afterEach(() => {
    resetLedger()
    undo()
    vi.useRealTimers()
  })

  return {
    backend,
    /** Answers of this path wait until the result is called. They are what the server knew when it was asked. */
    hold(path: string) {
      let release = () => {}
      const held = new Promise<void>((resolve) => (release = resolve))
      backend.held.set(path, held)
      return async () => {
        if (backend.held.get(path) === held) backend.held.delete(path)
        release()
        await settle()
      }
    },
    count: (path: string) => backend.sent.filter(([sent]) => sent === path).length,
  }
}

/** Lets everything run that has not been held back. */
export const settle = () => vi.advanceTimersByTimeAsync(0)
