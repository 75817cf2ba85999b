/*
 * Pins down the rules for event names, the dropping of sensitive keys and the fault texts.
 */
import { expect, test } from 'vitest'
import { findPropertyFault, isValidEventName } from './eventValidator'
import { sanitizeProperties } from './propertySanitizer'

test('event names are lower-case words', () => {
  expect(['page_view', 'a1', 'PageView', '1a', 'page-view', ''].map(isValidEventName)).toEqual([
    ...[true, true],
    ...[false, false, false, false],
  ])
})

test('what names a secret or a person is dropped, at any depth', () => {
  const sanitized = sanitizeProperties({
    promotionQuoteToken: 1,
    contactPhone: 1,
    packageNo: 1,
    AUTHORIZATION: 1,
    '头像 URL': 1,
    absent: undefined,
    avatarUrl: 'kept',
    url: 'kept',
    lines: [{ pay_sign: 1, sku_id: 'kept' }],
  })
  // `avatarUrl` and `url` stay because plain forms lose "url": they become "avatar" and an empty
  // text, and neither contains a listed form. `packageNo` falls because it contains "package".
  expect(sanitized).toEqual({ avatarUrl: 'kept', url: 'kept', lines: [{ sku_id: 'kept' }] })
})

// Null passes inside an array, an object does not.
test.each([
  [{ name: ['a', null, 1], 备注Text: true }, undefined],
  [{ Name: 1 }, '字段名不合法: Name'],
  [{ name: { a: 1 } }, '字段值类型不合法: name'],
  [{ name: [{}] }, '字段值类型不合法: name'],
])('%o: %s', (properties, fault) => expect(findPropertyFault(properties)).toBe(fault))
