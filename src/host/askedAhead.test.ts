/*
 * Checks that takeAskedAhead gives a stored answer away once, and only for the same headers and an
 * age under 10,000 ms.
 */
import { expect, it } from 'vitest'
import { takeAskedAhead } from './askedAhead'
import { replaceHost } from './testing'

const url = 'https://api.test/product?id=1'
const headers = new Headers({ 'X-Client-Platform': '2' })
const answer = new Response('{}')

it.each([
  ['the same question', 9_999, headers, answer],
  ['an answer whose price may be another one by now', 10_000, headers, undefined],
  ['a buyer', 0, new Headers({ 'X-Client-Platform': '2', token: 'his' }), undefined],
])('takes what the document has asked for: %s', async (_, age, own, taken) => {
  // The key has to be built just as takeAskedAhead builds it; a missing body turns into null in
  // both.
  const askedAhead = new Map([[JSON.stringify(['GET', url, [...headers], undefined]), { answer, at: 500 }]])
  Object.assign(globalThis, { askedAhead })
  replaceHost({ clock: { steadyNow: () => 500 + age } })
  const take = () => takeAskedAhead(url, { method: 'GET', headers: own })
  expect(await take()).toBe(taken)
  expect(await take()).toBe(undefined)
})
