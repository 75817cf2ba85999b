/*
 * Deletes a single cart line, with or without a question first, or the ticked lines together. The
 * ids are marked as leaving, the animation plays, and then the store drops the lines and the
 * server is told. Each deletion is handed to `changes.start`, so that a checkout can wait for its
 * outcome.
 */
import { storeToRefs } from 'pinia'
import { computed } from 'vue'
import { sleep } from '@/base/values'
import { showFailure } from '@/base/request/showError'
import { DANGER, modal, toast } from '@/host/ui'
import { deleteCartItems, type CartItem } from '@/shared/cart/cart'
import { cartItemsOf, isCartItemSelected } from '@/shared/cart/cartLines'
import { useCartStore } from '@/shared/cart/cartStore'
import { useCartChanges } from './cartChanges'
import { sendCartChange } from './sendCartChange'

/** How long a line takes to leave the screen, in ms; its animation takes as long. */
const EXIT = 180

export function useCartDeletion(o: { onStart: () => void; onEmpty: () => void }) {
  const cart = useCartStore()
  const changes = useCartChanges()
  const { deletingItemIds } = storeToRefs(changes)
  const isDeleting = (id: string) => deletingItemIds.value.includes(id)
  // Lines without an id are left out, as `flatMap` flattens the empty array away.
  const selectedIds = () =>
    cartItemsOf(cart.cartGroups)
      .filter(isCartItemSelected)
      .flatMap(({ id }) => id || [])

  async function deleteLines(ids: string[], successText: string, failureText: string): Promise<boolean> {
    // Marked before the wait, so that a second tap on a line that is still leaving finds it taken.
    deletingItemIds.value = [...deletingItemIds.value, ...ids]
    await sleep(EXIT)
    const isGone = await send(ids, successText, failureText)
    // Removes just its own ids, because other lines may be leaving at the same time. It also runs
    // after a failure, when the line may be back on screen.
    deletingItemIds.value = deletingItemIds.value.filter((id) => !ids.includes(id))
    return isGone
  }

  async function send(ids: string[], successText: string, failureText: string): Promise<boolean> {
    // The store drops the lines before the server answers; `request` is what `sendCartChange`
    // needs to take that back.
    const request = cart.removeCartItems(ids)
    const { isDone, failure } = await sendCartChange(request, failureText, async () => {
      cart.setCartOperationResult(await deleteCartItems(ids), request)
    })
    // `isDone` can come with a `failure`, when the answer was lost but nothing had to go back.
    // That counts as a success here.
    if (isDone) {
      toast({ title: successText })
      if (!cart.cartGroups.length) o.onEmpty()
    } else showFailure(failure, '删除失败，已恢复')
    return isDone
  }

  function removeCartItem(item: CartItem, successText: string): void {
    const { id } = item
    if (!id || isDeleting(id)) return
    o.onStart()
    changes.start(deleteLines([id], successText, '删除商品失败'))
  }

  async function confirmRemoveCartItem(item: CartItem): Promise<void> {
    const { id } = item
    if (!id || isDeleting(id)) return
    const { confirm } = await modal({
      title: '移除商品',
      content: '确定删除该商品？',
      confirmText: '移除',
      confirmColor: DANGER,
    })
    if (confirm) removeCartItem(item, '已移除')
  }

  const canDeleteSelected = computed(() => selectedIds().length > 0 && !deletingItemIds.value.length)

  async function deleteSelectedCartItems(): Promise<void> {
    // Taken before the question, so that the number in it matches the lines that go.
    const ids = selectedIds()
    if (!canDeleteSelected.value) return
    const content = `确定删除选中的 ${ids.length} 个商品？`
    const { confirm } = await modal({ title: '删除商品', content, confirmText: '删除', confirmColor: DANGER })
    // Checked again, since a deletion may have started while the question was open.
    if (confirm && canDeleteSelected.value) changes.start(deleteLines(ids, '已删除', '批量删除商品失败'))
  }

  return {
    deletingItemIds,
    isDeleting,
    canDeleteSelected,
    removeCartItem,
    confirmRemoveCartItem,
    deleteSelectedCartItems,
  }
}
