/** Changes on their way to the server. The checkout waits for them: it would price what they are about to replace. */
export function changesUnderWay() {
  const running = new Set<Promise<boolean>>()
  return {
    /** `change` answers whether it went well. */
    start(change: Promise<boolean>): void {
      running.add(change)
      void change.finally(() => running.delete(change))
    },
    /** False as soon as one has failed. */
    async settle(): Promise<boolean> {
      while (running.size) {
        if ((await Promise.all(running)).includes(false)) return false
      }
      return true
    },
  }
}
export type ChangesUnderWay = ReturnType<typeof changesUnderWay>
