import { defineStore } from 'pinia'
import { computed, ref, shallowReactive } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { forgetWithBuyer } from '@/base/login/buyerMemory'

/** Changes on their way to the server. They outlive the page, which ends when the buyer looks at another tab. */
export const useCartChanges = defineStore('cartChanges', () => {
  const running = new Set<Promise<boolean>>()
  /** the newest quantity of each line, until the server has answered */
  const quantities = shallowReactive(new Map<string, Promise<boolean>>())
  const deletingItemIds = ref<string[]>([])
  const ticks = newestWins()
  let earlierTicks = Promise.resolve()

  /** Quantities and deletions. `change` answers whether it went well. */
  function start(change: Promise<boolean>): void {
    running.add(change)
    void change.finally(() => running.delete(change))
  }

  return {
    updatingItemIds: computed(() => [...quantities.keys()]),
    deletingItemIds,

    start,
    /** One at a time for each line: a quantity that was typed while another one is on its way follows it. */
    startQuantity(id: string, send: () => Promise<boolean>): void {
      const change = quantities.get(id)?.then(send) ?? send()
      quantities.set(id, change)
      void change.finally(() => quantities.get(id) === change && quantities.delete(id))
      start(change)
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
      quantities.clear()
      deletingItemIds.value = []
      earlierTicks = Promise.resolve()
    },
  }
})

forgetWithBuyer(() => useCartChanges().forget())
