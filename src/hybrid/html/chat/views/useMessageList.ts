import { nextTick, onBeforeUnmount, onMounted, watch, type ShallowRef } from 'vue'
import { isHidden, on } from '@/host/frame/kit'
import { notePlace, restorePlace } from '@/host/heldPlace'
import { useChatStore } from '../store/chatStore'

/** px from the end within which the list follows what is new */
const NEAR_END = 24

/**
 * Where the list of messages stands, and what of it has been read. While another page of the app covers the chat
 * everything in it measures 0: then nothing moves and nothing counts as read until the buyer is back.
 */
export function useMessageList(list: Readonly<ShallowRef<HTMLElement | null>>, content: typeof list) {
  const { activeMessages, activeConversation, markRead } = useChatStore()

  let isAtEnd = true
  let scrollTop = 0
  /** `scrollTop` of the end, as of the last look */
  let end = 0
  let isCovered = false
  let frame = 0

  const shown = () => (list.value?.clientHeight ? list.value : undefined)

  function look(area: HTMLElement): void {
    scrollTop = area.scrollTop
    end = area.scrollHeight - area.clientHeight
  }

  function moveTo(area: HTMLElement, top: number): void {
    area.scrollTop = top
    look(area)
  }

  function scrollToBottom(): void {
    isAtEnd = true
    const area = shown()
    if (area) moveTo(area, area.scrollHeight)
  }

  /** Where it is in sight nothing moves. */
  function scrollToMessage(clientMessageId: string): void {
    shown()?.querySelector(`[data-own="${clientMessageId}"]`)?.scrollIntoView({ block: 'nearest' })
  }

  function onScroll(): void {
    const area = shown()
    if (!area) return
    // it is told late, when a card or the tools may have taken room from the list, or a phone that was turned may have made
    // it shorter: the buyer has not left its end by that
    isAtEnd = Math.min(end, area.scrollHeight - area.clientHeight) - area.scrollTop < NEAR_END
    look(area)
    notePlace(area)
    markVisibleMessagesRead()
  }

  /** The last message of the other side whose end the buyer sees: all of it, or all that a screen can hold. */
  function lastRead(area: HTMLElement): string | undefined {
    const { top, bottom } = area.getBoundingClientRect()
    const blocks = [...area.querySelectorAll<HTMLElement>('[data-block]')].reverse()
    for (const block of blocks) {
      const place = block.getBoundingClientRect()
      if (place.top > bottom) continue
      if (place.bottom < top) return undefined
      for (const row of [...block.querySelectorAll<HTMLElement>('[data-peer]')].reverse()) {
        const { top: start, bottom: end, height } = row.getBoundingClientRect()
        if (end < top) return undefined
        // half a pixel more or less is no difference to the eye
        if (end <= bottom + 1 && (start >= top - 1 || height > bottom - top)) return row.dataset.peer
      }
    }
    return undefined
  }

  function markVisibleMessagesRead(): void {
    cancelAnimationFrame(frame)
    if (!activeConversation.value?.unreadCount) return
    frame = requestAnimationFrame(() => {
      const area = shown()
      const id = area && !isHidden() && lastRead(area)
      if (id) markRead(id)
    })
  }

  function onResize(): void {
    const area = shown()
    if (!area) {
      isCovered = true
      return
    }
    if (isAtEnd) scrollToBottom()
    else {
      if (isCovered) area.scrollTop = scrollTop // back at the place that the buyer left
      restorePlace(area) // on a phone that was turned the same words take other room
      look(area)
    }
    isCovered = false
    markVisibleMessagesRead()
  }

  watch(
    activeMessages,
    async (messages, before) => {
      const area = shown()
      const fromEnd = area && area.scrollHeight - area.scrollTop
      await nextTick()
      if (isAtEnd) scrollToBottom()
      else if (area && fromEnd !== undefined && messages[0]?.messageId !== before[0]?.messageId) {
        moveTo(area, area.scrollHeight - fromEnd) // older ones came in above
      }
      markVisibleMessagesRead()
    },
    { flush: 'pre' },
  )

  const observer = typeof ResizeObserver === 'undefined' ? undefined : new ResizeObserver(onResize)
  const stopListening = on('visibility', () => void nextTick(markVisibleMessagesRead))
  onMounted(() => {
    for (const element of [list.value, content.value]) if (element) observer?.observe(element)
    scrollToBottom()
  })
  onBeforeUnmount(() => {
    observer?.disconnect()
    stopListening()
    cancelAnimationFrame(frame)
  })

  return { onScroll, scrollToBottom, scrollToMessage }
}
export type MessageList = ReturnType<typeof useMessageList>
