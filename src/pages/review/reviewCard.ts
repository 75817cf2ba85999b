import { parseDate } from '@/base/format'
import { toNumberOrNull, toText } from '@/base/values'

const DAY = 86_400_000

/** "4.5" */
export const scoreText = (score: unknown): string => (toNumberOrNull(score) ?? 0).toFixed(1)

/** How much of the star with this number, from 1 on, is filled, in percent. */
export function reviewStarFill(score: unknown, star: number): number {
  return Math.min(100, Math.max(0, 100 * ((toNumberOrNull(score) ?? 0) - star + 1)))
}

/** To the minute. */
export const reviewTimeText = (time: unknown): string => toText(time).replace('T', ' ').slice(0, 16)

/** How long after the review the later word came, in whole days. */
export function additionalReviewLabel(createdTime: unknown, additionalTime: unknown): string {
  const [from, to] = [createdTime, additionalTime].map((time) => parseDate(toText(time)).getTime())
  const days = Math.max(0, Math.floor(((to ?? NaN) - (from ?? NaN)) / DAY))
  if (Number.isNaN(days)) return '用户追评'
  return days ? `用户${days}天后追评` : '用户当天追评'
}
