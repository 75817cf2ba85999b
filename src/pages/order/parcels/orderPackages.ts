/*
 * Sorts the goods of an order into one group per parcel, with the label rows to show for each. A
 * parcel is first asked which goods it holds, then claims those that no earlier parcel has taken,
 * and what is left at the end forms a group without a parcel. The claims share one set, so parcels
 * must be handled in order and the leftovers last. Rows with an empty value are dropped.
 */
import { formatDateTime } from '@/base/format'
import { noPackage, type BuyerOrder, type OrderItem, type OrderPackage } from '@/shared/order/orders'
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
export const dateTimeOrText = (text: string): string => formatDateTime(text) || text

export const filledRows = (rows: InfoRow[]): InfoRow[] => rows.filter(({ value }) => value)

const packageKey = ({ id, packageNo }: OrderPackage) => id || packageNo

/** The server names the content of a parcel in one of several ways. */
function itemsIn(parcel: OrderPackage, items: OrderItem[]): OrderItem[] {
  const key = packageKey(parcel)
  const { packageNo } = parcel
  const ways = [
    parcel.items,
    items.filter((item) => (key && item.packageId === key) || (packageNo && item.packageNo === packageNo)),
    items.filter(({ id }) => parcel.itemIds.includes(id)),
    items.filter(({ skuId }) => parcel.skuIds.includes(skuId)),
  ]
  // The first way that finds anything wins and the ways are not added up: itemIds naming a hide
  // skuIds naming b.
  return ways.find(({ length }) => length > 0) ?? []
}

export function toOrderPackageGroups(order: BuyerOrder): OrderPackageGroup[] {
  const { items, packages } = order

  // noPackage stands in where there is no parcel, so the rows can be read without checks;
  // comparing by identity below keeps it out of packageInfo.
  const groupOf = (key: string, held: OrderItem[], parcel = noPackage): OrderPackageGroup => ({
    key,
    packageId: packageKey(parcel),
    packageNo: parcel.packageNo,
    shopName: order.shopName || order.supplierName || (held[0]?.shopName ?? ''),
    statusText: parcel.packageStatusText,
    items: held,
    summaryRows: filledRows([
      { key: 'warehouseName', label: '发货仓', value: parcel.warehouseName },
      { key: 'tempLayerText', label: '温层', value: parcel.tempLayerText },
      { key: 'deliveryMethodText', label: '配送方式', value: parcel.deliveryMethodText },
    ]),
    rows: filledRows([
      { key: 'logisticsCompany', label: '物流公司', value: parcel.logisticsCompany },
      { key: 'logisticsNo', label: '物流单号', value: parcel.logisticsNo, copyable: true },
      { key: 'shipTime', label: '发货时间', value: dateTimeOrText(parcel.shipTime) },
    ]),
    packageInfo: parcel === noPackage ? undefined : parcel,
    canViewLogistics: isOnItsWay(parcel),
  })

  if (!packages.length) return items.length ? [groupOf('package-0', items)] : []

  const placed = new Set<string>()
  // Asking also claims: with a and b already in x, a parcel y that names b and c gets c alone.
  const take = (wanted: OrderItem[]) =>
    wanted.filter((item) => {
      const key = orderItemKey(item)
      const isFree = !placed.has(key)
      placed.add(key)
      return isFree
    })
  const groups = packages.map((parcel, index) => {
    const found = itemsIn(parcel, items)
    // A single parcel that names no goods is taken to hold all of them; with two or more nobody
    // can tell, so they go to the unmatched group.
    const held = packages.length === 1 && !found.length ? items : found
    return groupOf(packageKey(parcel) || `package-${index}`, take(held), parcel)
  })
  const rest = take(items) // paid for and not sent yet
  return rest.length ? [...groups, groupOf(`unmatched-${packages.length}`, rest)] : groups
}
