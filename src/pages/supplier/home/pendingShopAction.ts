import { forgetWithBuyer } from '@/base/login/buyerMemory'
import { isSessionValid } from '@/base/login/session'

/** What a visitor tapped in a shop before going to log in. The login replaces the page that it was tapped in. */
export type ShopAction = { kind: 'favorite'; followed: boolean } | { kind: 'cart'; spuId: string }

let pending: { action: ShopAction; shopId: string; tappedIn: object } | undefined
forgetWithBuyer(() => (pending = undefined))

/** There is one at most: the newest. */
export function keepShopAction(action: ShopAction, shopId: string, tappedIn: object): void {
  pending = { action, shopId, tappedIn }
}

/** The page is back in sight without a login: the visitor has thought better of it. */
export function dropOwnShopAction(page: object): void {
  if (pending?.tappedIn === page && !isSessionValid()) pending = undefined
}

/** For the next page of that shop, once; never for the page it was tapped in, which is about to go. */
export function takeShopAction(shopId: string, page: object): ShopAction | undefined {
  if (!pending || pending.shopId !== shopId || pending.tappedIn === page || !isSessionValid()) return undefined
  const { action } = pending
  pending = undefined
  return action
}
