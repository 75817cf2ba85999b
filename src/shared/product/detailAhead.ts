import { sameLogin } from '@/base/lateAnswers'
import { now, timeSince } from '@/host/clock'
import { useUserStore } from '@/shared/account/userStore'
import { pickFirstValidAddress } from '@/shared/address/savedAddress'
import { fetchProductDetail, type ProductDetail } from './products'

/** ms after which the price may be another one */
const FRESH = 10_000

/** What the server is asked for: its price and delivery are for this address. */
export function productAddressId(): string | undefined {
  const { currentAddress, defaultAddress } = useUserStore()
  return pickFirstValidAddress(currentAddress, defaultAddress)?.addressId || undefined
}

let ahead: { id: string; addressId?: string; isFresh: () => boolean; answer: Promise<ProductDetail> } | undefined

/** With the tap on its card, or with the start of the app at its address: the product's page is still to come then. */
export function askForProductAhead(id: string): void {
  const addressId = productAddressId()
  const answer = fetchProductDetail(id, addressId, true)
  answer.catch(() => {}) // the page tells it
  const isSameLogin = sameLogin()
  const asked = now()
  ahead = { id, addressId, answer, isFresh: () => isSameLogin() && timeSince(asked) < FRESH }
}

/** For the page, once. */
export function takeProductAhead(id: string, addressId?: string): Promise<ProductDetail> | undefined {
  const held = ahead
  ahead = undefined
  return held?.id === id && held.addressId === addressId && held.isFresh() ? held.answer : undefined
}
