import { computed, ref, shallowRef } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { RefusedError } from '@/base/request/request'
import { updateBill, useMessageImport } from './billWrites'
import { heldFor } from './heldFor'
import { createLedgerBill, fetchLedgerBill, fetchLedgerCategories, fetchLedgerMessages } from './ledgerApi'
import type {
  LedgerBillSaveRequest,
  LedgerCategory,
  LedgerCategoryType,
  LedgerPendingMessage,
  LedgerPendingType,
} from './ledgerRecords'
import type { LedgerSession } from './session'
import type { LedgerBooks } from './useLedgerBooks'
import type { LedgerMonthState } from './useLedgerMonth'

/** What it takes to write into the current book: its categories, orders and refunds to take over, and the writing. */
export function useLedgerEntries(
  { takeGuard }: LedgerSession,
  { bookId }: LedgerBooks,
  { countPending, dropPending }: Pick<LedgerMonthState, 'countPending' | 'dropPending'>,
  { judge }: { judge: (failure: unknown) => void },
) {
  // --- categories

  const askedType = ref<LedgerCategoryType>(1)
  const keyOf = (type: LedgerCategoryType) => `${bookId.value}:${type}`
  const known = shallowRef<ReadonlyMap<string, LedgerCategory[]>>(new Map())
  const inFlight = new Map<string, Promise<LedgerCategory[]>>()
  /** Of the type that was asked for last: an answer for another one is kept, and not shown. */
  const categories = computed(() => known.value.get(keyOf(askedType.value)) ?? [])

  /** Every caller gets the list that it asked for; `force` asks the server again. */
  async function loadCategories(type: LedgerCategoryType, force = false): Promise<LedgerCategory[]> {
    if (!bookId.value) return []
    const holds = takeGuard()
    const key = keyOf(type)
    askedType.value = type
    const cached = known.value.get(key)
    if (cached && !force) return cached

    let request = inFlight.get(key)
    if (!request) {
      const asked = fetchLedgerCategories(bookId.value, type)
        .then((list) => {
          if (holds() && inFlight.get(key) === asked) known.value = new Map(known.value).set(key, list)
          return list
        })
        .finally(() => inFlight.get(key) === asked && inFlight.delete(key))
      inFlight.set(key, asked)
      request = asked
    }
    try {
      const list = await request
      return holds() ? list : []
    } catch (failure) {
      if (holds()) judge(failure)
      throw failure
    }
  }

  /** They have changed by the buyer's hand: neither what is kept nor what is on its way counts any more. */
  function forgetCategories(): void {
    known.value = new Map()
    inFlight.clear()
  }

  // --- orders and refunds that wait to be noted

  const askedPendingType = ref<LedgerPendingType>(1)
  const messages = heldFor<LedgerPendingMessage[]>(() => `${bookId.value}:${askedPendingType.value}`, [])
  const messageLoads = newestWins()

  async function loadPendingMessages(type: LedgerPendingType): Promise<void> {
    if (!bookId.value) return
    const holds = takeGuard()
    const isNewest = messageLoads.start()
    askedPendingType.value = type
    const id = bookId.value
    const answer = await fetchLedgerMessages(type, id)
    if (!holds() || !isNewest()) return
    messages.take(`${id}:${type}`, answer)
    countPending(type, answer.length)
  }

  // --- writing

  /** The write that runs. Its own end makes room for the next, whatever has become of the login by then. */
  const running = shallowRef<symbol>()
  const saving = computed(() => running.value !== undefined)

  /** False when something else is being saved: then nothing was sent. */
  async function whileSaving(write: () => Promise<unknown>): Promise<boolean> {
    if (saving.value) return false
    const own = (running.value = Symbol('write'))
    try {
      await write()
      return true
    } catch (failure) {
      // another phone may have deleted the category, or the whole book: neither must be offered again
      if (failure instanceof RefusedError) loadCategories(askedType.value, true).catch(() => {})
      throw failure
    } finally {
      if (running.value === own) running.value = undefined
    }
  }

  /** `add` writes a new bill; whoever may have to try again passes its own. */
  const saveBill = (
    { id, ...bill }: LedgerBillSaveRequest & { id?: string },
    add: (bill: LedgerBillSaveRequest) => Promise<unknown> = createLedgerBill,
  ): Promise<boolean> => whileSaving(() => (id === undefined ? add(bill) : updateBill({ ...bill, id })))

  const importMessages = useMessageImport()
  async function importPendingMessages(o: { messageIds: string[]; categoryId: string }): Promise<boolean> {
    const type = askedPendingType.value
    if (!bookId.value || !o.messageIds.length) return false
    return whileSaving(async () => {
      await importMessages(type, { ...o, bookId: bookId.value }).catch((failure: unknown) => {
        if (failure instanceof RefusedError) loadPendingMessages(type).catch(() => {}) // some may wait no more
        throw failure
      })
      const left = messages.value.filter(({ id }) => !o.messageIds.includes(id))
      messages.take(`${bookId.value}:${type}`, left)
      dropPending(type, o.messageIds.length)
    })
  }

  function reset(): void {
    forgetCategories()
    messageLoads.cancel()
    messages.forget()
    running.value = undefined
  }

  return {
    stop: reset,
    categories,
    loadCategories,
    forgetCategories,
    askedPendingType,
    pendingMessages: messages,
    loadPendingMessages,
    saving,
    saveBill,
    getBill: (id: string) => fetchLedgerBill(id),
    importPendingMessages,
    reset,
  }
}
export type LedgerEntries = ReturnType<typeof useLedgerEntries>
