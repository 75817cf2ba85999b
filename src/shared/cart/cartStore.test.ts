/*
 * Checks that the cart store keeps the buyer's changes when answers arrive late or out of order,
 * and that its counts and prices follow. Each test gets a new store, storage and login. Requests
 * are taken with startRequest or an edit method, and their answers are then handed back in
 * whatever order the case needs.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { readCartItem, readCartSnapshot, type CartItem, type CartSnapshot } from './cart'
import { useCartStore } from './cartStore'

/**
 * Goes through the real reader, so fields not given here come out as they would from a server
 * answer.
 */
const line = (id: string, more: Partial<CartItem> = {}): CartItem =>
  readCartItem({
    id,
    skuId: `sku${id}`,
    spuId: 'flour',
    unitPrice: 2.5,
    quantity: 1,
    checked: true,
    available: true,
    ...more,
  })
/**
 * Puts every line in a shop of its own and gives no totalQty, so shop counts have to come from the
 * lines.
 */
const snapshot = (...items: CartItem[]): CartSnapshot =>
  readCartSnapshot({
    totalCount: items.reduce((sum, item) => sum + item.quantity, 0),
    groups: items.map((item) => ({ supplierId: item.id, shopId: item.id, items: [item] })),
  })

let undo = () => {}
let cart: ReturnType<typeof useCartStore>

/** What the buyer sees, for example "1×2✓ 3×1". */
const seen = () =>
  cart.cartGroups
    .flatMap((group) => group.items)
    .map((item) => `${item.id}×${item.quantity}${item.checked ? '✓' : ''}`)
    .join(' ')

/**
 * The request is taken at the moment of the call, so this load counts as newer than all requests
 * made before it.
 */
const load = (...items: CartItem[]) => cart.setCartList(snapshot(...items), cart.startRequest())

beforeEach(() => {
  undo = replaceHost({ storage: memoryStorage() })
  setActivePinia(createPinia())
  useUserStore().setToken('mine')
  cart = useCartStore()
})
// Puts back the host that beforeEach replaced, so its storage doesn't leak into other tests.
afterEach(() => undo())

describe('late answers', () => {
  it('keep what the buyer changed after their request left, or while it was under way', () => {
    load(line('1'), line('2'), line('3'), line('4'))
    const before = cart.updateItemQuantity('1', 5) // still unanswered when the load leaves
    const refresh = cart.startRequest()
    const untick = cart.updateItemChecked('2', false)
    const removal = cart.removeCartItems(['3'])
    cart.setCartOperationResult(undefined, untick) // answered, but after the load left
    cart.setCartList(snapshot(line('1'), line('2'), line('3'), line('4')), refresh)
    expect(seen()).toBe('1×5✓ 2×1 4×1✓')
    expect([cart.totalCount, cart.itemCount, cart.selectedCount]).toEqual([7, 3, 6])

    // the later change is answered first, each with the cart as the server had it then
    cart.setCartOperationResult(
      { cartSnapshot: snapshot(line('1'), line('2', { checked: false }), line('4')) },
      removal,
    )
    cart.setCartOperationResult({ cartSnapshot: snapshot(line('1', { quantity: 5 }), line('2'), line('3')) }, before)
    expect(seen()).toBe('1×5✓ 2×1 4×1✓')

    load(line('1', { quantity: 4 }), line('2'), line('3')) // asked for after all of that: the server's word counts
    expect(seen()).toBe('1×4✓ 2×1✓ 3×1✓')
  })

  it('of a change older than the cart held bring only what the server made of that change', () => {
    load(line('1'), line('2'), line('3'))
    const slow = cart.updateItemQuantity('1', 9)
    cart.setCartOperationResult(undefined, cart.updateItemChecked('2', false))
    cart.updateItemChecked('1', false)
    load(line('1'), line('2', { checked: false }), line('3', { quantity: 4 }))
    const asItWas = snapshot(line('1', { quantity: 6, unitPrice: 2 }), line('2'), line('3'))
    cart.setCartOperationResult({ cartSnapshot: asItWas }, slow)
    expect(seen()).toBe('1×6 2×1 3×4✓')
    cart.updateItemChecked('1', true)
    expect(cart.totalPrice).toBe(6 * 2 + 4 * 2.5)
  })

  it('take back a refused change only', () => {
    load(line('1'), line('2'))
    const refused = cart.updateItemQuantity('1', 5)
    cart.updateItemQuantity('2', 3)
    cart.undoChange(refused)
    expect(seen()).toBe('1×1✓ 2×3✓')
  })

  it('of a load that left before a line was added keep that line', () => {
    const adding = cart.startRequest()
    const early = cart.startRequest()
    expect(cart.setCartOperationResult({ cartSnapshot: snapshot(line('1')) }, adding)).toBe(true)
    // This load left after the adding did but before its answer came. No edit tells of the new
    // line, so the store has to ignore the empty snapshot altogether.
    cart.setCartList(snapshot(), early)
    expect(seen()).toBe('1×1✓')
  })

  it('say when only another load can show an added line', () => {
    const adding = cart.startRequest()
    load(line('2'))
    expect(cart.setCartOperationResult({ cartSnapshot: snapshot(line('1')) }, adding)).toBe(false)
    expect(cart.setCartOperationResult({ cartCount: 2 }, cart.startRequest())).toBe(false)
    expect(seen()).toBe('2×1✓')
  })

  it('of an earlier login change nothing', () => {
    const loading = cart.startRequest()
    const adding = cart.startRequest()
    // Both requests carry the first login, so from here on neither the snapshots nor the cartCount
    // of 3 may get through.
    useUserStore().setToken('another')
    cart.setCartList(snapshot(line('1')), loading)
    cart.setCartOperationResult({ cartCount: 3, cartSnapshot: snapshot(line('2')) }, adding)
    expect([seen(), cart.totalCount]).toEqual(['', 0])
  })
})

describe('counts and selection', () => {
  it('leave out what cannot be bought', () => {
    load(line('1', { checked: false }), line('2', { available: false, checked: false }), line('3', { unitPrice: NaN }))
    cart.updateItemChecked('2', true)
    expect(cart.isAllSelected).toBe(false)
    cart.updateAllChecked(true)
    expect(seen()).toBe('1×1✓ 2×1 3×1✓')
    expect([cart.isAllSelected, cart.selectedCount, cart.totalPrice]).toEqual([true, 2, 2.5])
    expect([cart.getProductQuantity('flour'), cart.getSkuQuantity('sku2')]).toEqual([3, 1])
    load(line('2', { available: false }))
    // With no line available, isAllSelected is false rather than true for an empty set.
    expect([cart.isAllSelected, cart.canCheckout]).toEqual([false, false])
  })

  it('fall back from the total to the shops to the lines', () => {
    const { groups } = snapshot(line('1', { quantity: 9 }), line('2'), line('3', { quantity: 3 }))
    const shops = groups.map((group, index) => (index === 0 ? { ...group, totalQty: 2 } : group))
    cart.setCartList({ totalCount: -1, groups: shops }, cart.startRequest())
    // -1 stands for no total, so the shops count: 2 from the first, whose own totalQty goes before
    // its line's 9, then 1 and 3 from lines.
    expect(cart.totalCount).toBe(6)
    cart.setCartOperationResult({ cartCount: 8 }, cart.startRequest())
    // An answer with just a count changes the total to 8 and leaves the 3 lines alone.
    expect([cart.totalCount, cart.itemCount]).toEqual([8, 3])
  })
})
