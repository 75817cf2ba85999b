/*
 * Checks in a real browser that requests to a platform host pass through the service worker to the
 * sandbox and back. Controls prepare the buyer and the failure, while the calls themselves use
 * plain fetch.
 */
import { expect, it } from 'vitest'
import { connectSandbox } from './testing'

const api = 'https://api.sandbox.test/apis'

it("brings calls of the platform's https hosts to the sandbox, whole, and failures back as such", async () => {
  const { control } = await connectSandbox()
  const { token, phone } = (await control('buyer.create')) as { token: string; phone: string }
  const call = async (path: string, body?: string) => {
    const headers = { authorization: `Bearer ${token}`, 'content-type': 'application/json' }
    return (await fetch(`${api}/${path}`, { method: body ? 'POST' : 'GET', headers, body })).json()
  }
  // The text mixes Chinese, an ampersand and a percent sign, which a wrong encoding on the way
  // would change.
  await call('user/buyer/profile/update', '{"nickname":"麦&禾 100%","gender":2}')
  const { data } = await call('user/buyer/profile/context')
  expect(data).toMatchObject({ nickname: '麦&禾 100%', gender: 2, phone })

  // The buyer's own phone in the match keeps the failure away from other tests that share the
  // sandbox.
  await control('net.fail', { match: `GET apis/user/buyer/address/getDetail?addressId=${phone}`, as: 'drop' })
  await expect(fetch(`${api}/user/buyer/address/getDetail?addressId=${phone}`)).rejects.toThrow(TypeError)
})
