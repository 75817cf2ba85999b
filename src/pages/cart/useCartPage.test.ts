/*
 * Runs the whole cart page against a small fake server on a fake clock, and compares what the
 * buyer sees, what the server holds and what was said. Each call waits once on its way there and
 * once on its way back, so a test can let answers overtake each other, drop a request before the
 * server acts or lose the answer afterwards. `beforeEach` builds a new server and host; a test
 * then opens the page, changes `server` as it goes along and moves the clock by hand.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, onTestFinished, test, vi } from 'vitest'
import { invalidateEveryPage } from '@/base/navigation/refreshGate'
import { requestConfig } from '@/base/request/requestConfig'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { readAddress, type Address } from '@/shared/address/address'
import { readCartItem, type CartItem } from '@/shared/cart/cart'
import { useCartPage } from './useCartPage'

/** The platform's cart. Every call takes its own time to get there, and its answer to come back. */
let server: { lines: CartItem[]; delay: () => number; refuse: (call: string) => boolean; fault: '' | 'drop' | 'lost' }
let defaultAddress: Address | null
/**
 * Names of the calls that reached the server, in order; dropped ones are missing. A preview also
 * carries the cart as it was at that moment.
 */
let calls: string[]
/**
 * Titles of toasts and dialogs, and the pages opened, in the order in which they appeared.
 */
let said: string[]
let undo = () => {}

const line = (id: string, more: Partial<CartItem> = {}): CartItem =>
  readCartItem({
    id,
    skuId: `sku${id}`,
    spuId: `spu${id}`,
    productName: `商品${id}`,
    unitPrice: 2.5,
    quantity: 3,
    checked: true,
    available: true,
    availableQty: 9,
    ...more,
  })

const shown = (lines: readonly CartItem[]) => lines.map((one) => `${one.id}×${one.quantity}${one.checked ? '✓' : ''}`)

function cartSnapshot() {
  // A copy, so that an answer on its way keeps the state of the moment it was given, even if the
  // server's lines change meanwhile.
  const items = structuredClone(server.lines)
  const couponTip = `已选${items.filter(({ checked }) => checked).length}种`
  return { groups: items.length ? [{ supplierId: '1', shopId: '1', shopName: '', couponTip, items }] : [] }
}

function act(call: string, body: { id?: string; quantity?: number; cartItemIds?: string[]; checked?: boolean }) {
  // Calls name either one line by `id` or several by `cartItemIds`.
  const concerned = ({ id }: CartItem) => id === body.id || body.cartItemIds?.includes(id)
  if (call === 'groupList') return cartSnapshot()
  // Deleting a line that is already gone succeeds, while the other changes throw for it.
  if (call === 'delete') server.lines = server.lines.filter((one) => !concerned(one))
  else if (!server.lines.some(concerned)) throw new Error('商品已不在购物车中')
  else if (call === 'select') server.lines.filter(concerned).forEach((one) => (one.checked = body.checked === true))
  else server.lines.filter(concerned).forEach((one) => (one.quantity = body.quantity ?? 0))
  // A tick is answered without a cart, unlike quantities and deletions, so a new coupon tip has to
  // come from a separate `groupList`.
  return call === 'select' ? null : { cartSnapshot: cartSnapshot() }
}

function answer(call: string, body: object): object {
  if (call === 'list') return { code: 0, data: [{ addressId: '7' }] }
  if (call === 'default') return { code: 0, data: defaultAddress }
  if (call === 'preview') return { code: 0, data: { payableAmount: 1 } }
  // Stands after the address and preview calls, which therefore can't be refused.
  if (server.refuse(call)) return { code: 1, message: '太忙了' }
  try {
    return { code: 0, data: act(call, body) }
  } catch (failure) {
    return { code: 1, message: String(failure) }
  }
}

