import { computed, nextTick, ref, watch, type ComputedRef } from 'vue'
import { after } from '@/host/clock'
import type { ChatMessage } from '../messages/message'
import { messageBlocks, type MessageBlock } from './messageBlocks'

/** More messages than a screen holds */
const SCREENFUL = 15
/** ms: drawing the others keeps a slow phone busy, so the first ones have to be painted by then */
const REST_LATER = 100

/** The newest are drawn first: that is all that a buyer sees. The others follow once these are on the screen. */
export function useMessageBlocks(messages: ComputedRef<readonly ChatMessage[]>): ComputedRef<MessageBlock[]> {
  const isWhole = ref(false)
  const stopWaiting = watch(
    () => messages.value.length > 0,
    async (isSomething) => {
      if (!isSomething) return
      await nextTick()
      stopWaiting()
      requestAnimationFrame(() => after(REST_LATER, () => (isWhole.value = true)))
    },
    { immediate: true },
  )
  const cut = messageBlocks()
  return computed(() => cut(isWhole.value ? messages.value : messages.value.slice(-SCREENFUL)))
}
