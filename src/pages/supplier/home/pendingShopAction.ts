import { forgetWithBuyer } from '@/base/login/buyerMemory'
import { isSessionValid, readSession } from '@/base/login/session'
import { toText } from '@/base/values'

/** What a buyer tapped in a shop before he had to log in. It outlives the page, which the login may have to open anew. */
export type ShopAction = { kind: 'favorite'; followed: boolean } | { kind: 'cart'; spuId: string }

/** `buyerId` is the one whose login had ended; nobody else's login carries it out. A visitor has none. */
interface PendingAction {
  action: ShopAction
  shopId: string
  buyerId: string
}
let pending: PendingAction | undefined
forgetWithBuyer(() => (pending = undefined))

export const currentBuyerId = (): string => toText(readSession().userInfo?.userId)

/** There is one at most: the newest. */
export function keepShopAction(kept: PendingAction): void {
  pending = kept
}

/** Once, for the first page of that shop that is seen after the login. Whoever comes back without one has thought better of it. */
export function takeShopAction(shopId: string): ShopAction | undefined {
  if (!isSessionValid()) pending = undefined
  if (pending?.shopId !== shopId) return undefined
  const { action, buyerId } = pending
  pending = undefined
  return !buyerId || buyerId === currentBuyerId() ? action : undefined
}
