import { defineStore } from 'pinia'
import { ref } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { forgetWithBuyer } from '@/base/login/buyerMemory'

/** Changes on their way to the server. They outlive the page, which ends when the buyer looks at another tab. */
export const useCartChanges = defineStore('cartChanges', () => {
  const running = new Set<Promise<boolean>>()
  const updatingItemIds = ref<string[]>([])
  const deletingItemIds = ref<string[]>([])
  const ticks = newestWins()
  let earlierTicks = Promise.resolve()

  return {
    updatingItemIds,
    deletingItemIds,

    /** Quantities and deletions. `change` answers whether it went well. */
    start(change: Promise<boolean>): void {
      running.add(change)
      void change.finally(() => running.delete(change))
    },
    /** The checkout waits for them: it would price what they are about to replace. False as soon as one has failed. */
    async settle(): Promise<boolean> {
      while (running.size) {
        if ((await Promise.all(running)).includes(false)) return false
      }
      return true
    },

    /** The server hears of ticks one by one, in the order of the taps. */
    queueTick(send: (isNewest: () => boolean) => Promise<void>): void {
      const isNewest = ticks.start()
      earlierTicks = earlierTicks.then(() => send(isNewest))
    },

    forget(): void {
      running.clear()
      updatingItemIds.value = []
      deletingItemIds.value = []
      earlierTicks = Promise.resolve()
    },
  }
})

forgetWithBuyer(() => useCartChanges().forget())
