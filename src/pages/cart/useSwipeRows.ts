import { ref } from 'vue'
import { now } from '@/host/clock'
import { onPageScroll } from '@/host/pages'
import type { CartItem } from '@/shared/cart/cart'
import { cartItemIdOf } from '@/shared/cart/cartLines'

/** An opening row may move the list a little; that is no scrolling, in ms. */
const SCROLL_PAUSE = 300
/** px */
const SCROLL_SLOP = 2

/** One row at a time shows what can be done with it, until the list scrolls. */
export function useSwipeRows() {
  const openSwipeItemId = ref('')
  let lastOffset: number | undefined
  let scrollCountsFrom = 0

  const closeSwipeRow = () => (openSwipeItemId.value = '')

  function handleItemSwipeChange(item: CartItem, opened: boolean): void {
    const id = cartItemIdOf(item)
    if (opened) {
      openSwipeItemId.value = id
      scrollCountsFrom = now() + SCROLL_PAUSE
    } else if (openSwipeItemId.value === id) closeSwipeRow()
  }

  onPageScroll(({ scrollTop }) => {
    const moved = Math.abs(scrollTop - (lastOffset ?? scrollTop))
    lastOffset = scrollTop
    if (moved >= SCROLL_SLOP && now() >= scrollCountsFrom) closeSwipeRow()
  })

  return {
    openSwipeItemId,
    closeSwipeRow,
    isItemSwipeOpened: (item: CartItem) => cartItemIdOf(item) !== '' && openSwipeItemId.value === cartItemIdOf(item),
    handleItemSwipeChange,
  }
}
