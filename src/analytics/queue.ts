import { now } from '@/host/clock'
import { claimKey } from '@/host/storage'
import type { AnalyticsEvent } from './eventBuilder'
import { load, save } from './quietStorage'

const QUEUE_KEY = 'analytics:event_queue'

export interface QueuedEvent {
  event: AnalyticsEvent
  /** times in ms; a `next_retry_time` of 0 is ready at once */
  meta: { retry_count: number; next_retry_time: number; queued_time: number }
}

/**
 * Events that wait for the collector, oldest first. Stored after every change, so a restart goes on with them. Of
 * several tabs one stores its events: two that went on with the same ones would send them twice.
 */
export class EventQueue {
  private events: QueuedEvent[] = []
  private isStored = false

  constructor(private readonly limits: { maxQueueSize: number; maxEventAge: number }) {
    claimKey(QUEUE_KEY, () => {
      this.isStored = true
      const stored = load(QUEUE_KEY)
      const recorded = this.events
      this.events = Array.isArray(stored) ? stored : []
      if (recorded.length) this.keep([...this.events, ...recorded])
    })
  }

  get size(): number {
    return this.events.length
  }

  enqueue(event: AnalyticsEvent): void {
    const meta = { retry_count: 0, next_retry_time: 0, queued_time: now() }
    this.keep([...this.events, { event, meta }])
  }

  /** In front of the newer ones, and so the first to go when there is no room. */
  prepend(events: QueuedEvent[]): void {
    this.keep([...events, ...this.events])
  }

  /** They leave the queue at once, so nothing sends them twice. */
  takeReady(count: number): QueuedEvent[] {
    const ready = this.events.filter(({ meta }) => meta.next_retry_time <= now() && this.isFresh(meta)).slice(0, count)
    if (ready.length) this.keep(this.events.filter((event) => !ready.includes(event)))
    return ready
  }

  /** Stored with the next change. */
  completeNetworkType(networkType: string | undefined): void {
    for (const { event } of this.events) event.network_type ??= networkType
  }

  clear(): void {
    this.keep([])
  }

  private isFresh(meta: QueuedEvent['meta']): boolean {
    return now() - meta.queued_time <= this.limits.maxEventAge
  }

  private keep(events: QueuedEvent[]): void {
    this.events = events.filter(({ meta }) => this.isFresh(meta)).slice(-this.limits.maxQueueSize)
    if (this.isStored) save(QUEUE_KEY, this.events)
  }
}
