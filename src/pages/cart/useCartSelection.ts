import { isHandledAuthError } from '@/base/login/authError'
import { UnansweredError } from '@/base/request/request'
import { errorMessageOf, showFailure } from '@/base/request/showError'
import { log } from '@/host/log'
import { selectCartItems, type CartGroup, type CartItem } from '@/shared/cart/cart'
import { cartItemsOf, isCartItemSelected } from '@/shared/cart/cartLines'
import { useCartStore, type CartRequest } from '@/shared/cart/cartStore'
import { cartAccessors } from './cartAccessors'
import { useCartChanges } from './cartChanges'

const availableIds = (groups: readonly CartGroup[]) =>
  cartItemsOf(groups).flatMap(({ id, available }) => (id && available ? id : []))

/** Ticks, of single lines, of a shop and of the whole cart. */
export function useCartSelection(lookAfter: (failure: unknown) => Promise<unknown>) {
  const cart = useCartStore()
  const changes = useCartChanges()

  const hasCouponTip = (ids: readonly string[]) =>
    cart.cartGroups.some(({ couponTip, items }) => couponTip && items.some(({ id }) => ids.includes(id)))

  function enqueueSelectionRequest(ids: string[], checked: boolean, change: CartRequest, failureText: string): void {
    changes.queueTick(async (isNewest) => {
      if (!change.isSameBuyer()) return
      try {
        await selectCartItems(ids, checked).catch((failure: unknown) => {
          if (isNewest() || !change.isSameBuyer() || !(failure instanceof UnansweredError)) throw failure
          return selectCartItems(ids, checked) // it stays on screen, so the server must know it
        })
        cart.setCartOperationResult(undefined, change)
        if (isNewest() && hasCouponTip(ids)) void lookAfter(undefined) // it was counted with the old ticks
      } catch (failure) {
        log('error', `[Cart] ${failureText}:`, failure)
        if (isHandledAuthError(failure) || !change.isSameBuyer()) return
        // what was tapped since tells what the buyer wants; the next load tells what the server made of it
        if (!isNewest()) return void cart.setCartOperationResult(undefined, change)
        const told = await lookAfter(failure)
        const isShown = () =>
          cartItemsOf(cart.cartGroups).every(
            (one) => !one.available || !ids.includes(one.id) || one.checked === checked,
          )
        const isStillWanted = isShown() // he may have tapped there again
        cart.undoChange(change)
        if (!(told instanceof UnansweredError)) return void showFailure(told, errorMessageOf(told, failureText))
        if (isStillWanted && !isShown()) showFailure(told, failureText) // else only the answer was lost
      }
    })
  }

  function selectLines(groups: readonly CartGroup[], checked: boolean, failureText: string) {
    const ids = availableIds(groups)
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