/**
 * The async variant also lets promises settle between timers, which the chained requests need.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

beforeEach(() => {
  vi.useFakeTimers()
  server = { lines: ['1', '2', '3', '4'].map((id) => line(id)), delay: () => 0, refuse: () => false, fault: '' }
  calls = []
  defaultAddress = null
  said = []
  undo = replaceHost({
    storage: memoryStorage({ token: 'mine', user_info: { userId: '7', userType: 1 } }),
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    log: { log: () => {} },
    http: {
      async request({ url, data }) {
        const call = url.replace(/.*\//, '')
        await new Promise((resolve) => setTimeout(resolve, server.delay()))
        // Dropped on the way there: the server has neither recorded nor made the change.
        if (server.fault === 'drop') throw { errMsg: 'request:fail' }
        calls.push(call === 'preview' ? `preview ${shown(server.lines).join(' ')}` : call)
        const answered = answer(call, data as object)
        await new Promise((resolve) => setTimeout(resolve, server.delay()))
        // The change is made but its answer is lost. `groupList` still gets through, so the page
        // is able to look at what happened.
        if (server.fault === 'lost' && call !== 'groupList') throw { errMsg: 'request:fail' }
        return { statusCode: 200, data: answered, header: {} }
      },
    },
    pages: {
      pages: () => [{ route: 'pages/cart/index', fullPath: 'pages/cart/index', query: {}, title: '' }],
      push: async ({ url }) => {
        // The checkout id is cut off, so that expectations don't depend on its value.
        said.push(`→ ${url.replace(/checkoutId=.*/, '')}`)
        return { opened: true }
      },
    },
    ui: {
      toast: ({ title }) => void said.push(title),
      // Every question is answered with yes.
      modal: async ({ title }) => {
        said.push(title)
        return { confirm: true, cancel: false }
      },
    },
  })
  setActivePinia(createPinia())
  invalidateEveryPage()
})
afterEach(() => {
  undo()
  vi.useRealTimers()
})

async function openCart() {
  const { result: cart, emit, close } = inPage(useCartPage)
  // Enough for the first load as long as both ways together take less than 5 seconds; a slower
  // server leaves the load under way, which one test below relies on.
  await pass(5000)
  const lines = () => cart.cartGroups.value.flatMap((group) => group.items)
  // Looks the line up anew at each call, so a test gets its present state. A missing line becomes
  // one with an empty id.
  const find = (id: string) => lines().find((one) => one.id === id) ?? line('')
  return { cart, emit, close, find, seen: () => shown(lines()) }
}

function typeQuantity(cart: ReturnType<typeof useCartPage>, item: CartItem, quantity: number) {
  cart.handleQuantityInputFocus(item)
  cart.handleQuantityInput(item, { detail: { value: String(quantity) } })
  cart.handleQuantityInputBlur(item)
}

/** The same numbers for the same seed. */
function numbers(seed: number) {
  return (below: number) => {
    // The product stays far below 2^53, so it is exact. The modulus is prime, so a seed that isn't
    // a multiple of it never falls to 0, where the sequence would get stuck.
    seed = (seed * 16807) % 2147483647
    return seed % below
  }
}

describe('slow answers out of order', () => {
  it.each(Array.from({ length: 40 }, (_, i) => i + 1))('leave what the buyer did (%i)', async (seed) => {
    const { cart, emit, seen } = await openCart()
    const next = numbers(seed * 7919)
    // About two in three trips take less than 200 ms and the others 2 seconds, so later calls
    // often overtake earlier ones.
    server.delay = () => (next(3) ? next(200) : 2000)
    for (let change = 0; change < 10; change++) {
      const lines = cart.cartGroups.value.flatMap((group) => group.items)
      const item = lines[next(lines.length)]
      // Once each line is deleted, `next(0)` gives NaN and there is no item left to act on.
      if (!item) break
      const act = [
        () => cart.handleQuantityChange(item, 1),
        () => cart.handleQuantityChange(item, -1),
        () => cart.handleItemCheck(item),
        () => (next(3) ? cart.handleSelectAll() : cart.handleSwipeDelete(item)),
        () => typeQuantity(cart, item, 1 + next(9)),
      ][next(5)]
      act?.()
      // About one time in four the page is shown again and has to reload amid the unanswered
      // changes.
      if (!next(4)) {
        invalidateEveryPage()
        emit('show')
      }
      await pass(next(500))
    }
    await pass(200) // deleted lines have left the screen
    // From here on the buyer does nothing more, so the screen must already show the final state.
    const wanted = seen()
    // Looks every 100 ms for 20 seconds, so that a late answer is caught even if it changes the
    // screen only briefly.
    for (let i = 0; i < 200; i++) {
      await pass(100)
      expect(seen()).toEqual(wanted)
    }
    expect(shown(server.lines)).toEqual(wanted)
    // A fresh load has to agree as well, which rules out a screen that is right only because of
    // changes laid over an old cart.
    invalidateEveryPage()
    emit('show')
    await pass(5000)
    expect(seen()).toEqual(wanted)
  })
})

describe('checkout', () => {
  it('prices what the buyer sees: it waits for quantities and deletions under way', async () => {
    const { cart, find } = await openCart()
    server.delay = () => 1000
    cart.handleQuantityChange(find('1'), 1)
    cart.handleSwipeDelete(find('2'))
    cart.handleItemCheck(find('3'))
    void cart.handleFooterAction()
    // The second tap must not start another checkout: a single preview is expected below.
    void cart.handleFooterAction()
    expect(cart.footerActionText.value).toBe('结算中...')
    cart.handleQuantityChange(find('4'), 1) // too late for this price
    await pass(20_000)
    expect(calls.filter((call) => call.startsWith('preview'))).toEqual(['preview 1×4✓ 3×3 4×3✓'])
    expect(said).toEqual(['已删除', '→ /pages/order/confirm?cartItemIds=1%2C4&'])
    expect(cart.footerActionText.value).toBe('结算(7)')
  })

  it.each([
    ['answered', () => false],
    ['refused', () => calls.filter((call) => call === 'updateQuantity').length === 1],
  ])('prices what was typed while another change of the line was yet to be %s', async (_, refuse) => {
    const { cart, find, seen } = await openCart()
    server.delay = () => 1000
    server.refuse = refuse
    cart.handleQuantityChange(find('1'), 1)
    typeQuantity(cart, find('1'), 8)
    // Ignored while the line has a change under way, so the 8 stays.
    cart.handleQuantityChange(find('1'), 1) // one step at a time
    expect(seen()[0]).toBe('1×8✓')
    void cart.handleFooterAction()
    await pass(20_000)
    expect(calls.filter((call) => call.startsWith('preview'))).toEqual(['preview 1×8✓ 2×3✓ 3×3✓ 4×3✓'])
    expect(said).toEqual([expect.stringContaining('→ /pages/order/confirm')])
  })

  it('waits also for what was under way before a look at another tab', async () => {
    const { cart, find, close } = await openCart()
    // The request needs 9 seconds to arrive, so it is still travelling after the 5 seconds that
    // the reopened page takes to load.
    server.delay = () => 9000
    cart.handleQuantityChange(find('1'), 1)
    // Lets the request start and read its long delay before the page closes and the delay is set
    // to 0.
    await pass(1)
    close()
    server.delay = () => 0
    const again = await openCart()
    again.cart.handleQuantityChange(find('1'), 1) // one change of a line at a time
    void again.cart.handleFooterAction()
    await pass(20_000)
    expect(calls.filter((call) => call.startsWith('preview'))).toEqual(['preview 1×4✓ 2×3✓ 3×3✓ 4×3✓'])
  })

  it('stops when one of them fails', async () => {
    const { cart, find, seen } = await openCart()
    server.delay = () => 1000
    server.refuse = (call) => call === 'updateQuantity'
    cart.handleQuantityChange(find('1'), 1)
    void cart.handleFooterAction()
    await pass(20_000)
    // The refusal is the only thing said: no confirm page was opened, and the quantity is back at
    // 3.
    expect([said, seen()[0]]).toEqual([['太忙了'], '1×3✓'])
  })
})

it('names the address that the checkout will use, not the place where the phone is', async () => {
  const place = readAddress({ addressId: '0', detailAddress: '延安路' })
  // The place of the phone is the current address in the store, while the server names another as
  // default; the default has to win.
  useUserStore().setCurrentAddress(place)
  defaultAddress = { ...place, addressId: '7', detailAddress: '文三路', houseNumber: '1层' }
  const { cart } = await openCart()
  expect(cart.addressText.value).toBe('文三路 1层')
})

describe('loading', () => {
  it('offers another try after a failure, and no empty cart', async () => {
    server.refuse = (call) => call === 'groupList'
    const { cart, seen } = await openCart()
    // The failure must be visible, as an empty list alone would look like a cart with nothing in
    // it.
    expect([!!cart.loadFailure.value, seen()]).toEqual([true, []])
    server.refuse = () => false
    void cart.handleRetry()
    await pass(1)
    expect([!!cart.loadFailure.value, seen().length]).toEqual([false, 4])
  })

  it('asks anew for a buyer who logs in while the cart of another one is on its way', async () => {
    // The first cart is answered after 4 seconds and arrives after 8. The page opens for 5, so
    // that cart is on its way when the login changes.
    server.delay = () => 4000
    const { emit, seen } = await openCart()
    useUserStore().setToken('another')
    server.lines = [line('9')]
    server.delay = () => 0
    emit('show')
    await pass(1)
    expect(seen()).toEqual(['9×3✓'])
    await pass(5000) // the first buyer's cart has come
    expect(seen()).toEqual(['9×3✓'])
  })
})

it('shows again what the server keeps', async () => {
  const { cart, find, seen } = await openCart()
  const before = seen()
  server.refuse = (call) => call === 'delete'
  cart.handleSwipeDelete(find('1'))
  await pass(1000)
  expect([seen(), said]).toEqual([before, ['删除失败，已恢复']])

  said = []
  server.refuse = (call) => call === 'select'
  cart.handleItemCheck(find('1'))
  cart.cartGroups.value.forEach(cart.handleSupplierCheck)
  await pass(1000)
  expect([seen(), said]).toEqual([before, ['太忙了']]) // only the newest tick is told of
})

it('shows what the server did although its answer was lost', async () => {
  const { cart, find, seen } = await openCart()
  server.fault = 'lost'
  cart.handleQuantityChange(find('1'), 1)
  cart.handleSwipeDelete(find('2'))
  cart.handleItemCheck(find('3'))
  await pass(1000)
  // The quantity and the tick succeed silently, the deletion reports its success, and no lost
  // answer is told as a failure.
  expect([seen(), said]).toEqual([['1×4✓', '3×3', '4×3✓'], ['已删除']])
})

it('shows it also soon after another change was answered, while its carts may still be behind', async () => {
  // This setting is shared beyond the test, so it is put back to 0 when the test ends.
  requestConfig.mostBehind = 5000
  onTestFinished(() => void (requestConfig.mostBehind = 0))
  const { cart, find, seen } = await openCart()
  cart.handleQuantityChange(find('1'), 1)
  await pass(100)
  server.fault = 'lost'
  typeQuantity(cart, find('1'), 8)
  await pass(6000)
  expect([seen()[0], said]).toEqual(['1×8✓', []])
})

it('calls no tick failed that the buyer has taken back while the cart was looked at', async () => {
  const { cart, find, seen } = await openCart()
  const before = seen()
  server.delay = () => 100
  server.fault = 'drop'
  cart.handleItemCheck(find('1'))
  // The first tick was dropped at 100 ms, and the page's look at the cart is now under way; it
  // arrives after the network is back.
  await pass(150)
  server.fault = ''
  cart.handleItemCheck(find('1'))
  await pass(1000)
  expect([seen(), said]).toEqual([before, []])
})

it('calls no change failed that may have been made, as long as nobody can look', async () => {
  const { cart, find } = await openCart()
  // Here `groupList` fails too, so the page can't find out what became of the changes and says for
  // each that the result is unknown.
  server.fault = 'drop'
  cart.handleQuantityChange(find('1'), 1)
  cart.handleSwipeDelete(find('2'))
  cart.handleItemCheck(find('3'))
  await pass(1000)
  const unknown = '没有收到结果，请检查网络后查看'
  expect(said).toEqual([unknown, unknown, unknown])
})

it('shows what another page added to a line whose change was still unanswered', async () => {
  const { emit, cart, find, seen } = await openCart()
  server.delay = () => 1000
  cart.handleQuantityChange(find('1'), 1)
  await pass(1500) // the answer is on its way
  server.delay = () => 0
  server.lines = server.lines.map((one) => ({ ...one, quantity: one.quantity + 1 }))
  invalidateEveryPage()
  emit('show')
  await pass(1000)
  expect(seen()).toEqual(['1×5✓', '2×4✓', '3×4✓', '4×4✓'])
})

it('counts what is missing for a discount with the ticks that the buyer sees', async () => {
  const { cart, find } = await openCart()
  server.delay = () => 100
  cart.handleItemCheck(find('1'))
  cart.handleItemCheck(find('2'))
  await pass(1000)
  expect(cart.cartGroups.value[0]?.couponTip).toBe('已选2种')
  // One load at the opening and one after both ticks, not one for each tick.
  expect(calls.filter((call) => call === 'groupList')).toHaveLength(2)
})

it('tells the server of a tick again that never got there, before the next one', async () => {
  const { cart, find, seen } = await openCart()
  server.delay = () => 100
  server.fault = 'drop'
  cart.handleItemCheck(find('1'))
  cart.handleItemCheck(find('2'))
  // The first tick was dropped at 100 ms and the network returns now, so the server can learn of
  // that tick only if it is sent again.
  await pass(150)
  server.fault = ''
  await pass(1000)
  expect(seen()).toEqual(['1×3', '2×3', '3×3✓', '4×3✓'])
  expect(shown(server.lines)).toEqual(seen())
})

// At least 4, in steps of 2, with 9 in stock, so 8 is the highest step that fits. "7x1" is read as
// 7 and raised to 8, while 500 is lowered to 8 with a message about the stock. An empty field and
// "4.5" become 4 without a word.
test.each([
  ['', 4, []],
  ['0', 4, ['需4件起，按2件递增，已调整为4件']],
  ['7x1', 8, ['需4件起，按2件递增，已调整为8件']],
  ['4.5', 4, []],
  ['500', 8, ['库存有限，已调整为8件']],
  ['6', 6, []],
  ['9', 9, []], // as it was: two additions may end between the steps
  [undefined, 9, []],
])('a typed "%s" becomes %i', async (typed, quantity, texts) => {
  server.lines = [line('1', { minOrderQty: 4, minOrderIncr: 2, quantity: 9 })]
  const { cart, find } = await openCart()
  cart.handleQuantityInputFocus(find('1'))
  // Without a typed value the field is only entered and left, and the 9 between two steps must
  // stay.
  if (typed !== undefined) cart.handleQuantityInput(find('1'), { detail: { value: typed } })
  cart.handleQuantityInputBlur(find('1'))
  await pass(1000)
  expect([server.lines[0]?.quantity, said]).toEqual([quantity, texts])
})
