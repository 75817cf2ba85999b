/*
 * Checks the product search from outside, through its routes: paging by cursor, filters with
 * sorting, and the history kept for each buyer. The expected counts depend on the seeded catalog,
 * so they change with it.
 */
import { expect, it } from 'vitest'
import { useSandbox } from '../testing'

const { call, logIn } = useSandbox()
const P = 'apis/product/V1.0.0/buyer/search'
const search = async (body: object, token?: string) =>
  (await call(`${P}/page`, { body: { pageSize: 50, ...body }, token })).data.list as {
    spuName: string
    minPrice: number
    activityHint: string
  }[]

it('pages through everything without showing a product twice', async () => {
  const names: string[] = []
  // The first request sends null; the loop ends when the answer has no further cursor.
  let cursor = null
  do {
    const { data } = await call(`${P}/page`, { body: { pageSize: 10, cursor } })
    names.push(...data.list.map(({ spuName }: { spuName: string }) => spuName))
    cursor = data.nextCursor
  } while (cursor)
  // The first number shows that none is missing, the second that no name repeats.
  expect([names.length, new Set(names).size]).toEqual([79, 79])
})

it('narrows by keyword, price and promotion, and sorts', async () => {
  const list = await search({ keyword: '奶油', priceRange: [30, 300], sort: 'priceAsc' })
  const prices = list.map(({ minPrice }) => minPrice)
  // Sorts a copy, since `sort` would change `prices` itself and the comparison would always hold.
  expect(prices).toEqual([...prices].sort((a, b) => a - b))
  // `every` is true for an empty list, hence the check of the length.
  expect(prices.length > 1 && prices.every((price) => price >= 30 && price <= 300)).toBe(true)
  expect(await search({ keyword: '54.5%' })).toHaveLength(1)
  const limited = await search({ promotionType: 'LIMITED_TIME' })
  expect(limited.map(({ activityHint }) => activityHint)).toEqual(Array(12).fill('限时特惠'))
})

it('remembers what a buyer searched for, and forgets it when asked', async () => {
  const token = await logIn()
  const { data } = await call(`${P}/history`, { token })
  // Each suggested keyword must lead to at least one product.
  for (const keyword of [...data.historyKeywords, ...data.hotKeywords])
    expect(await search({ keyword })).not.toEqual([])

  const history = async (as?: string) => (await call(`${P}/history`, { token: as })).data.historyKeywords
  await search({ keyword: '蛋挞皮' }, token)
  expect((await history(token)).slice(0, 2)).toEqual(['蛋挞皮', '高筋粉'])
  await call(`${P}/history/delete`, { token, body: { keywords: ['蛋挞皮'] } })
  // Without a token the history is empty, not refused.
  expect([await history(token), await history()]).toEqual([expect.not.arrayContaining(['蛋挞皮']), []])
})
