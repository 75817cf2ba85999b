/** Repeatable chance. */
export function dice(seed: number) {
  let state = seed * 0x9e3779b9
  const next = () => {
    state = (state + 0x6d2b79f5) | 0
    let t = Math.imul(state ^ (state >>> 15), 1 | state)
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t
    // The unsigned shift and the division give 0 up to, but not including, 1, so upTo(1) is 0 or
    // 1.
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32
  }
  return {
    chance: (share: number) => next() < share,
    upTo: (most: number) => Math.floor(next() * (most + 1)),
    // An empty list gives undefined.
    pick<T>(list: readonly T[]): T | undefined {
      return list[Math.floor(next() * list.length)]
    },
  }
}
export type Dice = ReturnType<typeof dice>
