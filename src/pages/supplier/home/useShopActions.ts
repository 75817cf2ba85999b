import { oneAtATime } from '@/base/lateAnswers'
import { promptLogin, watchLoginPrompt } from '@/base/login/authCoordinator'
import { clearSession } from '@/base/login/clearSession'
import { getSessionProblem } from '@/base/login/session'
import { useSlowSign } from '@/base/useSlowSign'
import { useProductCartAction } from '@/shared/cart/useProductCartAction'
import { useFavorite } from '@/shared/favorite/useFavorite'
import type { RuntimeShop } from '@/store-decoration/format/runtimeContext'
import { parseShopId } from '../shell/shopIdentity'
import { currentBuyerId, keepShopAction, takeShopAction, type ShopAction } from './pendingShopAction'

/** What a buyer does in a shop. It needs a login: without one his wish waits until the login leads back. */
export function useShopActions(getShop: () => RuntimeShop | undefined) {
  let additions = 0
  const signWhenSlow = useSlowSign()
  const cart = useProductCartAction({ onAdded: () => additions++ })
  const favorites = useFavorite()
  const askFollowState = oneAtATime(() => favorites.fetchShopFavoriteStatus(getShop()?.shopId ?? ''))
  let followState: Promise<unknown> = Promise.resolve()

  async function setFavorite(shopId: string, followed: boolean): Promise<boolean> {
    const endSign = signWhenSlow()
    await followState // nothing can be changed while the server is asked
    const isSet = await favorites.setShopFavorite(shopId, followed)
    endSign()
    return isSet
  }

  async function addToCart(id: string): Promise<boolean> {
    const before = additions
    await cart.handleCartAction({ id, spuName: '', mainImages: [], skus: [] })
    return additions > before
  }

  async function act(action: ShopAction): Promise<void> {
    const shopId = parseShopId(getShop()?.shopId)
    const buyerId = currentBuyerId()
    const wasPrompted = watchLoginPrompt()
    if (!getSessionProblem()) {
      const isDone = await (action.kind === 'favorite' ? setFavorite(shopId, action.followed) : addToCart(action.spuId))
      if (isDone || wasPrompted()) return
    }
    const problem = getSessionProblem() // the server may have ended the login just now, and the question stands open
    if (!problem) return
    if (problem === 'local-expired') clearSession(problem)
    if ((await promptLogin({ reason: problem })) === 'confirm') keepShopAction({ action, shopId, buyerId })
  }

  return {
    cart,
    /** Does what the button offered, whatever the server holds by now. */
    handleToggleFavorite: () => act({ kind: 'favorite', followed: getShop()?.isFollowed !== true }),
    handleCart: (spuId: string) => act({ kind: 'cart', spuId }),
    /** On every show, also back from the login: what is followed, and what was wished for before it. */
    async resumePendingAction(): Promise<void> {
      const action = takeShopAction(getShop()?.shopId ?? '')
      followState = askFollowState()
      await followState
      if (action) await act(action)
    },
  }
}
