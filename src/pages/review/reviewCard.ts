import { parseDate } from '@/base/format'

const DAY = 86_400_000

/** "4.5" */
export const scoreText = (score: number): string => score.toFixed(1)

/** How much of the star with this number, from 1 on, is filled, in percent. */
export function reviewStarFill(score: number, star: number): number {
  return Math.min(100, Math.max(0, 100 * (score - star + 1)))
}

/** To the minute. */
export const reviewTimeText = (time: string): string => time.replace('T', ' ').slice(0, 16)

/** How long after the review the later word came, in whole days. */
export function additionalReviewLabel(createdTime: string, additionalTime: string): string {
  const days = Math.max(0, Math.floor((parseDate(additionalTime).getTime() - parseDate(createdTime).getTime()) / DAY))
  if (Number.isNaN(days)) return '用户追评'
  return days ? `用户${days}天后追评` : '用户当天追评'
}
