/*
 * Checks the small rules behind the look of the blocks: prices, rates and badges of a product
 * card, the height of a magic cube, the tile for a missing logo, and the turns of playing videos.
 * These are plain functions, so nothing is rendered.
 */
import { expect, test } from 'vitest'
import type { ValidProductRow } from '../adapters'
import { logoTile } from '../header/logoTile'
import { createPlayCoordinator } from '../renderer/playCoordinator'
import { magicCubeHeight } from './magicCubeHeight'
import { cartBadgeCount, minOrderBadgeText, productCardModel } from './productCard'

const row: ValidProductRow = {
  kind: 'valid',
  key: '1',
  spuId: '1',
  shopId: '7',
  name: '面粉',
  coverImage: '',
  skuCount: 1,
}

// 0.125 is an exact half and goes up, while 1.005 is stored as slightly less and goes down. A
// missing price stays undefined and doesn't become 0.00.
test.each([
  [12.5, '12.50'],
  [9.999, '10.00'],
  [0.125, '0.13'],
  [1.005, '1.00'],
  [0, '0.00'],
  [undefined, undefined],
])('a price of %s reads %s', (price, text) => {
  const shown = productCardModel({ ...row, price }).price
  expect(shown && `${shown.int}.${shown.decimal}`).toBe(text)
})

test.each([
  [undefined, ''],
  [0, '好评0%'],
])('a rate of %s reads "%s"', (goodRate, text) => {
  expect(productCardModel({ ...row, goodRate }).goodRateText).toBe(text)
})

test.each([
  [6, 2, '6件起 · 每次增减2件'],
  [1, 1, ''],
  [2.9, undefined, '2件起'],
  [NaN, 3, '每次增减3件'],
])('from %s in steps of %s: %s', (least, step, text) => {
  expect(minOrderBadgeText(least, step)).toBe(text)
})

test('the cart counts valid products only', () => {
  const quantities = new Map([['1', 150]])
  expect(cartBadgeCount(row, quantities)).toBe(150)
  expect(cartBadgeCount({ ...row, spuId: '2' }, quantities)).toBe(0)
  expect(cartBadgeCount({ kind: 'invalid', key: '1' }, quantities)).toBe(0)
})

// For 2 × 2 a cell is (355 - 4) / 2 = 175.5 wide, and two rows with one gap make 355. Three such
// rows with two gaps make 534.5.
test.each([
  [1, 4, 190],
  [2, 2, 355],
  [3, 2, 534.5],
  [7, 7, 355],
])('a magic cube of %i × %i is %s high', (rows, cols, height) => {
  expect(magicCubeHeight(rows, cols)).toBeCloseTo(height)
})

test.each([
  ['1', '#5B5F9E'],
  ['12', '#C45C4A'],
  ['1001', '#6B7B4F'],
  ['21', '#3D6B8C'],
])('shop %s without a logo is %s', (shopId, color) => {
  // The leading space is skipped, and of the joined emoji just the first code point remains.
  expect(logoTile({ shopId, name: ' 👩‍🍳面包' })).toEqual({ letter: '👩', color })
})

test('one video plays at a time, and only its own pause frees the place', () => {
  const paused: string[] = []
  const { requestPlay, release } = createPlayCoordinator()
  const play = (id: string) => requestPlay(id, () => paused.push(id))
  play('a')
  play('b')
  // By now "b" holds the place, so this changes nothing and "c" still has to pause "b".
  release('a')
  play('c')
  expect(paused).toEqual(['a', 'b'])
})
