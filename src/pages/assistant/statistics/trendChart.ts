import type { LedgerBillDayGroup } from '../ledger/ledgerRecords'
import { toCents } from '../ledger/money'

export type TrendMetric = 'income' | 'expense' | 'profit'

export interface TrendDay {
  date: string
  value: number
}
export interface LedgerTrendPoint {
  id: string
  date: string
  /** percent of the plot's width and height */
  left: number
  top: number
}

/** Free room above and below the points, in percent of the plot's height. */
const MARGIN = 8

export function trendDays(days: readonly LedgerBillDayGroup[], metric: TrendMetric): TrendDay[] {
  return days.map(({ billDate, incomeAmount, expenseAmount }) => {
    const [income, expense] = [toCents(incomeAmount), toCents(expenseAmount)]
    const cents = metric === 'income' ? income : metric === 'expense' ? expense : income - expense
    return { date: billDate, value: cents / 100 }
  })
}

function scaleOf(days: readonly TrendDay[]) {
  const values = days.map(({ value }) => value)
  const max = Math.max(...values, 1)
  return { max, span: max - Math.min(...values, 0) }
}

/** "1.2w" from ten thousand on: the axis has little room. */
function axisNumber(value: number): string {
  if (Math.abs(value) >= 10_000) return `${(value / 10_000).toFixed(1)}w`
  return value.toFixed(1).replace(/\.0$/, '').replace(/^-0$/, '0')
}

/** From the top to the bottom of the plot, each as high as a point of its value. */
export function trendAxis(days: readonly TrendDay[]): { label: string; top: number }[] {
  const { max, span } = scaleOf(days)
  return [0, 0.25, 0.5, 0.75, 1].map((part) => ({
    label: axisNumber(max - span * part),
    top: MARGIN + part * (100 - 2 * MARGIN),
  }))
}

export function trendPoints(days: readonly TrendDay[]): LedgerTrendPoint[] {
  const { max, span } = scaleOf(days)
  return days.map(({ date, value }, i) => ({
    id: `${date}-${i}`,
    date,
    left: days.length === 1 ? 50 : (i / (days.length - 1)) * 100,
    top: MARGIN + ((max - value) / span) * (100 - 2 * MARGIN),
  }))
}

/** "03/05" */
export function shortDate(date: string): string {
  const [, month, day] = date.split('-')
  return month && day ? `${month}/${day}` : date
}

/** The plot's height divided by its width, in the usual window. */
const USUAL_ASPECT = 272 / 574

export interface TrendSegment {
  id: string
  left: number
  top: number
  /** percent of the plot's width */
  length: number
  /** degrees */
  angle: number
}

/** The lines between neighbouring points. `aspect` is the plot's height divided by its width. */
export function trendSegments(points: readonly LedgerTrendPoint[], aspect: number): TrendSegment[] {
  const ratio = aspect > 0 && Number.isFinite(aspect) ? aspect : USUAL_ASPECT
  return points.slice(1).map((to, i) => {
    const from = points[i] ?? to
    const across = to.left - from.left
    const down = (to.top - from.top) * ratio
    return {
      id: from.id,
      left: from.left,
      top: from.top,
      length: Math.hypot(across, down),
      angle: (Math.atan2(down, across) * 180) / Math.PI,
    }
  })
}
