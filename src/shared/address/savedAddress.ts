import { removeStorage, writeStorage } from '@/base/storage'
import { HOME_ADDRESS_FOR_SELECT_KEY } from '@/base/storageKeys'
import type { Address } from './address'

type WithAddressId = Pick<Address, 'addressId'>

/** "0" marks the address made from the device's location, which the server does not know. */
export function hasValidAddressId(address: WithAddressId | null | undefined): boolean {
  return !['', '0'].includes(address?.addressId ?? '')
}

export function pickFirstValidAddress<A extends WithAddressId>(...candidates: (A | null | undefined)[]): A | null {
  return candidates.find(hasValidAddressId) ?? null
}

/** Tells the address book, opened next to choose from, which address is the current one. */
export function setHomeAddressSelection(address: WithAddressId | null | undefined): void {
  if (address) writeStorage(HOME_ADDRESS_FOR_SELECT_KEY, address)
  else removeStorage(HOME_ADDRESS_FOR_SELECT_KEY)
}
