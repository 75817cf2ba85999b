const WIDTH = 355
const GAP = 4
const SINGLE_ROW = 190

/** Design px: the cells of several rows are square, one row alone has a height of its own. */
export function magicCubeHeight(rows: number, cols: number): number {
  if (rows === 1) return SINGLE_ROW
  const cell = (WIDTH - GAP * (cols - 1)) / cols
  return rows * cell + GAP * (rows - 1)
}
