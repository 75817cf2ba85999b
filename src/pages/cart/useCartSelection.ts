/*
 * Ticks and unticks cart lines. Each handler derives the ids and the wanted state from the cart on
 * screen, writes them into the store at once and queues the server call. The queue tells by
 * isNewest whether a later tick has followed; under the same login, the failure of an overtaken
 * tick is logged and not shown.
 */
import { UnansweredError } from '@/base/request/request'
import { showErrorToast, showFailure } from '@/base/request/showError'
import { log } from '@/host/log'
import { selectCartItems, type CartGroup, type CartItem } from '@/shared/cart/cart'
import { cartItemsOf, isCartItemSelected } from '@/shared/cart/cartLines'
import { useCartStore, type CartRequest } from '@/shared/cart/cartStore'
import { cartAccessors } from './cartAccessors'
import { useCartChanges } from './cartChanges'
import { lookAtCart, sendCartChange } from './sendCartChange'

/**
 * Lines without an id or no longer available can't be ticked, so ticking a shop or the whole cart
 * passes over them.
 */
const availableIds = (groups: readonly CartGroup[]) =>
  cartItemsOf(groups).flatMap(({ id, available }) => (id && available ? id : []))

/** Ticks, of single lines, of a shop and of the whole cart. */
export function useCartSelection() {
  const cart = useCartStore()
  const changes = useCartChanges()

  const hasCouponTip = (ids: readonly string[]) =>
    cart.cartGroups.some(({ couponTip, items }) => couponTip && items.some(({ id }) => ids.includes(id)))

  function enqueueSelectionRequest(ids: string[], checked: boolean, change: CartRequest, failureText: string): void {
    const select = () => selectCartItems(ids, checked)

    changes.queueTick(async (isNewest) => {
      if (!change.isSameLogin()) return
      const { isDone, failure } = await sendCartChange(change, failureText, async () => {
        try {
          await select()
        } catch (failure) {
          if (isNewest() || !change.isSameLogin()) throw failure
          // what was tapped since tells what the buyer wants; the next load tells what the server made of it
          log('error', `[Cart] ${failureText}:`, failure)
          // Without an answer nobody knows whether the server took the tick. Sending it again does
          // no harm, since it carries the wanted state and is no toggle; a second failure is
          // ignored.
          if (failure instanceof UnansweredError) await select().catch(() => {})
        }
        // Also reached after the failure of an overtaken tick, which thus counts as done and
        // leaves the word to the newer one.
        cart.setCartOperationResult(undefined, change)
        if (isNewest() && hasCouponTip(ids)) void lookAtCart() // it was counted with the old ticks
      })
      const isRefused = !!failure && !(failure instanceof UnansweredError)
      if (isRefused) showErrorToast(failure, failureText)
      else if (!isDone) showFailure(failure, failureText)
    })
  }

  function selectLines(groups: readonly CartGroup[], checked: boolean, failureText: string) {
    const ids = availableIds(groups)
    // With no line to tick, neither the store nor the queue is touched.
    if (ids.length) enqueueSelectionRequest(ids, checked, cart.updateSupplierChecked(ids, checked), failureText)
  }

  return {
    handleItemCheck(item: CartItem): void {
      const { id, available } = item
      if (!id || !available) return
      const checked = !isCartItemSelected(item)
      enqueueSelectionRequest([id], checked, cart.updateItemChecked(id, checked), '商品选择更新失败')
    },
    handleSupplierCheck: (group: CartGroup): void =>
      selectLines([group], !cartAccessors.isGroupSelected(group), '店铺选择更新失败'),
    handleSelectAll: (): void => selectLines(cart.cartGroups, !cart.isAllSelected, '全选状态更新失败'),
  }
}
