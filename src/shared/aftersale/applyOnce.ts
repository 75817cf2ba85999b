import { sendOnce } from '@/base/request/sendOnce'
import {
  aftersaleApi,
  type AftersaleApplyRequest,
  type AftersaleApplyResult,
  type AftersaleItemQuantity,
  type AftersaleListItem,
} from './aftersales'

/** Cases made here: an order that was shown before doesn't know them yet. */
const madeIds = new Set<string>()

const isOfSameItem = (a: { orderItemId: string }) => (b: { orderItemId: string }) => a.orderItemId === b.orderItemId

function holdsExactly({ items }: AftersaleListItem, asked: readonly AftersaleItemQuantity[]): boolean {
  const isThere = (one: AftersaleItemQuantity) => items.find(isOfSameItem(one))?.quantity === one.quantity
  return items.length === asked.length && asked.every(isThere)
}

/**
 * Asks for one case. When the answer is lost, a new case for just these goods is the one; `knownIds` are the cases that
 * the order had before.
 */
export async function applyOnce(
  request: AftersaleApplyRequest,
  knownIds: readonly string[],
): Promise<AftersaleApplyResult> {
  const sent = await sendOnce(`aftersale of ${request.subOrderId}`, {
    send: async () => ({ items: request.items, result: await aftersaleApi.applyRefund(request) }),
    async find() {
      const { list } = await aftersaleApi.getAftersalePage({ pageNum: 1, pageSize: 10 })
      const isNew = ({ id }: AftersaleListItem) => !knownIds.includes(id) && !madeIds.has(id)
      const made = list.find((one) => isNew(one) && holdsExactly(one, request.items))
      return made && { items: request.items, result: { aftersaleId: made.id, aftersaleNo: made.aftersaleNo } }
    },
  })
  madeIds.add(sent.result.aftersaleId)
  // what had been lost was for other goods: these are still to be asked for
  const isThis = sent.items.some((item) => request.items.some(isOfSameItem(item)))
  return isThis ? sent.result : applyOnce(request, knownIds)
}
