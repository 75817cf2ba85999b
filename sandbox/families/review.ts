import { defineFamily } from '../kit'

export interface ReviewSummary {
  total: number
  goodRate: number
  tags: { tag: string; tagType: string; count: number }[]
}
export const summaryOf = (_spuId: string): ReviewSummary => ({ total: 0, goodRate: 100, tags: [] })

export default defineFamily({ name: 'review' })
