import { goBack, openPage, replacePage } from '@/base/navigation/router'
import { writeStorage } from '@/base/storage'
import { ORDER_LIST_STATUS_KEY } from '@/base/storageKeys'
import { pages } from '@/host/pages'
import { notifyOrderDataChanged } from './orderData'

/** The buyer's orders, on the tab of a status (its code or a name of it); "" is all of them. */
export function showOrders(status = '', { inPlace = true } = {}): Promise<void> {
  writeStorage(ORDER_LIST_STATUS_KEY, status)
  return inPlace ? replacePage('/pages/order/list') : openPage('/pages/order/list')
}

/**
 * For a page that the buyer may have come to from his orders: a second list over the first would have to be left twice.
 * They load anew, on the tab of a status or on the one that he has left.
 */
export function returnToOrders(status?: string): Promise<void> {
  if (status !== undefined) writeStorage(ORDER_LIST_STATUS_KEY, status)
  notifyOrderDataChanged()
  const list = pages()
    .map(({ route }) => route)
    .lastIndexOf('pages/order/list')
  return list < 0 ? replacePage('/pages/order/list') : goBack(pages().length - 1 - list)
}
