import { expect, test } from 'vitest'
import { runChaos } from './chaos'

test('a bad day on the road to a paid order ends with one order, paid once', { timeout: 120_000 }, async () => {
  expect(await runChaos([12, 33, 73, 80])).toEqual([])
})
