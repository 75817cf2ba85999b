import { forgetWithBuyer } from '@/base/login/buyerMemory'
import { now } from '@/host/clock'
import type { Address } from '@/shared/address/address'
import { hasValidAddressId } from '@/shared/address/savedAddress'
import type { CheckoutLine, CheckoutPreview, CheckoutSource } from './checkout'
import { keepOpenCheckout, takeInterruptedChoices } from './openCheckouts'

/** The order confirmation opens with the preview that the page before has already priced, once and while it is fresh. */
const VALID_FOR = 30_000

function oneShotSlot<T extends object>() {
  let held: { record: T; cachedAt: number } | undefined
  const clear = () => {
    held = undefined
  }
  return {
    clear,
    put(record: T): void {
      held = { record, cachedAt: now() }
    },
    take(): T | undefined {
      const taken = held
      clear()
      return taken && now() - taken.cachedAt <= VALID_FOR ? taken.record : undefined
    },
  }
}

export const toSortedUniqueIds = (ids: readonly string[]): string[] => [...new Set(ids)].filter(Boolean).sort()

export const addressIdOf = (address: Pick<Address, 'addressId'> | null | undefined): string => address?.addressId ?? ''

interface CartCheckoutHandOff {
  cartItemIds: readonly string[]
  /** the address it was priced for */
  address: Address | null | undefined
  preview: CheckoutPreview
}
const pendingCartCheckout = oneShotSlot<CartCheckoutHandOff>()

export const handOverCartCheckout = pendingCartCheckout.put
export const clearPendingCartCheckout = pendingCartCheckout.clear
forgetWithBuyer(clearPendingCartCheckout)

/** The preview, if it was priced for these lines and this address. */
export function takeCartCheckout(
  cartItemIds: readonly string[],
  address: Address | null | undefined,
): CheckoutPreview | undefined {
  const handOff = pendingCartCheckout.take()
  const sameLines = toSortedUniqueIds(handOff?.cartItemIds ?? []).join() === toSortedUniqueIds(cartItemIds).join()
  return sameLines && addressIdOf(handOff?.address) === addressIdOf(address) ? handOff?.preview : undefined
}

interface RepurchaseCheckoutHandOff {
  checkoutId: string
  address: Address | null | undefined
  preview: CheckoutPreview
}
const pendingRepurchaseCheckout = oneShotSlot<RepurchaseCheckoutHandOff>()

/** The goods stand in no address, so the tab keeps them for the confirmation: it may open late, or once more. */
export function handOverRepurchaseCheckout(items: CheckoutLine[], priced: RepurchaseCheckoutHandOff): void {
  const source: CheckoutSource = { source: 2, items }
  keepOpenCheckout(priced.checkoutId, { ...takeInterruptedChoices(source), source })
  pendingRepurchaseCheckout.put(priced)
}

const savedIdOf = (address: Address | null | undefined) => (hasValidAddressId(address) ? addressIdOf(address) : '')

/** The preview, if it was priced for this checkout and address; any address that is not saved is none. */
export function takeRepurchaseCheckout(
  checkoutId: string,
  address: Address | null | undefined,
): CheckoutPreview | undefined {
  const handOff = pendingRepurchaseCheckout.take()
  const isSame = handOff?.checkoutId === checkoutId && savedIdOf(handOff.address) === savedIdOf(address)
  return isSame ? handOff.preview : undefined
}
export const clearPendingRepurchaseCheckout = pendingRepurchaseCheckout.clear
forgetWithBuyer(clearPendingRepurchaseCheckout)
