import { callSafely } from '../callSafely'

/* eslint-disable @typescript-eslint/no-explicit-any -- what a page posts to its opener is theirs to type */
export interface EventChannel {
  on(name: string, fn: (data: any) => void): () => void
  emit(name: string, data?: unknown): void
}
export type ChannelEvents = Record<string, (data: any) => void>
/* eslint-enable @typescript-eslint/no-explicit-any */

/** Between a page and the one that pushed it; both hold the same channel. Listeners run inside `emit`. */
export function createChannel(events: ChannelEvents = {}): EventChannel {
  const listeners = new Set<{ name: string; fn: (data: unknown) => void }>()
  const channel: EventChannel = {
    on(name, fn) {
      const listener = { name, fn }
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    emit(name, data) {
      for (const { name: wanted, fn } of [...listeners]) if (wanted === name) callSafely(() => fn(data))
    },
  }
  for (const [name, fn] of Object.entries(events)) channel.on(name, fn)
  return channel
}
