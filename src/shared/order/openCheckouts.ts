import { forgetForNextBuyer } from '@/base/login/buyerMemory'
import { buyerOfPages, isBuyerAwaited, isSessionValid } from '@/base/login/session'
import { OPEN_CHECKOUTS_KEY } from '@/base/storageKeys'
import { tabStorage } from '@/host/frame/tabStorage'
import { useUserStore } from '@/shared/account/userStore'
import type { Address } from '@/shared/address/address'
import { pickFirstValidAddress } from '@/shared/address/savedAddress'
import type { CheckoutSource, CouponSelection } from './checkout'

/** What the buyer has chosen in an order confirmation. What it costs, the server says anew. */
export interface OpenCheckout {
  source: CheckoutSource
  /** as the buyer saw it: another phone may edit it meanwhile */
  address?: Address | null
  /** picked for this order alone; else it is the one that he shops for */
  isAddressPicked?: boolean
  /** by shop */
  remarks?: Record<string, string>
  coupon?: CouponSelection
  /** of the order that was sent: sent once more, it makes no second one */
  requestId?: string
  /** nothing is left to do here */
  isOrdered?: boolean
}
interface Kept extends OpenCheckout {
  checkoutId: string
  buyerId: string
  /** his login ended while the confirmation was open */
  isInterrupted?: boolean
  /** what he had chosen for all his orders, by id: he may choose another address in another tab */
  shoppedFor: string
}

/** as many as may lie over each other, each a way back */
const MOST = 10

/** Newest first. Phones throw pages away that lie in the background, so the tab keeps them over a reload. */
let kept: Kept[] | undefined

function all(): Kept[] {
  try {
    kept ??= JSON.parse(tabStorage.get(OPEN_CHECKOUTS_KEY) ?? '[]') as Kept[]
  } catch {
    kept = []
  }
  return kept
}

function write(checkouts: Kept[]): void {
  kept = checkouts
  try {
    if (checkouts.length) tabStorage.set(OPEN_CHECKOUTS_KEY, JSON.stringify(checkouts))
    else tabStorage.remove(OPEN_CHECKOUTS_KEY)
  } catch {
    // blocked or full: then they last as long as the app runs
  }
}

const ofBuyer = () => all().filter(({ buyerId }) => buyerId === buyerOfPages())

const shopsFor = (): string => pickFirstValidAddress(useUserStore().currentAddress)?.addressId ?? ''

export const findOpenCheckout = (checkoutId: string): OpenCheckout | undefined =>
  ofBuyer().find((one) => one.checkoutId === checkoutId)

export function keepOpenCheckout(checkoutId: string, checkout: OpenCheckout): void {
  const known = ofBuyer()
  const others = known.filter((one) => one.checkoutId !== checkoutId)
  // an ended login takes the chosen address away until the next one
  const shoppedFor = shopsFor() || (known.find((one) => one.checkoutId === checkoutId)?.shoppedFor ?? '')
  write([{ ...checkout, checkoutId, buyerId: buyerOfPages(), shoppedFor }, ...others].slice(0, MOST))
}

/** When the confirmation closes. */
export function leaveOpenCheckout(checkoutId: string): void {
  if (isSessionValid() || !isBuyerAwaited()) return
  write(all().map((one) => (one.checkoutId === checkoutId ? { ...one, isInterrupted: !one.isOrdered } : one)))
}

const goodsOf = (source: CheckoutSource) =>
  JSON.stringify(source.source === 1 ? [...source.cartItemIds].sort() : source.items)

/** The buyer has chosen where his goods go from now on. */
export const outdateInterruptedAddresses = (): void =>
  write(all().map((one) => (one.isInterrupted ? { ...one, isAddressPicked: false } : one)))

/** Who logs in later and orders the same goods after all finds what he had chosen for them, once. */
export function takeInterruptedChoices(source: CheckoutSource): Omit<OpenCheckout, 'source'> {
  const found = ofBuyer().find((one) => one.isInterrupted && goodsOf(one.source) === goodsOf(source))
  if (!found) return {}
  write(all().map((one) => (one === found ? { ...one, isInterrupted: false } : one)))
  const { address, remarks, coupon } = found
  const isAddressPicked = found.isAddressPicked && ['', found.shoppedFor].includes(shopsFor())
  return { ...(isAddressPicked && { address, isAddressPicked }), remarks, coupon }
}

forgetForNextBuyer(() => write([]))
