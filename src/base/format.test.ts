/*
 * Pins down what the formatters show for ordinary, borderline and unusable input, and what the two
 * validators accept. Bad amounts and dates turn into a fixed text, whereas a rating of NaN throws.
 */
import { describe, expect, test } from 'vitest'
import {
  formatDate,
  formatDateTime,
  formatDiscountPrice,
  formatFullAddress,
  formatPrice,
  formatRating,
  formatTime,
  formatYuanPrice,
  maskPhone,
  ratingStars,
} from './format'
import { isEmail, isMobilePhone } from './validation'

// 0.125 is stored exactly, so it is a real tie and goes away from zero, with either sign.
test.each([
  [12, '¥12.00'],
  [0.125, '¥0.13'],
  [1.005, '¥1.00'], // stored as 1.00499…
  [-0.125, '¥-0.13'],
  [undefined, '¥0.00'],
  [NaN, '¥0.00'],
])('the price %s reads %s', (amount, text) => expect(formatPrice(amount)).toBe(text))

test('order prices carry the full-width sign', () => {
  expect(formatYuanPrice('12.5')).toBe('￥12.50')
  // The minus is part of the text and the amount loses its own sign, so -3 doesn't read "--".
  expect(formatDiscountPrice(-3)).toBe('-￥3.00')
})

test('dates are local time, unreadable ones empty', () => {
  expect(formatDateTime('2024-03-05 08:09:10')).toBe('2024-03-05 08:09:10')
  expect(formatTime('2024/03/05 08:09')).toBe('08:09')
  expect(formatDate(new Date(2024, 0, 2), 'YYYY年MM月DD日')).toBe('2024年01月02日')
  // 0 is caught as an empty value before it could read as 1970; "soon" gets as far as an invalid
  // date.
  expect([formatDate(0), formatDate('soon'), formatDate(null)]).toEqual(['', '', ''])
})

test('a municipality is named once', () => {
  const parts = { province: '北京市', city: '北京市', district: '朝阳区', detailAddress: '建国路1号' }
  expect(formatFullAddress(parts)).toBe('北京市朝阳区建国路1号')
  expect(formatFullAddress({ ...parts, province: '广东省', city: '深圳市' })).toBe('广东省深圳市朝阳区建国路1号')
})

test('only a whole phone number is masked', () => {
  expect(maskPhone('13800138000')).toBe('138****8000')
  expect(maskPhone('1380013800')).toBe('1380013800')
})

describe('ratings', () => {
  // 3.74 makes 7.48 halves, rounded to 7: three full stars and a half one. 3.76 makes 7.52,
  // rounded to 8: four full ones.
  test.each([
    [3.74, 'full full full half empty'],
    [3.76, 'full full full full empty'],
    [7, 'full full full full full'],
    [-1, 'empty empty empty empty empty'],
  ])('%s', (rating, stars) => expect(ratingStars(rating).join(' ')).toBe(stars))

  test('have one decimal, and none when there is no rating', () => {
    expect([formatRating(4.25), formatRating(6), formatRating(null)]).toEqual(['4.3', '5.0', undefined])
    // Wrapped in a function, so that `expect` can catch the throw.
    expect(() => formatRating(NaN)).toThrow(TypeError)
  })
})

test.each([
  ['13800138000', true],
  ['12800138000', false],
  ['+8613800138000', false],
  ['', false],
])('mobile phone %s: %s', (text, valid) => expect(isMobilePhone(text)).toBe(valid))

test.each([
  ['a.b-c_d@shop.example.com', true],
  ['a@shop', false],
  ['a@shop.com.', false],
  ['a b@shop.com', false],
])('e-mail %s: %s', (text, valid) => expect(isEmail(text)).toBe(valid))
