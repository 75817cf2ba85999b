import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect } from 'vitest'
import { hostError } from '@/host/error'
import type { HttpRequest } from '@/host/http'
import { memoryStorage, replaceHost } from '@/host/testing'

/** For an answer of `useBackend`: the request, or its answer, was lost on the way. */
export const lost = (): never => {
  throw hostError('request:fail')
}

/** For an answer that says that the login has ended. */
export const loginGone = (): Error => Object.assign(new Error('登录已失效'), { code: '1002' })

/** For tests of endpoints and of hooks that ask them: a logged-in buyer, and a backend that answers with `data`. */
export function useBackend() {
  const backend = {
    sent: [] as HttpRequest[],
    data: undefined as unknown,
    /** by the last part of a path; an `Error` refuses with its text */
    answers: {} as Record<string, (o: HttpRequest) => unknown>,
    /** toasts and modals; each modal is confirmed */
    toasts: [] as string[],
  }
  let undo = () => {}
  beforeEach(() => {
    Object.assign(backend, { sent: [], toasts: [], answers: {}, data: { list: [] } })
    undo = replaceHost({
      storage: memoryStorage({ token: 'a.b', user_info: { userId: '7', userType: 1 }, last_buyer_id: '7' }),
      network: { networkType: async () => ({ networkType: 'wifi' }) },
      http: {
        request: async (o) => {
          if (!o.url.endsWith('getQiniuDomains')) backend.sent.push(o)
          const answer = backend.answers[/[^/]*$/.exec(o.url.split('?')[0] ?? '')?.[0] ?? '']
          const data = answer ? await answer(o) : backend.data
          const refusal = data instanceof Error && { code: '500', ...data, message: data.message }
          return { statusCode: 200, data: refusal || { code: '0', data }, header: {} }
        },
      },
      ui: {
        toast: ({ title }) => void backend.toasts.push(title),
        modal: async ({ title, content }) => {
          backend.toasts.push(`${title}: ${content}`)
          return { confirm: true, cancel: false }
        },
      },
      log: { log: () => {} },
    })
    setActivePinia(createPinia())
  })
  afterEach(() => undo())

  return {
    backend,
    /** how often the path that ends so was asked */
    countOf: (path: string): number => backend.sent.filter(({ url }) => url.split('?')[0]?.endsWith(path)).length,
    /** The call sends one request: to this path below the backend's address, with this body. */
    async expectRequest(call: () => Promise<unknown>, path: string, body: unknown): Promise<void> {
      await call()
      expect(backend.sent.map(({ url, data }) => [url, data])).toEqual([[`https://api.sandbox.test/${path}`, body]])
    },
  }
}
