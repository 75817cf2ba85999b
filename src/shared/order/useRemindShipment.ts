import { ref } from 'vue'
import { orderApi, type OrderIds } from './orders'

/** Asks merchants to ship. A second tap on the same order waits for the first to end; other orders don't. */
export function useRemindShipment() {
  const remindingOrderKeys = ref<string[]>([])

  /** Truthy when the merchant was reminded: an answer need not hold anything. */
  async function remindShipment(order: OrderIds): Promise<unknown> {
    const key = `${order.orderId}:${order.subOrderId ?? ''}`
    if (remindingOrderKeys.value.includes(key)) return null
    remindingOrderKeys.value = [...remindingOrderKeys.value, key]
    try {
      return (await orderApi.remindShipment(order)) ?? true
    } finally {
      remindingOrderKeys.value = remindingOrderKeys.value.filter((other) => other !== key)
    }
  }

  return { remindingOrderKeys, remindShipment }
}
