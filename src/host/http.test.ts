/*
 * Sends real requests through `request` to a small server on this machine, started once for all
 * tests. The path chooses the server's behaviour, and "/echo" returns what arrived as JSON, so
 * that the tests can compare the sent form with the expected one. Only the test of the time limit
 * replaces timers, and it puts the real ones back at its end.
 */
import { createServer, type IncomingMessage, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { request } from './http'

let server: Server
let address = ''

/** "/echo" tells what arrived, "/silent" never answers, "/broken" hangs up. */
async function answer(call: IncomingMessage): Promise<{ status: number; body: string } | undefined> {
  const { pathname, search } = new URL(call.url ?? '', address)
  if (pathname === '/silent') return undefined
  if (pathname === '/broken') return void call.destroy()
  if (pathname === '/busy') return { status: 503, body: '稍后再试' }
  if (pathname === '/as-it-is') return { status: 200, body: await text(call) }
  const { 'content-type': type, cookie } = call.headers
  return { status: 200, body: JSON.stringify({ method: call.method, search, type, cookie, body: await text(call) }) }
}

beforeAll(async () => {
  server = createServer(async (call, response) => {
    // Without an answer the response stays open, which is how "/silent" keeps its caller waiting.
    const { status, body } = (await answer(call)) ?? {}
    if (status) response.writeHead(status, { 'X-Trace': 'a1' }).end(body)
  })
  // Port 0 lets the system pick a free one, so `address` is known only after listening has begun.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => {
  // Connections that are still open would otherwise keep `close` from finishing.
  server.closeAllConnections()
  server.close()
})

// In the first case the address has a query already, so the record is joined with "&"; the space
// becomes "%20" and the real plus "%2B". Null and undefined vanish, in the list too, while the
// empty text stays as "subOrderId=".
test.each([
  [
    'the record of a GET becomes its query, where each member of a list stands by itself',
    {
      url: '/echo?a=1',
      data: { subOrderId: '', keyword: '奶 油+&', ids: ['1', null, 'a&b'], page: 2, none: null, gone: undefined },
    },
    { method: 'GET', search: '?a=1&subOrderId=&keyword=%E5%A5%B6%20%E6%B2%B9%2B%26&ids=1&ids=a%26b&page=2', body: '' },
  ],
  [
    'a record is sent as JSON',
    { url: '/echo', method: 'POST', data: { id: '9', none: null } },
    { method: 'POST', type: 'application/json', body: '{"id":"9","none":null}' },
  ],
  [
    'a text is sent as it is',
    { url: '/echo', method: 'PUT', data: '{"a": 1}', header: { 'Content-Type': 'text/x' } },
    { method: 'PUT', type: 'text/x', body: '{"a": 1}' },
  ],
  ['nothing is sent without data', { url: '/echo', method: 'DELETE' }, { method: 'DELETE', search: '', body: '' }],
] as const)('%s', async (_, call, arrived) => {
  const { statusCode, data, header } = await request({ ...call, url: address + call.url })
  expect(statusCode).toBe(200)
  expect(header['x-trace']).toBe('a1')
  expect(data).toMatchObject(arrived)
})

// Whole numbers of 16 digits or more turn into texts. The 13 digits of "time", the fractions,
// "1e21" and digits inside strings, even after an escaped quote, must come through as plain JSON
// reads them.
test('an id that is too long for a number becomes a text, and nothing else changes', async () => {
  const told = String.raw`{"id": 1900000000000000001, "ids":[1900000000000000002,-1900000000000000003,12],
    "price": 0.30000000000000004, "far": -1900000000000000001.5, "time": 1800000000000, "much": 1e21,
    "words": "\"a\\", "note": "订单,1900000000000000004, \":1900000000000000005", "name": "1900000000000000006"}`
  // Sent as a text and returned as it is, so the long digits reach the parser before any rounding.
  const { data } = await request({ url: `${address}/as-it-is`, method: 'POST', data: told })
  // The members below replace the rounded numbers that plain `JSON.parse` gives.
  expect(data).toEqual({
    ...JSON.parse(told),
    id: '1900000000000000001',
    ids: ['1900000000000000002', '-1900000000000000003', 12],
  })
})

test('any answer resolves; only a missing one rejects', async () => {
  expect(await request({ url: `${address}/busy` })).toMatchObject({ statusCode: 503, data: '稍后再试' })
  // Some reason must follow "fail", and it must not speak of a timeout.
  await expect(request({ url: `${address}/broken` })).rejects.toMatchObject({
    errMsg: expect.stringMatching(/^request:fail (?!.*timeout)./),
  })
})

test('a server that stays silent times out, after 60 s unless the call says otherwise', async () => {
  // Just these two are replaced; the network's other work goes on in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const silent = { url: `${address}/silent` }
  const failures: string[] = []
  const calls = [request(silent), request({ ...silent, timeout: 3000 })].map((call, i) =>
    call.catch((failure) => failures.push(`${i} ${failure.errMsg}`)),
  )
  // Moves time without waiting, so both calls must have started their timers before their first
  // pause.
  vi.advanceTimersByTime(3000)
  await calls[1]
  expect(failures).toEqual(['1 request:fail timeout'])
  // 3 s and 57 s make up the 60 s of the call that names no limit.
  vi.advanceTimersByTime(57_000)
  await calls[0]
  expect(failures[1]).toBe('0 request:fail timeout')
  vi.useRealTimers()
})
