/*
 * Checks server answers about products, orders and after-sale cases and reshapes them, either into
 * card payloads or into rows for a picker. The card adapters are strict: message type and version
 * must fit before a payload is built. The row adapters put up with several field names for the
 * same value, but they too throw when the id is missing. All of them work on one answer or row at
 * a time and share no state.
 */
import { toFiniteNumber, toNumberOrNull } from '@/base/values'
import { resolveQiniuImageUrl } from '../base/addresses'
import { fieldsOf, requireId, requireInteger, rowsOf, text, type Fields } from '../base/fields'
import type { AftersaleCardPayload, OrderCardPayload, ProductCardPayload } from '../messages/payloads'

/** What the buyer can show the other side, as the server makes it, and the rows from which to pick. */

const ON_SHELF = 4

/**
 * Number lets both values arrive as text, so '4' passes like 4; a missing one becomes NaN and
 * matches nothing.
 */
const isCard = (card: Fields, messageType: number) =>
  Number(card.messageType) === messageType && Number(card.version) === 1

/** The product is there, but nobody can buy it now. */
export class OffShelfError extends Error {
  /**
   * Set as a field, so the error needs no constructor argument. Callers can tell it from a broken
   * card by its class.
   */
  override message = '商品已下架'
}

export function adaptProductCard(answer: unknown): ProductCardPayload {
  const card = fieldsOf(answer)
  const status = toNumberOrNull(card.status)
  // A missing status is a broken answer and must not be reported as an off-shelf product, hence
  // the separate null check.
  if (!isCard(card, 4) || status === null) throw new Error('商品卡片契约未就绪')
  // Comes before the ids are read, so an off-shelf product gives this error even if its ids are
  // unusable.
  if (status !== ON_SHELF) throw new OffShelfError()
  return {
    kind: 'product',
    id: requireId(card.id, '商品 ID'),
    supplierId: requireId(card.supplierId, '供应商 ID'),
    shopId: requireId(card.shopId, '店铺 ID'),
    spuName: text(card.spuName),
    coverUrl: text(card.coverUrl) || undefined,
    minPrice: Number(card.minPrice),
    status,
    preview: text(card.preview),
  }
}

export function adaptOrderCard(answer: unknown): OrderCardPayload {
  const card = fieldsOf(answer)
  // The creation time is the one plain field whose absence rejects the card here; names and titles
  // may be empty.
  if (!isCard(card, 5) || !card.createdTime) throw new Error('订单卡片契约未就绪')
  return {
    kind: 'order',
    orderId: requireId(card.orderId, '主订单 ID'),
    subOrderId: requireId(card.subOrderId, '子订单 ID'),
    subOrderNo: text(card.subOrderNo),
    orderNo: text(card.orderNo),
    buyerId: requireId(card.buyerId, '买家 ID'),
    supplierId: requireId(card.supplierId, '供应商 ID'),
    shopId: requireId(card.shopId, '店铺 ID'),
    shopName: text(card.shopName),
    itemTitle: text(card.itemTitle),
    itemImage: text(card.itemImage) || undefined,
    itemCount: requireInteger(card.itemCount, '商品数量'),
    actualPayAmount: Number(card.actualPayAmount),
    createdTime: text(card.createdTime),
    fulfillStatus: requireInteger(card.fulfillStatus, '履约状态'),
    fulfillStatusName: text(card.fulfillStatusName),
    preview: text(card.preview),
  }
}

export function adaptAftersaleCard(answer: unknown): AftersaleCardPayload {
  const card = fieldsOf(answer)
  // Number(null) is 0, so without the NaN a null refund would pass the finite check below as a
  // refund of nothing. A real 0 is accepted.
  const refundAmount = Number(card.refundAmount ?? NaN)
  if (!isCard(card, 7) || !card.aftersaleNo || !card.preview || !Number.isFinite(refundAmount)) {
    throw new Error('售后单卡片契约未就绪')
  }
  // spuId and skuId may be empty and then stay empty text, but one that is given must be a valid
  // id. A missing actualRefundAmount stays undefined, which keeps it apart from an actual refund
  // of 0.
  return {
    kind: 'aftersale',
    aftersaleId: requireId(card.aftersaleId, '售后单 ID'),
    aftersaleNo: text(card.aftersaleNo),
    orderNo: text(card.orderNo),
    subOrderId: requireId(card.subOrderId, '子订单 ID'),
    buyerId: requireId(card.buyerId, '买家 ID'),
    supplierId: requireId(card.supplierId, '供应商 ID'),
    shopId: requireId(card.shopId, '店铺 ID'),
    shopName: text(card.shopName),
    aftersaleType: requireInteger(card.aftersaleType, '售后类型'),
    aftersaleTypeText: text(card.aftersaleTypeText),
    refundAmount,
    actualRefundAmount: card.actualRefundAmount == null ? undefined : Number(card.actualRefundAmount),
    status: requireInteger(card.status, '售后状态'),
    statusText: text(card.statusText),
    spuId: text(card.spuId) && requireId(card.spuId, '商品 ID'),
    skuId: text(card.skuId) && requireId(card.skuId, 'SKU ID'),
    spuName: text(card.spuName),
    skuSpec: text(card.skuSpec),
    skuImage: text(card.skuImage) || undefined,
    quantity: requireInteger(card.quantity, '售后数量'),
    itemCount: requireInteger(card.itemCount, '商品行数'),
    createdTime: text(card.createdTime),
    preview: text(card.preview),
  }
}

