import { toText } from '@/base/values'
import { listOf } from './paging'

interface Page<T> {
  list: T[]
  leftOut?: number
  total?: number
}
interface Renewal<T, P> {
  count: number
  fetchPage: (page: number) => Promise<P>
  /** the rows until now */
  getHeld: () => readonly T[]
  /** without it nobody can tell which rows have moved: then all pages must come */
  keyOf?: (item: T) => unknown
}

/**
 * The first `count` pages anew, side by side. A lost one keeps the held rows that may stand on it now: those between the
 * rows of its neighbours, wherever these were before. It fails only when nothing came at all.
 */
export async function renewPages<T, P extends Page<T>>({ count, fetchPage, getHeld, keyOf }: Renewal<T, P>) {
  const ends = await Promise.allSettled(Array.from({ length: count }, (_, i) => fetchPage(i + 1)))
  const failure: unknown = ends.find((end) => end.status === 'rejected')?.reason
  const answers = ends.map((end) => (end.status === 'fulfilled' ? end.value : undefined))
  if (failure !== undefined && (!keyOf || !answers.some(Boolean))) throw failure

  const renewed = answers.flatMap((answer, page) =>
    listOf(answer?.list).map((item) => ({ key: toText(keyOf?.(item)), page })),
  )
  const places = new Map(renewed.map(({ key }, place) => [key, place]))
  places.delete('') // rows without a key are all others
  const kept = answers.map((): T[] => [])
  let between: T[] = []
  let reached = -1
  const keepUpTo = (place: number) => {
    const [from, to] = [renewed[reached]?.page ?? -1, renewed[place]?.page ?? count]
    const lost = answers.findIndex((answer, page) => !answer && page > from && page < to)
    kept[lost]?.push(...between)
    between = []
    reached = place
  }
  for (const item of getHeld()) {
    const place = places.get(toText(keyOf?.(item)))
    if (place === undefined) between.push(item)
    else if (place > reached) keepUpTo(place) // else it has moved up, and tells nothing of its old neighbours
  }
  keepUpTo(renewed.length)
  return {
    pages: answers.map((answer, page): Page<T> => answer ?? { list: kept[page] ?? [] }),
    kept: kept.flat(),
    /** of a lost page */
    failure,
  }
}
