import { computed, ref, shallowRef, watch } from 'vue'
import { after } from '@/host/clock'
import { closeHost } from '../launch/hostBridge'
import { useChatStore } from '../store/chatStore'
import type { CardKind } from '../store/contextCards'
import { chatRouter } from './chatRouter'

/** ms: most messages have arrived by then */
const PATIENCE = 1000
/** ms in which a second tap means the first step, and no other */
const DOUBLE_TAP = 500

/** The buyer wants to go while something is being sent, and has to say whether he waits for it. */
export const isLeaveAsked = ref(false)
let isLeaving = false

/** The card picker, while it lies over the conversation. Each opening is one of its own. */
export const openPicker = shallowRef<{ readonly kind: CardKind }>()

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
      after(0, resolve) // by then a failure is on the screen
    }
  })
}

export function closeChat(): void {
  isLeaveAsked.value = false
  void closeHost(useChatStore().state.launchContext?.clientPlatform)
}

/** How many the open conversation shows. */
function failures(): number {
  const { state, activeMessages } = useChatStore()
  return activeMessages.value.filter(({ sendState }) => sendState === 'failed').length + (state.error ? 1 : 0)
}

/** Out of the chat: what is being sent gets a moment, and then the buyer decides. He stays to see what has just failed. */
async function leaveChat(): Promise<void> {
  if (isLeaving) return
  const { isSending } = useChatStore()
  const before = failures()
  isLeaving = true
  if (isSending.value) await untilSent()
  isLeaving = false
  if (isSending.value) isLeaveAsked.value = true
  else if (failures() <= before) closeChat()
}

const isListBelow = () =>
  chatRouter.current.value.view === 'chat' && useChatStore().state.launchContext?.scene === 'conversation-list'

/** The buyer has just gone a step back. */
const isStepping = ref(false)

/** Whether a way back leads anywhere but out at once. */
export const hasStepBack = computed(
  () => isStepping.value || isLeaveAsked.value || !!openPicker.value || isListBelow() || useChatStore().isSending.value,
)

/** Where "‹" leads, and the phone's own back key. */
export function goBack(): void {
  if (isStepping.value) return
  isStepping.value = true
  after(DOUBLE_TAP, () => (isStepping.value = false))
  if (isLeaveAsked.value) isLeaveAsked.value = false
  else if (openPicker.value) openPicker.value = undefined
  else if (isListBelow()) chatRouter.go('/conversations')
  else void leaveChat()
}