export interface CardPickerProductItem {
  spuId: string
  spuName: string
  imageUrl: string
  price: number
  spec: string
}
export interface CardPickerOrderItem {
  subOrderId: string
  subOrderNo: string
  statusText: string
  spuName: string
  imageUrl: string
  spec: string
  price: number
  quantity: number
  createdTime: string
}
export interface CardPickerAftersaleItem {
  aftersaleId: string
  aftersaleNo: string
  status: number
  statusText: string
  spuName: string
  imageUrl: string
  spec: string
  aftersaleTypeText: string
  /**
   * The actual refund when the row has one, otherwise refundAmount.
   */
  price: number
  /**
   * Belongs to the first item alone, whereas itemCount is about the whole case.
   */
  quantity: number
  itemCount: number
  orderNo: string
  createdTime: string
}

/**
 * The picture falls through with ||, so an empty mainImage moves on to the next field. The price
 * uses ??, so a minPrice of 0 stands and is not replaced by matchedPrice.
 */
export const adaptProductListItem = (row: Fields): CardPickerProductItem => ({
  spuId: requireId(row.spuId ?? row.id, '商品 ID'),
  spuName: text(row.spuName),
  imageUrl: resolveQiniuImageUrl(row.mainImage || row.skuImage || row.coverUrl),
  price: toFiniteNumber(row.minPrice ?? row.matchedPrice ?? row.unitPrice),
  spec: text(row.specName) || text(row.skuSpec),
})

function orderPrice(row: Fields): number {
  const paid = toFiniteNumber(row.actualPayAmount)
  // displayAmount wins whenever it is present, even as 0. Otherwise a positive payment counts:
  // paid 12.5 gives 12.5. With paid 0 and payableAmount 30 the price is 30, and with neither other
  // amount it falls back to the 0 that was paid.
  return toFiniteNumber(row.displayAmount ?? (paid > 0 ? paid : (row.payableAmount ?? row.orderAmount ?? paid)))
}

export const adaptOrderListItem = (row: Fields): CardPickerOrderItem => ({
  subOrderId: requireId(row.subOrderId ?? row.id, '子订单 ID'),
  subOrderNo: text(row.subOrderNo),
  statusText: text(row.orderStatusText),
  spuName: text(row.spuName),
  imageUrl: resolveQiniuImageUrl(row.skuImage),
  spec: text(row.skuSpec),
  price: orderPrice(row),
  quantity: toFiniteNumber(row.quantity),
  createdTime: text(row.createdTime),
})

export function adaptAftersaleListItem(row: Fields): CardPickerAftersaleItem {
  const items = rowsOf(row.items)
  // Only the first item is shown. A row without an items array describes its item itself, and an
  // array with no usable rows gives an empty item, so the texts come out blank instead of failing.
  const item = Array.isArray(row.items) ? (items[0] ?? {}) : row
  return {
    aftersaleId: requireId(row.id, '售后单 ID'),
    aftersaleNo: text(row.aftersaleNo),
    status: requireInteger(row.status, '售后状态'),
    statusText: text(row.statusText),
    spuName: text(item.spuName),
    imageUrl: resolveQiniuImageUrl(item.skuImage),
    spec: text(item.skuSpec),
    aftersaleTypeText: text(row.aftersaleTypeText),
    price: toFiniteNumber(row.actualRefundAmount ?? row.refundAmount),
    quantity: toFiniteNumber(item.quantity),
    itemCount: toFiniteNumber(row.itemCount, items.length || 1),
    orderNo: text(row.orderNo),
    createdTime: text(row.createdTime),
  }
}
