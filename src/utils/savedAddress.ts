import { toText } from './values'

interface WithAddressId {
  addressId?: string | number | null
}

/** "0" marks the address made from the device's location, which the server does not know. */
export function hasValidAddressId(address: WithAddressId | null | undefined): boolean {
  return !['', '0'].includes(toText(address?.addressId).trim())
}

export function pickFirstValidAddress<A extends WithAddressId>(...candidates: (A | null | undefined)[]): A | null {
  return candidates.find(hasValidAddressId) ?? null
}
