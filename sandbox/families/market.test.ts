/*
 * Takes three seeded posts through the status route and the market.step control, reading each
 * result from the buyer's own list.
 */
import { expect, it } from 'vitest'
import { useSandbox } from '../testing'

const { call, control, logIn, named } = useSandbox()
const names = ['post.0', 'post.3', 'post.4'] // a draft, refused, taken down

it('sends a draft or a refused post into review, and puts up again at once what was taken down', async () => {
  const token = await logIn()
  const states = async () => {
    const { data } = await call('apis/community/buyer/my-market/mine?pageSize=50', { token })
    // Keeps the order of names, so the expected arrays line up with it.
    return names.map((name) => data.list.find(({ id }: { id: string }) => id === named(name))?.status)
  }
  for (const name of names) {
    await call('apis/community/buyer/my-market/status', { token, body: { id: named(name), status: 2 } })
  }
  // Only the taken down post is published without review.
  expect(await states()).toEqual([1, 1, 2])
  control('market.step', { id: named('post.0'), step: 'pass' })
  control('market.step', { id: named('post.3'), step: 'refuse' })
  expect(await states()).toEqual([2, 3, 2])
})
