import { forgetWithBuyer } from '@/base/login/buyerMemory'
import { isSessionValid } from '@/base/login/session'

/** What a visitor tapped in a shop before going to log in. It outlives the page, which the login may have to open anew. */
export type ShopAction = { kind: 'favorite'; followed: boolean } | { kind: 'cart'; spuId: string }

let pending: { action: ShopAction; shopId: string } | undefined
forgetWithBuyer(() => (pending = undefined))

/** There is one at most: the newest. */
export function keepShopAction(action: ShopAction, shopId: string): void {
  pending = { action, shopId }
}

/** Once, for the first page of that shop that is seen after the login. Whoever comes back without one has thought better of it. */
export function takeShopAction(shopId: string): ShopAction | undefined {
  if (!isSessionValid()) pending = undefined
  if (pending?.shopId !== shopId) return undefined
  const { action } = pending
  pending = undefined
  return action
}
