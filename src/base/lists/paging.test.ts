/*
 * Checks which numbers `toPageResult` takes from where.
 */
import { expect, test } from 'vitest'
import { toPageResult } from './paging'

test('page numbers come from the answer, else from the request', () => {
  expect(toPageResult({}, {}, [1, 2, 3])).toEqual({ list: [1, 2, 3], total: 3, page: 1, size: 10 })
  // A null total reads as 0; only a missing one falls back to the list's length.
  expect(toPageResult({ total: null, pageNum: '2' }, { pageSize: 5 }, [1])).toEqual({
    list: [1],
    total: 0,
    page: 2,
    size: 5,
  })
})
