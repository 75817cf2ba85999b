import { db, defineFamily, named } from '../kit'
import { part } from './order'

export interface ReviewSummary {
  total: number
  goodRate: number
  tags: { tag: string; tagType: string; count: number }[]
}
export const summaryOf = (_spuId: string): ReviewSummary => ({ total: 0, goodRate: 100, tags: [] })

/** 1 reviewed, 2 reviewed again */
type ReviewStatus = 1 | 2
declare module '../kit' {
  interface Db {
    review: { statuses: Map<string, ReviewStatus> }
  }
}
/** By order item. */
export const ofPart = (_subOrderId: string): ReadonlyMap<string, ReviewStatus> => db.review.statuses

export default defineFamily({
  name: 'review',
  after: ['order'],
  seed(db) {
    const [, second, third] = part(named('order.reviews.part'))?.items ?? []
    db.review = { statuses: new Map() }
    if (second && third) db.review.statuses.set(second.id, 1).set(third.id, 2)
  },
})
