import { oneAtATime } from '@/base/lateAnswers'
import { promptLogin } from '@/base/login/authCoordinator'
import { clearSession } from '@/base/login/clearSession'
import { getSessionProblem } from '@/base/login/session'
import { useProductCartAction } from '@/shared/cart/useProductCartAction'
import { useFavorite } from '@/shared/favorite/useFavorite'
import type { RuntimeShop } from '@/store-decoration/format/runtimeContext'
import { parseShopId } from '../shell/shopIdentity'
import { keepShopAction, takeShopAction, type ShopAction } from './pendingShopAction'

/** What a buyer does in a shop. It needs a login: a visitor's wish waits until the login leads back. */
export function useShopActions(getShop: () => RuntimeShop | undefined) {
  const cart = useProductCartAction()
  const favorites = useFavorite()

  const askFollowState = oneAtATime(() => favorites.fetchShopFavoriteStatus(getShop()?.shopId ?? ''))
  let followState: Promise<unknown> = Promise.resolve()

  async function act(action: ShopAction): Promise<void> {
    const shopId = parseShopId(getShop()?.shopId)
    const problem = getSessionProblem()
    if (problem) {
      if (problem === 'local-expired') clearSession(problem)
      if ((await promptLogin({ reason: problem })) === 'confirm') keepShopAction(action, shopId)
    } else if (action.kind === 'favorite') {
      await followState // nothing can be changed while the server is asked
      await favorites.setShopFavorite(shopId, action.followed)
    } else {
      await cart.handleCartAction({ id: action.spuId, spuName: '', mainImages: [], skus: [] })
    }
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
