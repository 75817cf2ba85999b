/*
 * Checks when a record counts as a place and which keys it gets; the keys tell lists of different
 * places apart.
 */
import { expect, test } from 'vitest'
import { locationKey, regionKey, searchRegionKey, toProductLocation } from './region'

const shop = { province: '浙江省', city: ' 杭州市 ', district: '西湖区', lng: 121.5, lat: 31.2 }

test('a place counts only when it is known whole', () => {
  expect(toProductLocation(shop)).toEqual({ ...shop, city: '杭州市' })
  // A single 0 is a real coordinate; only (0, 0) stands for no position.
  expect(toProductLocation({ ...shop, lng: 0 })).toBeDefined()
  // Each entry spoils one thing about a good shop: blank city, latitude as text, no position,
  // endless longitude.
  for (const missing of [{ city: '  ' }, { lat: '31.2' }, { lng: 0, lat: 0 }, { lng: Infinity }]) {
    expect(toProductLocation({ ...shop, ...missing })).toBeUndefined()
  }
})

test('keys name the place', () => {
  const names = ['浙江省', '杭州市', '西湖区'].map(encodeURIComponent).join('|')
  expect(locationKey(shop)).toBe(`${names}|121.5|31.2`)
  expect([locationKey({ ...shop, lng: 0, lat: 0 }), regionKey({ ...shop, district: null })]).toEqual([
    '__no_location__',
    '__no_region__',
  ])
  expect(searchRegionKey(undefined, undefined)).toBe('__no_region__||')
  // The coordinates come from the second argument, not from the shop's own 121.5 and 31.2.
  expect(searchRegionKey(shop, { lng: 120.1, lat: 30.2 })).toBe(`${names}|120.1|30.2`)
})
