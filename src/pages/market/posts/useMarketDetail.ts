/*
 * Loads one market post for its detail page and turns its publish time and price into display
 * text. The page's load event stores the id, and the one loader behind both first load and retry
 * reads that id when it runs.
 */
import { formatDate, parseDate } from '@/base/format'
import { useAnswer } from '@/base/useAnswer'
import { now } from '@/host/clock'
import { onPageLoad } from '@/host/pages'
import { fetchMarketPostDetail } from '../market'

/**
 * In minutes, like the difference in agoText: 150 minutes reads 2小时前, 3000 minutes reads 2天前.
 */
const DAY = 24 * 60

/** How long ago something was put up; "" for a time that can't be read. */
export function agoText(published: string): string {
  if (!published) return '刚刚'
  const minutes = Math.floor((now() - parseDate(published).getTime()) / 60_000)
  // NaN fails each comparison below, so without this line an unreadable time would fall through to
  // formatDate.
  if (Number.isNaN(minutes)) return ''
  if (minutes < 1) return '刚刚'
  if (minutes < 60) return `${minutes}分钟前`
  if (minutes < DAY) return `${Math.floor(minutes / 60)}小时前`
  return minutes < 30 * DAY ? `${Math.floor(minutes / DAY)}天前` : formatDate(published)
}

/** ¥40, ¥39.90 */
export const postPriceText = (price: number | undefined): string =>
  price === undefined ? '面议' : `¥${price.toFixed(2).replace(/\.00$/, '')}`

/** One post, as everybody sees it. */
export function useMarketDetail() {
  let id = ''
  const {
    value: detail,
    loading,
    failure: error,
    reload: retry,
  } = useAnswer(() => fetchMarketPostDetail(id), { logText: '[useMarketDetail] 获取市场详情失败:' })

  onPageLoad(({ id: asked = '' }) => {
    // Set before retry(), whose request reads the variable.
    id = asked
    if (asked) void retry()
  })

  return { detail, loading, error, retry }
}
