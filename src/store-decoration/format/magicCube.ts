/*
 * Reads a magic cube and makes sure that its pictures fill the grid without gaps or overlaps. The
 * regions are read first, each on its own, then the mode with the preset or density that belongs
 * to it. These give the size of the grid, against which the regions are finally checked together.
 * The geometry is as strict in a draft as on publishing; the context goes to the image check
 * alone.
 */
import {
  expectArrayOf,
  expectEnum,
  expectFiniteNumber,
  expectIntegerInRange,
  expectKeys,
  failUnexpectedKey,
  requiredMedia,
  type ValidationContext,
} from './checks'
import { failValidation } from './errors'
import { validateDecorationLink, type DecorationLink } from './link'

/** Pictures over a grid: each covers a rectangle of cells, together they cover all of it. */
export interface MagicCubeRegion {
  /** from 0 */
  row: number
  /**
   * from 0, like row
   */
  column: number
  /**
   * counts cells downwards, from 1; row 1 with rowSpan 2 covers rows 1 and 2
   */
  rowSpan: number
  columnSpan: number
  image: string
  link: DecorationLink
}

/** [rows, columns]. A preset fixes no more than that: any arrangement that fills the grid will do. */
export const MAGIC_CUBE_PRESET_GRIDS = {
  row2: [1, 2],
  row3: [1, 3],
  row4: [1, 4],
  grid2x2: [2, 2],
  left1Right2: [2, 2],
  top1Bottom2: [2, 2],
  left1Right3: [3, 2],
} as const
export type MagicCubePreset = keyof typeof MAGIC_CUBE_PRESET_GRIDS
export const MAGIC_CUBE_PRESETS = Object.keys(MAGIC_CUBE_PRESET_GRIDS) as MagicCubePreset[]

export const MAGIC_CUBE_DENSITIES = [4, 5, 6, 7] as const
type MagicCubeDensity = (typeof MAGIC_CUBE_DENSITIES)[number]

/**
 * The mode tells which of preset and density exists, so code has to check it before reading
 * either.
 */
export type MagicCubeProperty = { regions: MagicCubeRegion[] } & (
  { mode: 'preset'; preset: MagicCubePreset } | { mode: 'custom'; density: MagicCubeDensity }
)

/**
 * A custom cube is square: density 6 gives 6x6. The preset left1Right3 gives 3 rows and 2 columns.
 */
export function magicCubeGrid(property: MagicCubeProperty): { rows: number; cols: number } {
  if (property.mode === 'custom') return { rows: property.density, cols: property.density }
  const [rows, cols] = MAGIC_CUBE_PRESET_GRIDS[property.preset]
  return { rows, cols }
}

export function validateMagicCubeProperty(value: unknown, path: string, context: ValidationContext): MagicCubeProperty {
  const given = expectKeys(value, path, ['mode', 'regions'], ['preset', 'density'])
  const regions = expectArrayOf(given.regions, `${path}.regions`, (region, at) => readRegion(region, at, context))
  if (regions.length === 0) failValidation(`${path}.regions`, 'REGIONS_EMPTY', `${path}.regions must not be empty`)

  const mode = expectEnum(given.mode, `${path}.mode`, ['preset', 'custom'])
  const stranger = mode === 'preset' ? 'density' : 'preset'
  // A null or undefined counts as not given, so a preset cube may carry an empty density. A real
  // value there is refused, since it would contradict the mode.
  if (given[stranger] !== undefined && given[stranger] !== null) failUnexpectedKey(path, stranger)
  const property: MagicCubeProperty =
    mode === 'preset'
      ? { mode, preset: expectEnum(given.preset, `${path}.preset`, MAGIC_CUBE_PRESETS), regions }
      : { mode, density: readDensity(given.density, path), regions }
  checkTiling(property, path)
  return property
}

/**
 * The limits of 100 are a first coarse range. The grid is not known yet, so row 50 passes here and
 * fails later with REGION_BOUNDS.
 */
function readRegion(value: unknown, path: string, context: ValidationContext): MagicCubeRegion {
  const region = expectKeys(value, path, ['row', 'column', 'rowSpan', 'columnSpan', 'image', 'link'])
  return {
    row: expectIntegerInRange(region.row, `${path}.row`, 0, 100),
    column: expectIntegerInRange(region.column, `${path}.column`, 0, 100),
    rowSpan: expectIntegerInRange(region.rowSpan, `${path}.rowSpan`, 1, 100),
    columnSpan: expectIntegerInRange(region.columnSpan, `${path}.columnSpan`, 1, 100),
    image: requiredMedia(region.image, `${path}.image`, context),
    link: validateDecorationLink(region.link, `${path}.link`),
  }
}

function readDensity(value: unknown, path: string): MagicCubeDensity {
  const density = expectFiniteNumber(value, `${path}.density`)
  // Searching the list yields the narrow type without a cast. Finite numbers outside it, such as 8
  // or 4.5, end in DENSITY, reported at the path of the cube.
  const found = MAGIC_CUBE_DENSITIES.find((one) => one === density)
  return found ?? failValidation(path, 'DENSITY', `${path}.density must be 4|5|6|7`)
}

/** Every cell of the grid belongs to exactly one region. */
function checkTiling(property: MagicCubeProperty, path: string): void {
  const { rows, cols } = magicCubeGrid(property)
  const covered = new Set<string>()
  for (const [i, { row, column, rowSpan, columnSpan }] of property.regions.entries()) {
    const at = `${path}.regions[${i}]`
    // The sum is the first row or column after the region, so it may equal the size: in 1x2,
    // column 1 with span 1 gives 2 and fits, span 2 gives 3 and fails. Testing this before the
    // loops keeps cells outside the grid out of the set.
    if (row + rowSpan > rows || column + columnSpan > cols) {
      failValidation(at, 'REGION_BOUNDS', `region ${i} is out of grid bounds`)
    }
    for (let r = row; r < row + rowSpan; r++) {
      for (let c = column; c < column + columnSpan; c++) {
        // The separator keeps the two numbers apart, so different cells cannot share a key.
        const cell = `${r}:${c}`
        // The later of two overlapping regions is the one reported.
        if (covered.has(cell)) failValidation(at, 'REGION_OVERLAP', `region ${i} overlaps another region at ${cell}`)
        covered.add(cell)
      }
    }
  }
  // With no cell outside the grid and none counted twice, comparing totals is enough: a single
  // cell in a 1x2 grid gives 1 < 2, a gap.
  if (covered.size < rows * cols) {
    failValidation(path, 'REGION_COVERAGE', `${path}.regions must fully cover the ${rows}x${cols} grid`)
  }
}
