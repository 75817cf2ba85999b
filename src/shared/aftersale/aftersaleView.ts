/*
 * Turns a case record into what the pages show: words, deadline, tone and buttons for its status,
 * the amount as text, and an item's picture. For a status view, the words are chosen first, then
 * defaults fill what they leave out and the buttons come from a table shared with the API module.
 * Nothing is fetched or kept here, and a record that has not arrived yet gives an empty view.
 */
import { formatDateTime, formatPrice } from '@/base/format'
import { IMAGE_PLACEHOLDER_PATH } from '@/base/media/packedPictures'
import { buildCdnThumbnailUrl } from '@/base/media/cdn'
import {
  AFTERSALE_REJECT_TITLES,
  AFTERSALE_STATUS_ACTIONS,
  getLatestNegotiationContent,
  type Aftersale,
  type AftersaleAction,
  type AftersaleListItem,
  type AftersaleType,
  type Deadline,
} from './aftersales'

export const AFTERSALE_TYPE_TEXTS: Readonly<Record<AftersaleType, { title: string; subtitle: string }>> = {
  REFUND_ONLY: { title: '申请退款', subtitle: '无需退货' },
  RETURN_REFUND: { title: '申请退货退款', subtitle: '需寄回商品' },
}

export const AFTERSALE_ACTION_TEXTS: Readonly<Record<AftersaleAction, string>> = {
  cancel: '取消申请',
  contact: '联系商家',
  return: '填写物流',
  home: '返回首页',
  escalate: '平台介入',
}

/**
 * Anything but 2 reads as courier, undefined included.
 */
export const getReturnMethodText = (returnMethod: number | undefined): string =>
  returnMethod === 2 ? '自行送回' : '快递寄回'

/** How a case stands, in words. */
export interface AftersaleStatusView {
  title: string
  badge: string
  description: string
  deadline: Deadline
  tone: 'normal' | 'danger' | 'success'
  actions: AftersaleAction[]
}
/**
 * Leaves out the buttons, and lets each branch omit a deadline or tone that it doesn't have.
 */
type Words = Pick<AftersaleStatusView, 'title' | 'badge' | 'description'> & {
  deadline?: Deadline
  tone?: AftersaleStatusView['tone']
}

/**
 * The order of the checks decides. A refusal (9 to 11) comes before a failed refund, and that
 * before the plain status: status 3 with `refundStatus` 3 reads "退款失败", not "退款中".
 */
function wordsOf(record: Aftersale, status: number): Words {
  const negotiated = getLatestNegotiationContent(record)
  const refusal = AFTERSALE_REJECT_TITLES[status]
  if (refusal) {
    return {
      title: refusal,
      badge: '可申请平台介入',
      description: record.supplierRejectReason || negotiated || '商家拒绝了你的售后申请',
      deadline: record.appealDeadline,
      tone: 'danger',
    }
  }
  if (record.refundStatus === 3) {
    const description = record.lastRefundError || '退款处理失败，请联系商家处理'
    return { title: '退款失败', badge: '退款未到账', description, tone: 'danger' }
  }
  switch (status) {
    case 0: {
      const wanted = record.aftersaleType === 2 ? '退货' : '退款'
      const description = `你已提交${wanted}申请，请耐心等待商家处理`
      return { title: '等待商家审核', badge: '', description, deadline: record.reviewDeadline }
    }
    case 1:
      return {
        title: '商家已同意退货',
        badge: '请及时寄回',
        description: '请按退货地址寄回商品，并及时填写物流单号',
        deadline: record.returnDeadline,
      }
    case 2:
      return {
        title: '平台审核中',
        badge: '等待平台处理',
        description: '平台正在审核你的售后申诉，请耐心等待',
        deadline: record.arbitrationDeadline,
      }
    case 3:
      return {
        title: '退款中',
        badge: '原路退回',
        description: '退款已发起，将原路退回支付账户',
        deadline: record.refundDeadline,
      }
    case 4: {
      // An empty time text falls back to wording without a time.
      const time = formatDateTime(record.completedTime)
      const badge = time ? `${time} 已到账` : '退款已到账'
      return { title: '退款成功', badge, description: '已退回原支付账户，请注意查收', tone: 'success' }
    }
    case 5:
      return {
        title: record.statusText || '售后已关闭',
        badge: formatDateTime(record.closedTime) || '已结束',
        description: negotiated || '本次售后申请已关闭',
      }
    case 6:
      return {
        title: '售后协商中',
        badge: '等待协商结果',
        description: negotiated || '售后方案正在协商，请留意商家回复',
      }
    case 7:
    case 8:
      // 7 and 8 share one deadline field: an empty receiving deadline gives way to the inspection
      // one.
      return {
        title: '等待商家收货',
        badge: status === 7 ? '物流运输中' : '等待商家验收',
        description: '商品已寄回，商家确认收货后将为你退款',
        deadline: record.receiveDeadline || record.inspectionDeadline,
      }
    // Also reached by -1, which stands for a record without a status.
    default:
      return { title: record.statusText || '售后处理中', badge: '', description: negotiated || '售后状态已更新' }
  }
}

export function buildAftersaleStatusView(record: Aftersale | null | undefined): AftersaleStatusView {
  if (!record) return { title: '', badge: '', description: '', deadline: '', tone: 'normal', actions: [] }
  // -1 is in neither status table, so such a record gets the default words and the buttons
  // "contact" and "home".
  const { status = -1 } = record
  // Defaults replace only undefined. Status 5 names neither, so it gets "" and "normal".
  const { deadline = '', tone = 'normal', ...words } = wordsOf(record, status)
  const actions = AFTERSALE_STATUS_ACTIONS[status] ?? ['contact', 'home']
  // The buttons are copied, so a caller that changes its list leaves the shared table alone.
  return { ...words, deadline, tone, actions: [...actions] }
}

/**
 * Falls back to the requested amount only when the actual one is undefined; an actual 0 stays 0.
 */
const paidBack = ({ refundAmount, actualRefundAmount = refundAmount }: AftersaleListItem) => actualRefundAmount

/** What was asked for, and what came back once it has. */
export const aftersaleAmountText = (record: Aftersale): string =>
  formatPrice(record.status === 4 ? paidBack(record) : record.refundAmount)

/** In the list of cases. */
export const aftersaleRowAmountText = (row: AftersaleListItem): string => formatPrice(paidBack(row))

/**
 * An empty thumbnail address gives way to the packed placeholder.
 */
export const aftersaleItemImage = (item: { skuImage?: string }): string =>
  buildCdnThumbnailUrl(item.skuImage) || IMAGE_PLACEHOLDER_PATH
