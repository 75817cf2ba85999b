import { openPage, replacePage } from '@/base/navigation/router'
import { writeStorage } from '@/base/storage'
import { ORDER_LIST_STATUS_KEY } from '@/base/storageKeys'

/** The buyer's orders, on the tab of a status (its code or a name of it); "" is all of them. */
export function showOrders(status = '', { inPlace = true } = {}): Promise<void> {
  writeStorage(ORDER_LIST_STATUS_KEY, status)
  return inPlace ? replacePage('/pages/order/list') : openPage('/pages/order/list')
}
