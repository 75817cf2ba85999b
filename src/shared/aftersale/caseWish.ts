import { everyRecord } from '@/base/lists/everyRecord'
import type { OwnPage } from '@/base/navigation/useOwnPage'
import { useWish } from '@/base/request/wish'
import {
  aftersaleApi,
  type Aftersale,
  type AftersaleApplyRequest,
  type AftersaleApplyResult,
  type AftersaleListItem,
} from './aftersales'

export interface WantedCase {
  request: AftersaleApplyRequest
  /** a case holds it in place of the reason's code */
  reasonLabel: string
}

/** Cancelled, say: whoever asks after that wants a new case. */
const CLOSED = 5

function isForGoodsOf({ items }: AftersaleListItem, { request }: WantedCase): boolean {
  const isThere = ({ orderItemId, quantity }: (typeof request.items)[number]) =>
    items.some((one) => one.orderItemId === orderItemId && one.quantity === quantity)
  return items.length === request.items.length && request.items.every(isThere)
}

const hasGoodsOf = ({ items }: AftersaleListItem, { request }: WantedCase): boolean =>
  items.some(({ orderItemId }) => request.items.some((one) => one.orderItemId === orderItemId))

/** One refund or return. Another phone of the bakery may just have asked for one of the same goods. */
export function useCaseWish(page: Pick<OwnPage, 'isOnTop'>) {
  let answer: AftersaleApplyResult | undefined
  let isMine = true
  let isReopened = false

  const wish = useWish<WantedCase, Aftersale>({
    async send({ request }) {
      answer = await aftersaleApi.applyRefund(request)
    },
    placeOf: ({ request }) => JSON.stringify(request.items),
    async list(wanted) {
      const rows = await everyRecord(aftersaleApi.getAftersalePage)
      const ofGoods = rows.filter((row) => isForGoodsOf(row, wanted))
      return Promise.all(ofGoods.map(({ id }) => aftersaleApi.getAftersaleDetail(id))) // a row doesn't tell the reason
    },
    idOf: ({ id }) => id,
    holds: (record, { request, reasonLabel }) =>
      record.status !== CLOSED &&
      (record.aftersaleType === 2) === (request.aftersaleType === 'RETURN_REFUND') &&
      record.reason === reasonLabel &&
      record.reasonDesc.trim() === request.reasonDesc &&
      record.evidenceImages.length === request.evidenceUrls.length,
    async correct(record, wanted, again) {
      if (isReopened && !hasGoodsOf(record, wanted)) return again()
      isMine = false // no case can be changed
    },
    page,
  })

  const resultOf = ({ id, aftersaleNo }: Aftersale): AftersaleApplyResult => ({
    aftersaleId: id,
    aftersaleNo,
    isSeen: true,
  })

  return {
    ...wish,
    /** The sheet was closed in between: who chooses other goods now corrects nothing, but wants another case. */
    reopen: () => void (isReopened = true),
    async find(wanted: WantedCase): Promise<AftersaleApplyResult | undefined> {
      const found = await wish.find((record) => hasGoodsOf(record, wanted))
      return found && resultOf(found)
    },
    /** `isMine` is false when the case holds what was sent before the buyer corrected it. */
    async make(wanted: WantedCase): Promise<{ result: AftersaleApplyResult; isMine: boolean }> {
      const found = await wish.make(wanted)
      return { result: found ? resultOf(found) : (answer ?? { aftersaleId: '', aftersaleNo: '' }), isMine }
    },
  }
}
