import { vi } from 'vitest'
import type { HttpAnswer, HttpRequest } from '@/host/http'
import type { NetworkState } from '@/host/network'
import type { Interceptor, StackEntry } from '@/host/pages'
import { memoryStorage } from '@/host/testing'
import type { AnalyticsEvent } from './eventBuilder'

const CONFIG_ADDRESS = '/analytics/config'

function pageAt(url: string): StackEntry {
  const fullPath = url.replace(/^\//, '')
  const [route = '', query] = fullPath.split('?')
  return { route, fullPath, query: Object.fromEntries(new URLSearchParams(query)), title: '' }
}

/** A phone with storage, network and page stack, and the collector at the other end. Needs fake timers. */
export class Phone {
  readonly storage = memoryStorage()
  private network = 'wifi'
  private networkListener: (state: NetworkState) => void = () => {}
  stack = [pageAt('/pages/home/index')]
  /** What the collector does with the next batches: a status, or "silent" for no answer at all. Then it takes them. */
  answers: (number | 'silent')[] = []
  config: unknown = { enabled: true, pollIntervalSeconds: 60 }
  readonly requests: HttpRequest[] = []
  readonly received: AnalyticsEvent[] = []
  private interceptors: Interceptor[] = []

  /** Starts the app as after a restart: only the storage is left of the time before. */
  async openApp(): Promise<typeof import('.')> {
    vi.clearAllTimers()
    vi.resetModules()
    // the plugins' registry outlives the modules and complains of the second start
    vi.doMock('@capacitor/core', async (original) => ({ ...(await original()), registerPlugin: () => ({}) }))
    this.interceptors = []
    const { replaceHost } = await import('@/host/testing')
    replaceHost({
      storage: this.storage,
      network: {
        networkType: async () => ({ networkType: this.network }),
        onNetworkChange: (listener) => {
          this.networkListener = listener
          return () => {}
        },
      },
      http: { request: (request) => this.send(request) },
      pages: {
        pages: () => [...this.stack],
        addInterceptor: (kind, interceptor) => {
          if (kind === 'push') this.interceptors.push(interceptor)
          return () => {}
        },
      },
    })
    return import('.')
  }

  set networkType(networkType: string) {
    this.network = networkType
    this.networkListener({ networkType, isConnected: networkType !== 'none' })
  }

  async open(url: string): Promise<void> {
    for (const { before } of this.interceptors) before?.({ url })
    this.stack.push(pageAt(url))
    for (const { success } of this.interceptors) success?.()
    await this.wait(0)
  }

  async wait(ms: number): Promise<void> {
    await vi.advanceTimersByTimeAsync(ms)
  }

  get queued(): AnalyticsEvent[] {
    const queue = (this.storage.getItem('analytics:event_queue') || []) as { event: AnalyticsEvent }[]
    return queue.map(({ event }) => event)
  }

  /** The way to the collector; another one may take its place. */
  async send(request: HttpRequest): Promise<HttpAnswer> {
    this.requests.push(request)
    if (request.url.endsWith(CONFIG_ADDRESS)) return { statusCode: 200, data: this.config, header: {} }
    if (this.network === 'none') throw new Error('request:fail')
    const answer = this.answers.shift() ?? 204
    if (answer === 'silent') throw new Error('request:fail timeout')
    if (answer < 300) this.received.push(...(request.data as { events: AnalyticsEvent[] }).events)
    return { statusCode: answer, data: '', header: {} }
  }
}

export const names = (events: AnalyticsEvent[]): string[] => events.map((event) => event.event_name)
