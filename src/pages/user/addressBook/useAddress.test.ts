/*
 * Runs the address book against a small server in memory and checks the cards, the store and the
 * toasts when answers come late, get lost or are refused. A request first goes through `answer`,
 * which reads or changes `server`, and then waits for the promise that `held` has for its path.
 * `openBook` starts the page and lets its first load finish; a test then alters `server` or
 * `held`, acts as the buyer and lets the fake timers run. `beforeEach` sets up the shared state
 * anew.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clearSession } from '@/base/login/clearSession'
import type { HttpRequest } from '@/host/http'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import type { Address } from '@/shared/address/address'
import { emptyAddress } from './addressForm'
import { useAddress } from './useAddress'

const address = (addressId: string, more: Partial<Address> = {}): Address => ({
  ...emptyAddress,
  addressId,
  receiverName: '林可',
  province: '上海市',
  ...more,
})
const home = address('1', { isDefault: 1 })
const shop = address('2', { receiverName: '张小禾' })

let server: { list: Address[]; default: Address | null }
let texts: string[]
let backs: number
/** Answers that are held back, by the end of their path. */
let held: Record<string, Promise<unknown>>
let storage: ReturnType<typeof memoryStorage>
let undo = () => {}

/**
 * Changes replace `server.list` instead of altering it, so an answer that is still held keeps the
 * list as it was when asked for. A refusal is returned as an `Error`, not thrown.
 */
function answer({ url, data }: HttpRequest): unknown {
  const { addressId } = (data ?? {}) as { addressId?: string }
  if (url.endsWith('/list')) return server.list
  if (url.endsWith('/default')) return server.default
  const isThere = server.list.some((one) => one.addressId === addressId)
  if (url.endsWith('/delete') && !isThere) return new Error('地址不存在')
  if (url.endsWith('/delete')) server.list = server.list.filter((one) => one.addressId !== addressId)
  if (url.endsWith('/setDefault')) server.default = server.list.find((one) => one.addressId === addressId) ?? null
  return null
}

