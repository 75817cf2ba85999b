import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect } from 'vitest'
import type { HttpRequest } from '@/host/http'
import { memoryStorage, replaceHost } from '@/host/testing'

/** For the tests of endpoints: a logged-in buyer, and a backend that answers everything with `data`. */
export function useBackend() {
  const backend = { sent: [] as HttpRequest[], data: undefined as unknown, toasts: [] as string[] }
  let undo = () => {}
  beforeEach(() => {
    Object.assign(backend, { sent: [], toasts: [], data: { list: [] } })
    undo = replaceHost({
      storage: memoryStorage({ token: 'a.b', user_info: { userId: '7', userType: 1 } }),
      network: { networkType: async () => ({ networkType: 'wifi' }) },
      http: {
        request: async (o) => {
          if (!o.url.endsWith('getQiniuDomains')) backend.sent.push(o)
          return { statusCode: 200, data: { code: '0', data: backend.data }, header: {} }
        },
      },
      ui: { toast: ({ title }) => void backend.toasts.push(title) },
      log: { log: () => {} },
    })
    setActivePinia(createPinia())
  })
  afterEach(() => undo())

  return {
    backend,
    /** The call sends one request: to this path below the backend's address, with this body. */
    async expectRequest(call: () => Promise<unknown>, path: string, body: unknown): Promise<void> {
      await call()
      expect(backend.sent.map(({ url, data }) => [url, data])).toEqual([[`https://api.sandbox.test/${path}`, body]])
    },
  }
}
