import { afterAll, beforeAll, beforeEach } from 'vitest'
import { startSandbox, type Sandbox } from './server'

/** A sandbox for the tests of one file, with the seed data before each of them. */
export function useSandbox() {
  let running: Sandbox
  beforeAll(async () => {
    running = await startSandbox()
  })
  beforeEach(() => void running.control('reset'))
  afterAll(() => running.close())

  const control = (name: string, args?: object): unknown => running.control(name, args)
  const send = (address: string, init?: RequestInit): Promise<Response> =>
    fetch(`http://127.0.0.1:${running.port}/${address.replace('https://', '')}`, init)

  return {
    control,
    /** Any host of the platform, by its https address. */
    send,
    /** The backend's answer, with the HTTP status. A body makes it a POST. */
    async call(path: string, { body, token }: { body?: string | object; token?: string } = {}) {
      const answer = await send(`api.sandbox.test/${path}`, {
        method: body ? 'POST' : 'GET',
        headers: { 'content-type': 'application/json', ...(token && { authorization: `Bearer ${token}` }) },
        body: typeof body === 'object' ? JSON.stringify(body) : body,
      })
      return { status: answer.status, ...(await answer.json()) }
    },
    newBuyer: () => control('buyer.create') as { buyerId: string; phone: string; token: string },
    named: (name: string): string => (control('names') as Record<string, string>)[name] ?? '',
    /** The token of a buyer of the seed data. */
    async logIn(phone = '13800138000'): Promise<string> {
      const body = JSON.stringify({ phone, verifyCode: '123456' })
      const headers = { 'content-type': 'application/json' }
      const answer = await send('api.sandbox.test/apis/buyer/auth/login', { method: 'POST', headers, body })
      return (await answer.json()).data.token
    },
  }
}
