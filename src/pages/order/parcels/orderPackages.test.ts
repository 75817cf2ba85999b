/*
 * Checks the grouping of goods by parcel, the fact rows of an order and the track of a parcel.
 * Plain objects go through the order reader first, so each case gives just the fields it is about.
 * The tables compare short strings such as 'x: ab', a group's key and the ids of its goods.
 */
import { expect, test } from 'vitest'
import { readOrder as order } from '@/shared/order/orders'
import { toOrderInfoRows } from '../orders/orderFacts'
import { pickLogisticsPackage, summarize, toLogisticsView } from './logisticsView'
import { toOrderPackageGroups } from './orderPackages'

/**
 * Just a names parcel P1, so a parcel with that number takes a and leaves b and c in unmatched-1.
 */
const items = ['a', 'b', 'c'].map((id) => ({ id, skuId: `sku-${id}`, packageNo: id === 'a' ? 'P1' : '' }))

test.each<[name: string, packages: object[], groups: string[]]>([
  ['nothing is sent yet', [], ['package-0: abc']],
  ['a parcel does not say what it holds', [{ id: 'x' }], ['x: abc']],
  ['goods are still to be sent', [{ id: 'x', packageNo: 'P1' }], ['x: a', 'unmatched-1: bc']],
  [
    'parcels name their goods in different ways',
    [
      { id: 'x', itemIds: ['a', 'b'] },
      { id: 'y', skuIds: ['sku-b', 'sku-c'] },
    ],
    ['x: ab', 'y: c'],
  ],
])('the goods of an order by parcel, when %s', (_name, packages, groups) => {
  const found = toOrderPackageGroups(order({ items, packages }))
  expect(found.map((group) => `${group.key}: ${group.items.map(({ id }) => id).join('')}`)).toEqual(groups)
})

test('facts show in the server’s words, and only when there are any', () => {
  const facts = { subOrderNo: 'S1', paymentMethodText: 'WXPAY', payTime: 'gestern', shipTime: '2026-05-01 08:00:00' }
  expect(toOrderInfoRows(order(facts)).map(({ label, value }) => `${label} ${value}`)).toEqual([
    '订单编号 S1',
    '支付方式 微信支付',
    '支付时间 gestern',
    '发货时间 2026-05-01 08:00:00',
  ])
})

const shipTime = '2026-05-01 08:00:00'
test.each<[parcel: object, traces: string[], summary: string]>([
  [{ packageStatusText: '已揽件，运输中', shipTime }, ['已揽件，运输中'], '运输中'],
  [{ packageStatusText: '待揽收', shipTime }, ['待揽收', '商家已发货'], '物流更新'],
  [{ shipTime }, ['商家已发货'], '运输中'],
  [{ logisticsNo: 'SF1' }, [], '等待更新'],
  [{ packageStatusText: '派送中' }, ['派送中'], '派送中'],
  [{ packageStatusText: '待收货' }, ['待收货'], '物流更新'],
])('the track of %o', (parcel, traces, summary) => {
  // x says nothing and no parcel has the number 'gone', so the pick passes over x and lands on y,
  // whose fields the row gives.
  const of = order({ packages: [{ id: 'x' }, { id: 'y', ...parcel }] })
  const view = toLogisticsView(of, pickLogisticsPackage(of, { packageNo: 'gone' }))
  expect(view?.traces.map(({ content }) => content)).toEqual(traces)
  expect(view && summarize(view)).toBe(summary)
})
