/*
 * Checks, for one page that ends in a waterfall, which moves are allowed and where they land.
 */
import { expect, test } from 'vitest'
import type { ContentComponent } from '../format/components'
import { canMove, reorderTargetIndex, type Direction } from './editing'

const page = ['TextTitle', 'Spacer', 'ProductWaterfall'].map((type) => ({ type }) as ContentComponent)

// Block 0 moved down lands before 2, not 1, because it still counts itself.
test.each<[index: number, direction: Direction, lands: number | undefined]>([
  [0, -1, undefined],
  [0, 1, 2],
  [1, -1, 0],
  [1, 1, undefined], // nothing goes below the waterfall
  [2, -1, undefined],
])('block %i moved by %i lands before %s', (index, direction, lands) => {
  expect(canMove(page, index, direction) ? reorderTargetIndex(index, direction) : undefined).toBe(lands)
})
