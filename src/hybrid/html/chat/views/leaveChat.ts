import { ref, watch } from 'vue'
import { after } from '@/host/clock'
import { closeHost } from '../launch/hostBridge'
import { useChatStore } from '../store/chatStore'

/** ms: most messages have arrived by then */
const PATIENCE = 1000

/** The buyer wants to go while something is being sent, and has to say whether he waits for it. */
export const isLeaveAsked = ref(false)
let isLeaving = false

/** Until nothing is on its way any more, and no longer than it is worth. */
function untilSent(): Promise<void> {
  return new Promise((resolve) => {
    const stop = watch(
      useChatStore().isSending,
      (isStill) => {
        if (!isStill) end()
      },
      { flush: 'sync' },
    )
    const cancel = after(PATIENCE, () => end())
    function end() {
      stop()
      cancel()
      resolve()
    }
  })
}

export function closeChat(): void {
  isLeaveAsked.value = false
  void closeHost(useChatStore().state.launchContext?.clientPlatform)
}

/** Every way out of the chat: what is being sent gets a moment, and then the buyer decides. */
export async function leaveChat(): Promise<void> {
  if (isLeaving) return
  const { isSending } = useChatStore()
  isLeaving = true
  if (isSending.value) await untilSent()
  isLeaving = false
  if (isSending.value) isLeaveAsked.value = true
  else closeChat()
}
