/*
 * Changes the quantity of a cart line, by steps or by typing. Both ways end in
 * updateCartItemQuantity, which writes the number into the cart store and then queues a function
 * that sends it; the answer returns to the store with the same request object. Typed text waits in
 * quantityDrafts until it is committed, so the line keeps its quantity while the field shows
 * something half typed.
 */
import { storeToRefs } from 'pinia'
import { ref } from 'vue'
import { DroppedError } from '@/base/request/droppedError'
import { showError } from '@/base/request/showError'
import type { TextFieldEvent } from '@/host/elements/TextField.vue'
import { toast } from '@/host/ui'
import { updateCartQuantity, type CartItem } from '@/shared/cart/cart'
import { useCartStore, type CartRequest } from '@/shared/cart/cartStore'
import {
  formatQuantityAdjustedMessage,
  maxPurchasableQuantity,
  normalizeQuantity,
} from '@/shared/product/quantityRules'
import { readTypedQuantity } from '@/shared/product/typedQuantity'
import { ruleOf, unitOf } from './cartAccessors'
import { useCartChanges } from './cartChanges'
import { lookAtCart, sendCartChange } from './sendCartChange'

/**
 * What is sent, copied at the tap, so that a later change of the item doesn't alter a request
 * still waiting for its turn.
 */
interface Line {
  id: string
  skuId: string
  quantity: number
}

/** Quantities, by steps or typed: on screen at once, then at the server, one change of a line at a time. */
export function useCartQuantities(o: { isDeleting: (id: string) => boolean; confirmRemove: (item: CartItem) => void }) {
  const cart = useCartStore()
  const changes = useCartChanges()
  const { updatingItemIds } = storeToRefs(changes)
  /** texts typed and not yet taken, by line */
  const quantityDrafts = ref<Record<string, string>>({})
  const focusedQuantityItemId = ref('')

  function updateCartItemQuantity(item: CartItem, quantity: number): void {
    const { id, skuId } = item
    if (!id || !skuId) return toast({ title: '商品信息异常' })
    if (o.isDeleting(id)) return
    if (quantity <= 0) return o.confirmRemove(item)
    if (quantity === item.quantity) return
    // The store comes first: the screen changes at once, and the request it answers remembers the
    // login that send checks later.
    const request = cart.updateItemQuantity(id, quantity)
    changes.startQuantity(id, () => send({ id, skuId, quantity }, request))
  }

  async function send(line: Line, request: CartRequest): Promise<boolean> {
    const { isDone, failure } = await sendCartChange(request, '更新数量失败', async () => {
      // Checked when the change gets its turn, not at the tap: by then another buyer may be logged
      // in, whose cart must not be touched.
      if (!request.isSameLogin()) throw new DroppedError()
      const showsAll = cart.setCartOperationResult(await updateCartQuantity(line), request)
      if (!showsAll) void lookAtCart() // the same goods may have been added to the line meanwhile
    })
    if (!isDone) showError(failure, '数量更新失败')
    return isDone
  }

  function handleQuantityChange(item: CartItem, delta: number): void {
    const { minQuantity, stepQuantity } = ruleOf(item)
    // With a minimum of 10, a step of 5 and 10 in the line, a step down gives 5, below 10, and
    // asks about removal. A step up gives 15, and with 12 available only the toast appears.
    const next = item.quantity + (delta < 0 ? -stepQuantity : stepQuantity)
    if (delta < 0 && next < minQuantity) o.confirmRemove(item)
    else if (delta >= 0 && next > item.availableQty) toast({ title: '已达到可购买库存上限' })
    else if (!updatingItemIds.value.includes(item.id)) updateCartItemQuantity(item, next)
  }

  // One line at a time holds the focus: while 'a' has it, 'b' is blocked and 'a' is not.
  const isQuantityInputFocusBlocked = (item: CartItem) => !['', item.id].includes(focusedQuantityItemId.value)

  function handleQuantityInputFocus(item: CartItem): void {
    if (!isQuantityInputFocusBlocked(item)) focusedQuantityItemId.value = item.id
  }

  /** Answers what the field shows. */
  function handleQuantityInput(item: CartItem, event: TextFieldEvent): string {
    if (!item.id) return ''
    const { text } = readTypedQuantity(event.detail.value)
    quantityDrafts.value = { ...quantityDrafts.value, [item.id]: text }
    return text
  }

  function handleQuantityInputCommit(item: CartItem): void {
    const { [item.id]: typed, ...others } = quantityDrafts.value
    if (typed === undefined) return
    // The draft goes before anything is decided, so a blur that follows a commit finds nothing to
    // do, and on each early return the field falls back to the line's own quantity.
    quantityDrafts.value = others
    const asked = readTypedQuantity(typed).quantity
    if (asked === item.quantity) return // additions may end between the steps: no reason to order more

    const rule = ruleOf(item)
    const unit = unitOf(item)
    const stock = maxPurchasableQuantity(item.availableQty, rule)
    if (stock === 0) return toast({ title: '库存不足起批量' })
    const { quantity, adjusted, limitedByStock } = normalizeQuantity(asked, rule, stock)
    if (adjusted) {
      const limited = `库存有限，已调整为${quantity}${unit}`
      toast({ title: limitedByStock ? limited : formatQuantityAdjustedMessage(rule, quantity, unit) })
    }
    // If the adjustment leads back to the quantity that the line already has, this sends nothing;
    // the toast has explained the change.
    updateCartItemQuantity(item, quantity)
  }

  function handleQuantityInputBlur(item: CartItem): void {
    // A late blur of one line must not release the focus that another has taken since.
    if (focusedQuantityItemId.value === item.id) focusedQuantityItemId.value = ''
    handleQuantityInputCommit(item)
  }

  return {
    updatingItemIds,
    isQuantityInputFocusBlocked,
    // With ?? a field that the buyer has emptied stays empty instead of jumping back to the old
    // number.
    getQuantityInputValue: (item: CartItem): string => quantityDrafts.value[item.id] ?? String(item.quantity),
    handleQuantityChange,
    handleQuantityInputFocus,
    handleQuantityInput,
    handleQuantityInputCommit,
    handleQuantityInputBlur,
  }
}
