import { everyRecord } from '@/base/lists/everyRecord'
import type { OwnPage } from '@/base/navigation/useOwnPage'
import { DroppedError } from '@/base/request/droppedError'
import { UnansweredError } from '@/base/request/request'
import { unheardSendings } from '@/base/request/unanswered'
import { useWish, type Try, type WishState } from '@/base/request/wish'
import { AFTERSALE_APPLICATIONS_KEY } from '@/base/storageKeys'
import { timedId } from '@/base/uniqueId'
import { modal } from '@/host/ui'
import {
  AFTERSALE_REJECT_TITLES,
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
  /** Sent by a page that is gone: its words and pictures were not kept. */
  isWordless?: boolean
}

/** Applications whose end the buyer has not been told: a reload or another page would ask for the same once more. */
const applications = unheardSendings<Try<WantedCase> & { id: string }>({
  key: AFTERSALE_APPLICATIONS_KEY,
  rememberedFor: 86_400_000,
})

/** Cancelled, say: whoever asks after that wants a new case. */
const CLOSED = 5

function isForGoodsOf({ items }: AftersaleListItem, { request }: WantedCase): boolean {
  const isThere = ({ orderItemId, quantity }: (typeof request.items)[number]) =>
    items.some((one) => one.orderItemId === orderItemId && one.quantity === quantity)
  return items.length === request.items.length && request.items.every(isThere)
}

type Goods = Pick<AftersaleApplyRequest, 'items'>

const hasGoodsOf = ({ items }: Goods, { request }: WantedCase): boolean =>
  items.some(({ orderItemId }) => request.items.some((one) => one.orderItemId === orderItemId))

const unheardOf = (goods: Goods) => applications.unheard().filter(({ sent }) => hasGoodsOf(goods, sent))

/** The goods are in a case already; he may mean another piece of them. */
async function askToSeeCase({ isOnTop }: Pick<OwnPage, 'isOnTop'>): Promise<boolean> {
  if (!isOnTop()) throw new DroppedError()
  const { confirm, cancel } = await modal({
    title: '该商品已提交过售后申请',
    content: '请先查看售后进度，以免重复申请。',
    confirmText: '查看售后',
    cancelText: '继续申请',
    ofPage: true,
  })
  if (!confirm && !cancel) throw new DroppedError()
  return confirm
}

/** One refund or return. Another phone of the bakery may just have asked for one of the same goods. */
export function useCaseWish(page: Pick<OwnPage, 'isOnTop'>) {
  let answer: AftersaleApplyResult | undefined
  let isMine = true
  let isReopened = false
  let isRecalled = false

  const wish = useWish<WantedCase, Aftersale>({
    async send({ request }, known) {
      const wordless = { ...request, reason: '', reasonDesc: '', evidenceUrls: [] }
      const sent = { request: wordless, reasonLabel: '', isWordless: true }
      const { refused } = applications.remember({ id: timedId('aftersale'), sent, known })
      try {
        answer = await aftersaleApi.applyRefund(request)
      } catch (failure) {
        if (!(failure instanceof UnansweredError)) refused()
        throw failure
      }
    },
    placeOf: (wanted) => JSON.stringify([wanted.request.items, wanted.isWordless]),
    async list(wanted) {
      const rows = await everyRecord(aftersaleApi.getAftersalePage)
      const ofGoods = rows.filter((row) => isForGoodsOf(row, wanted))
      return Promise.all(ofGoods.map(({ id }) => aftersaleApi.getAftersaleDetail(id))) // a row doesn't tell the reason
    },
    idOf: ({ id }) => id,
    holds: ({ status = 0, ...record }, { request, reasonLabel, isWordless }) =>
      status !== CLOSED &&
      (record.aftersaleType === 2) === (request.aftersaleType === 'RETURN_REFUND') &&
      (isWordless
        ? !(status in AFTERSALE_REJECT_TITLES) // after the merchant's no he may well ask anew
        : record.reason === reasonLabel &&
          record.reasonDesc.trim() === request.reasonDesc &&
          record.evidenceImages.length === request.evidenceUrls.length),
    async correct(record, wanted, again) {
      if (isReopened && !hasGoodsOf(record, wanted)) return again()
      if (isRecalled && !(await askToSeeCase(page))) return again()
      isMine = false // no case can be changed
    },
    page,
  })

  const resultOf = ({ id, aftersaleNo }: Aftersale): AftersaleApplyResult => ({
    aftersaleId: id,
    aftersaleNo,
    isSeen: true,
  })

  /** What was sent for these goods before this page was there, or before others were chosen, has to be looked for too. */
  function recall(wanted: WantedCase): void {
    const isMeant = ({ request }: WantedCase) => !isReopened || hasGoodsOf(request, wanted)
    if (wish.recall(unheardOf(wanted.request), isMeant)) isRecalled = isReopened = true
  }
  /** Whoever is elsewhere by now has not been told. */
  function forget(goods: Goods): void {
    if (page.isOnTop()) for (const { id } of unheardOf(goods)) applications.forget(id)
  }

  return {
    ...wish,
    /** Another page may have told the buyer meanwhile: then he wants another case. */
    held(): WishState | undefined {
      const held = wish.held() as WishState<WantedCase> | undefined
      return held?.running || held?.tries.some(({ sent }) => unheardOf(sent.request).length) ? held : undefined
    },
    /** The sheet was closed in between: who chooses other goods now corrects nothing, but wants another case. */
    reopen: () => void (isReopened = true),
    async find(wanted: WantedCase): Promise<AftersaleApplyResult | undefined> {
      recall(wanted)
      const found = await wish.find((record) => hasGoodsOf(record, wanted))
      if (found) forget(found)
      return found && resultOf(found)
    },
    /** `isMine` is false when the case holds what was sent before the buyer corrected it. */
    async make(wanted: WantedCase): Promise<{ result: AftersaleApplyResult; isMine: boolean }> {
      recall(wanted)
      const found = await wish.make(wanted)
      forget(found ?? wanted.request)
      return { result: found ? resultOf(found) : (answer ?? { aftersaleId: '', aftersaleNo: '' }), isMine }
    },
  }
}
