import { formatDateTime } from '@/base/format'
import { isSameId, toText, toTrimmedText } from '@/base/values'
import type { BuyerOrder, OrderItem, OrderPackage } from '@/shared/order/orders'
import { isShippedStatusText } from '@/shared/order/orderStatus'
import { orderItemKey } from '../orders/orderCard'

export interface InfoRow {
  key: string
  label: string
  value: string
  copyable?: boolean
}
/** What was sent together. */
export interface OrderPackageGroup {
  key: string
  packageId: string
  packageNo: string
  shopName: string
  statusText: string
  items: OrderItem[]
  summaryRows: InfoRow[]
  rows: InfoRow[]
  /** none for goods that are in no parcel yet */
  packageInfo?: OrderPackage
  canViewLogistics: boolean
}

export const isOnItsWay = (one: OrderPackage): boolean =>
  Boolean(one.logisticsCompany || one.logisticsNo || one.shipTime) || isShippedStatusText(one.packageStatusText)

/** As the server wrote it where it is no date. */
export const dateTimeOrText = (text: string | undefined): string => formatDateTime(text) || toText(text)

export const filledRows = (rows: InfoRow[]): InfoRow[] => rows.filter(({ value }) => value)

const packageKey = ({ id, packageNo }: OrderPackage) => toText(id || packageNo)

/** The server names the content of a parcel in one of several ways. */
function itemsIn(parcel: OrderPackage, items: OrderItem[]): OrderItem[] {
  const named = (ids: string[] | undefined, id: unknown) => (ids ?? []).some((one) => isSameId(one, id))
  const parcelNo = toTrimmedText(parcel.packageNo)
  const ways = [
    parcel.items ?? [],
    items.filter(
      (item) =>
        isSameId(item.packageId, packageKey(parcel)) || (parcelNo !== '' && toTrimmedText(item.packageNo) === parcelNo),
    ),
    items.filter((item) => named(parcel.itemIds, item.id)),
    items.filter((item) => named(parcel.skuIds, item.skuId)),
  ]
  return ways.find(({ length }) => length > 0) ?? []
}

export function toOrderPackageGroups(order: BuyerOrder): OrderPackageGroup[] {
  const items = order.items ?? []
  const packages = order.packages ?? []

  const groupOf = (key: string, held: OrderItem[], parcel?: OrderPackage): OrderPackageGroup => ({
    key,
    packageId: parcel ? packageKey(parcel) : '',
    packageNo: toTrimmedText(parcel?.packageNo),
    shopName: toTrimmedText(order.shopName) || toText(order.supplierName) || toTrimmedText(held[0]?.shopName),
    statusText: toTrimmedText(parcel?.packageStatusText),
    items: held,
    summaryRows: filledRows([
      { key: 'warehouseName', label: '发货仓', value: toText(parcel?.warehouseName) },
      { key: 'tempLayerText', label: '温层', value: toText(parcel?.tempLayerText) },
      { key: 'deliveryMethodText', label: '配送方式', value: toText(parcel?.deliveryMethodText) },
    ]),
    rows: filledRows([
      { key: 'logisticsCompany', label: '物流公司', value: toText(parcel?.logisticsCompany) },
      { key: 'logisticsNo', label: '物流单号', value: toText(parcel?.logisticsNo), copyable: true },
      { key: 'shipTime', label: '发货时间', value: dateTimeOrText(parcel?.shipTime) },
    ]),
    packageInfo: parcel,
    canViewLogistics: parcel !== undefined && isOnItsWay(parcel),
  })

  if (!packages.length) return items.length ? [groupOf('package-0', items)] : []

  const placed = new Set<string>()
  const take = (wanted: OrderItem[]) =>
    wanted.filter((item) => {
      const key = orderItemKey(item)
      const isFree = !placed.has(key)
      placed.add(key)
      return isFree
    })
  const groups = packages.map((parcel, index) => {
    const found = itemsIn(parcel, items)
    const held = packages.length === 1 && !found.length ? items : found
    return groupOf(packageKey(parcel) || `package-${index}`, take(held), parcel)
  })
  const rest = take(items) // paid for and not sent yet
  return rest.length ? [...groups, groupOf(`unmatched-${packages.length}`, rest)] : groups
}
