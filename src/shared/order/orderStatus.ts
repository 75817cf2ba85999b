/** One shop's part of an order. The server sends the code or the name. There is no code 9. */
const statuses = {
  PENDING_PAY: { code: 0, text: '待支付', group: 'PENDING_PAY' },
  PENDING_ACCEPT: { code: 1, text: '待接单', group: 'PRE_SHIPMENT' },
  ACCEPTED: { code: 2, text: '已接单/待备货', group: 'PRE_SHIPMENT' },
  STOCKING: { code: 3, text: '备货中', group: 'PRE_SHIPMENT' },
  WEIGHING: { code: 4, text: '称重中', group: 'PRE_SHIPMENT' },
  PENDING_SHIPMENT: { code: 5, text: '待发货', group: 'PRE_SHIPMENT' },
  PARTIAL_SHIPMENT: { code: 6, text: '部分发货', group: 'IN_DELIVERY' },
  SHIPPED: { code: 7, text: '已发货', group: 'IN_DELIVERY' },
  COMPLETED: { code: 8, text: '已完成', group: 'COMPLETED' },
  CANCELLED: { code: 10, text: '已取消', group: 'CANCELLED_OR_CLOSED' },
  CLOSED: { code: 11, text: '已关闭', group: 'CANCELLED_OR_CLOSED' },
} as const

export type OrderStatus = keyof typeof statuses
/** Decides the buttons of an order. */
export type OrderActionGroup = (typeof statuses)[OrderStatus]['group']

const names = Object.keys(statuses) as OrderStatus[]

export const ORDER_STATUS_TEXT = Object.fromEntries(names.map((name) => [name, statuses[name].text])) as Record<
  OrderStatus,
  string
>

/** "ALL" is the filter for every order: it has no text and no group. */
export const ORDER_STATUS_BY_CODE: ReadonlyMap<string, OrderStatus | 'ALL'> = new Map<string, OrderStatus | 'ALL'>([
  ...names.map((name) => [name, name] as const),
  ...names.map((name) => [String(statuses[name].code), name] as const),
  ['ALL', 'ALL'],
  ['PENDING_PAYMENT', 'PENDING_PAY'],
  ['PENDING_RECEIPT', 'SHIPPED'],
  ['PARTIAL_SHIPPED', 'PARTIAL_SHIPMENT'],
  ['CANCELED', 'CANCELLED'],
])

export function normalizeOrderStatus(value: unknown): OrderStatus | 'ALL' | '' {
  return (
    ORDER_STATUS_BY_CODE.get(
      String(value ?? '')
        .trim()
        .toUpperCase(),
    ) ?? ''
  )
}

const entryOf = (value: unknown) => {
  const name = normalizeOrderStatus(value)
  return name === '' || name === 'ALL' ? undefined : statuses[name]
}

/** Serves where the server sent no text of its own. */
export function getOrderStatusText(value: unknown): string {
  return entryOf(value)?.text ?? ''
}

export function getOrderActionGroup(value: unknown): OrderActionGroup | '' {
  return entryOf(value)?.group ?? ''
}

/** Paid or cancelled. Of a status that nobody knows this can't be said. */
export const isPastPayment = (value: unknown): boolean => !['', 'PENDING_PAY'].includes(getOrderActionGroup(value))

const notYetShipped = /待发货|待付款|待支付|待接单|备货/
const onTheWay = /物流|发货|运输|配送|派送|签收|揽收|出库|到达/

/** Reads the text that a package carries. */
export function isShippedStatusText(text: string | null | undefined): boolean {
  return !!text && !notYetShipped.test(text) && onTheWay.test(text)
}
