/** One video of a page plays at a time. */
export function createPlayCoordinator() {
  let playing: { id: string; pause: () => void } | undefined
  return {
    requestPlay(id: string, pause: () => void): void {
      const before = playing
      playing = { id, pause }
      if (before && before.id !== id) before.pause()
    },
    /** Of a video that plays no longer; another one's place stays taken. */
    release(id: string): void {
      if (playing?.id === id) playing = undefined
    },
  }
}
export type VideoPlayCoordinator = ReturnType<typeof createPlayCoordinator>
