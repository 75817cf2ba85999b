/*
 * Runs one sample record, with a field for each of many readers, through a table of sound and
 * unsound input, and compares what comes out. A second test covers the wrappers that treat a
 * missing record differently from an empty one.
 */
import { expect, it } from 'vitest'
import {
  flag,
  list,
  number,
  numberOr,
  oneOf,
  optional,
  orNull,
  record,
  required,
  strictNumber,
  text,
  texts,
} from './records'

const readOrder = record({
  id: text,
  remark: text,
  price: number,
  count: numberOr(1),
  kind: oneOf(1, 2),
  canInvoice: strictNumber,
  isOwn: flag,
  images: list(text),
  items: list(record({ id: text })),
  shop: optional(record({ name: text })),
  spec: texts,
})

/**
 * What is left when no field can be used: price, kind, canInvoice and shop have no default, so
 * their keys are not set at all.
 */
const nothing = { id: '', remark: '', count: 1, isOwn: false, images: [], items: [], spec: {} }

// A blank count falls back to 1 and is not read as 0, while an id of 0 is kept as "0". A null shop
// stays absent, but an empty one becomes a record with an empty name. Fields outside the shape,
// such as `unknown`, are dropped.
it.each<[string, unknown, object]>([
  ['nothing', null, nothing],
  ['an empty record', {}, nothing],
  ['null fields', { id: null, remark: null, price: null, items: null, shop: null }, nothing],
  [
    'fields of another kind',
    { id: {}, price: 'x', count: ' ', kind: 3, canInvoice: '1', images: 'a', items: 7 },
    nothing,
  ],
  [
    'numbers as texts, ids as numbers, empty rows',
    {
      id: 17,
      price: '0',
      count: '3',
      kind: '2',
      canInvoice: 1,
      isOwn: '1',
      images: ['a', null, ''],
      items: [null, { id: 0 }],
      shop: {},
      spec: { 规格: '5kg', 净重: 5, 颜色: null },
      unknown: 5,
    },
    {
      id: '17',
      remark: '',
      price: 0,
      count: 3,
      kind: 2,
      canInvoice: 1,
      isOwn: true,
      images: ['a'],
      items: [{ id: '0' }],
      shop: { name: '' },
      spec: { 规格: '5kg', 净重: '5' },
    },
  ],
])('reads %s', (_, sent, read) => expect(readOrder(sent)).toEqual(read))

it('tells an absent record from an empty one', () => {
  // A text is no record either, so it gives null like null itself.
  expect([orNull(readOrder)(null), orNull(readOrder)('x'), orNull(readOrder)({})]).toEqual([null, null, nothing])
  expect(required(readOrder)({})).toEqual(nothing)
  expect(() => required(readOrder)(null)).toThrow()
})