beforeEach(() => {
  vi.useFakeTimers()
  server = { list: [home, shop], default: home }
  texts = []
  backs = 0
  held = {}
  storage = memoryStorage({ token: 'a.b', user_info: { userId: '7', userType: 2 } })
  undo = replaceHost({
    storage,
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    log: { log: () => {} },
    http: {
      request: async (o) => {
        // The server acts before the wait. A held answer is therefore an old one by the time it
        // arrives, and a rejected one means that the change was made but its answer got lost.
        const data = answer(o)
        // The key is what follows the last slash, such as `list` or `setDefault`; a path without
        // an entry doesn't wait.
        await held[o.url.replace(/.*\//, '')]
        // A refusal still comes with status 200; its `code` and message tell it from a success.
        const refusal = data instanceof Error && { code: '500', message: data.message }
        return { statusCode: 200, data: refusal || { code: '0', data }, header: {} }
      },
    },
    pages: { back: async () => void backs++ },
    ui: { toast: ({ title }) => void texts.push(title), modal: async () => ({ confirm: true, cancel: false }) },
  })
  setActivePinia(createPinia())
})
afterEach(() => {
  undo()
  vi.useRealTimers()
})

/** The address book with its first answers. */
async function openBook(options: Parameters<typeof inPage>[1] = {}) {
  const page = inPage(useAddress, options)
  await vi.runAllTimersAsync()
  const ids = () => page.result.addressList.value.map((one) => one.addressId)
  return { ...page.result, page, ids, user: useUserStore() }
}

/** Lets the answers of the running load wait until `release`. */
function holdList() {
  let release = () => {}
  held.list = new Promise<void>((resolve) => (release = resolve))
  return async () => {
    // Emptied first, so that requests made from now on pass; those already waiting hold the
    // promise itself.
    held = {}
    release()
    await vi.runAllTimersAsync()
  }
}

// The server answers 3, 2, 1, but 1 and 2 are on the screen already and stay where they are; 3
// follows.
test('a reload keeps the order of the cards and puts new ones last', async () => {
  const { page, ids } = await openBook()
  server.list = [address('3'), shop, home]
  page.emit('show')
  await vi.runAllTimersAsync()
  expect(ids()).toEqual(['1', '2', '3'])
})

test('an address that another phone has deleted goes from the list when it is refused', async () => {
  const { ids, handleDelete } = await openBook()
  server.list = [home]
  await handleDelete(shop)
  await vi.runAllTimersAsync()
  expect([texts, ids()]).toEqual([['地址不存在'], ['1']])
})

test('an older load brings back neither a deleted address nor the former default', async () => {
  const { page, ids, handleDelete, handleRadioClick, defaultAddressId } = await openBook()
  const release = holdList()
  page.emit('show')
  // Lets the load ask before anything changes, so that its answer still has both addresses and the
  // former default.
  await vi.advanceTimersByTimeAsync(0)
  await handleRadioClick(shop)
  // The load that follows the deletion has to get its answer, while the older one goes on waiting.
  held = {}
  await handleDelete(home)
  await vi.runAllTimersAsync()
  await release()
  expect([ids(), defaultAddressId.value]).toEqual([['2'], '2'])

  // Here no newer load follows, so the held list is still taken, with its new card 3. Just its
  // default, read before the choice, is passed over.
  const releaseDefault = holdList()
  server.list = [shop, address('3')]
  page.emit('show')
  await vi.advanceTimersByTimeAsync(0)
  await handleRadioClick(address('3'))
  await releaseDefault()
  expect([ids(), defaultAddressId.value]).toEqual([['2', '3'], '3'])
})

test('a deleted address goes although the list cannot be loaded again', async () => {
  const { ids, user, handleDelete } = await openBook()
  user.setCurrentAddress(home)
  held.list = Promise.reject(new Error('offline'))
  // Keeps the rejection from being reported as unhandled before a request waits for it.
  held.list.catch(() => {})
  await handleDelete(home)
  await vi.runAllTimersAsync()
  expect([ids(), user.currentAddress, texts]).toEqual([['2'], null, ['已删除']])
})

test.each<[string, 'delete' | 'setDefault', string[], string]>([
  ['deleted', 'delete', ['1'], '已删除'],
  ['made the default', 'setDefault', ['1', '2'], '设置成功'],
])('an address that was %s though the answer was lost is no failure', async (_, path, left, text) => {
  const { ids, handleDelete, handleRadioClick } = await openBook()
  // `answer` has already deleted the address or set the default when this rejects, so the check
  // that reads the list or the default finds the change done.
  held[path] = Promise.reject({ errMsg: 'request:fail' })
  await (path === 'delete' ? handleDelete(shop) : handleRadioClick(shop))
  expect([ids(), texts]).toEqual([left, [text]])
})

test('who has heard nothing of another default may choose the shown one again', async () => {
  const { defaultAddressId, handleRadioClick } = await openBook()
  const lost = Promise.reject({ errMsg: 'request:fail' })
  // With the reads lost as well, the page can't learn that the server's default is now 2 and goes
  // on showing 1. A tap on 1 would normally be ignored as no change; after an unanswered request
  // it has to be sent.
  held = { setDefault: lost, list: lost, default: lost }
  await handleRadioClick(shop)
  await vi.runAllTimersAsync()
  expect([server.default, defaultAddressId.value]).toEqual([shop, '1'])
  held = {}
  await handleRadioClick(home)
  expect([server.default, texts]).toEqual([home, ['没有收到结果，请检查网络后查看', '设置成功']])
})

test('the next buyer sees nothing of a default address that is confirmed late', async () => {
  const { user, handleRadioClick } = await openBook()
  let confirm = () => {}
  // The confirming read stays open until another buyer has signed in; its answer must then reach
  // neither the store nor a toast.
  held.default = new Promise<void>((resolve) => (confirm = resolve))
  const choosing = handleRadioClick(shop)
  await vi.advanceTimersByTimeAsync(0)
  clearSession('logout')
  user.setSession({ token: 'c.d', expiresAt: null, userInfo: { userId: '8', userType: 2, username: '' } })
  confirm()
  await choosing
  expect([user.currentAddress, user.defaultAddress, texts]).toEqual([null, null, []])
})

test('the first address is there when the list does not come again after its save', async () => {
  server = { list: [], default: null }
  const listeners: Record<string, (saved: Address) => void> = {}
  // Catches the listeners that the page hands to the editor, so that the test can report a save
  // itself.
  const undoPush = replaceHost({
    pages: { push: async ({ events }) => (Object.assign(listeners, events), { opened: true }) },
  })
  const { ids, handleAdd } = await openBook()
  await handleAdd()
  // Set after the first load has succeeded, as a saved address is put on the screen only once the
  // page is loaded.
  held.list = Promise.reject({ errMsg: 'request:fail' })
  listeners.addressSaved?.(home)
  await vi.runAllTimersAsync()
  undoPush()
  expect(ids()).toEqual(['1'])
})

test('the chosen default counts although the server goes on naming another', async () => {
  const { user, defaultAddressId, handleRadioClick } = await openBook()
  // With an empty list the server finds no address to make the default and names none, so no read
  // can confirm the choice and the chosen address itself counts.
  server.list = []
  const done = handleRadioClick(shop)
  // Ignored, because the first choice is still under way; hence the single toast.
  void handleRadioClick(home)
  await vi.runAllTimersAsync()
  await done
  expect([defaultAddressId.value, user.currentAddress?.addressId, texts]).toEqual(['2', '2', ['设置成功']])
})

test.each([
  ['pages/order/confirm', shop],
  ['pages/home/index', undefined], // restarted here: the order is gone, and the next one may be meant for elsewhere
])('a tap on a card hands its address to the opener %s, once', async (below, stored) => {
  const chosen: unknown[] = []
  replaceHost({ pages: { routeBelow: () => below } })
  const events = { selectAddress: (one: unknown) => chosen.push(one) }
  const { user, handleAddressClick } = await openBook({ query: { select: '1', from: 'orderConfirm' }, events })
  // Both taps come before the page has closed. The first one bars the second before it waits for
  // anything, so one address is handed over and one page closed.
  await Promise.all([handleAddressClick(shop), handleAddressClick(home)])
  expect([chosen, backs, user.currentAddress]).toEqual([[shop], 1, null])
  // For the order the address is stored only if the confirm page lies directly below; otherwise
  // the key is absent.
  expect(storage.content.get('order_confirm_selected_address')).toEqual(stored && JSON.stringify(stored))
})

test('the current address that the opener hands in becomes the saved one that reads alike', async () => {
  storage.setItem(
    'home_current_address_for_select',
    JSON.stringify({ ...shop, addressId: '0', receiverName: '张 小禾' }),
  )
  // The id 0 and the space in the name don't count in the comparison, so the handed address
  // matches 2, and the stored copy is gone once read.
  const { user, page } = await openBook({ query: { select: '1', from: 'home', current: '1' } })
  expect([user.currentAddress?.addressId, storage.content.has('home_current_address_for_select')]).toEqual(['2', false])
  // The handed address is used up by the first load. If it were matched again on the next show, it
  // would undo this later choice.
  user.setCurrentAddress(home)
  page.emit('show')
  await vi.runAllTimersAsync()
  expect(user.currentAddress?.addressId).toBe('1')
})
