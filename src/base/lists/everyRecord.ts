import type { PageQuery } from './paging'

const PAGE_SIZE = 100
/** Whoever holds more than so many pages can't be told that a record is missing. */
const MOST_PAGES = 50

interface Page<T> {
  list: T[]
  leftOut?: number
  total?: number
}

/**
 * A list to its last page, to prove that a record is not there. Rows move up while others are deleted, so a list whose
 * length changes meanwhile is read anew; one that can't be read whole is a failure.
 */
export async function everyRecord<T>(fetchPage: (query: Required<PageQuery>) => Promise<Page<T>>): Promise<T[]> {
  for (let attempt = 0; attempt < 3; attempt++) {
    const records: T[] = []
    let read = 0
    let whole: number | undefined
    for (let pageNum = 1; pageNum <= MOST_PAGES; pageNum++) {
      const { list, leftOut = 0, total: told } = await fetchPage({ pageNum, pageSize: PAGE_SIZE, count: true })
      const total = told || undefined // readers say 0 where the server says nothing
      whole ??= total
      if (total !== whole) break
      records.push(...list)
      const received = list.length + leftOut
      read += received
      if (whole === undefined ? received < PAGE_SIZE : read >= whole) return records
      if (!received) break
    }
  }
  throw new Error('列表未能完整读取')
}
