import { cssLength } from '@/host/system'

/** Sums of decimals drift: amounts are added and compared in cents. */
export const toCents = (yuan = 0): number => Math.round(yuan * 100)
export const addAmounts = (amounts: readonly number[]): number =>
  amounts.reduce((sum, amount) => sum + toCents(amount), 0) / 100

const grouped = (digits: string) => digits.replace(/\B(?=(\d{3})+$)/g, ',')

/** 1,234.50; whole amounts without decimals. */
export function formatLedgerAmount(value = 0): string {
  const [whole = '0', decimals] = Math.abs(value).toFixed(2).split('.')
  const text = grouped(whole) + (decimals === '00' ? '' : `.${decimals}`)
  return value < 0 && text !== '0' ? `-${text}` : text
}

/** For limits that buyers set themselves: no more decimals than they typed. */
export const formatBudgetAmount = (value = 0): string => value.toLocaleString('zh-CN', { maximumFractionDigits: 2 })

/** A letter size for amounts, which are never cut: at most `full`, smaller when the text would not fit the room. rpx */
export const amountSize = (text: string, full: number, room: number): string =>
  cssLength(Math.min(full, (room / text.length) * 1.75))

export const NO_DATA = '暂无数据'

export const moneyText = (value?: number, isPresent = true): string =>
  isPresent ? `¥${formatLedgerAmount(value)}` : NO_DATA

/** "3月5日"; a text that is no date stays as it is, or becomes `otherwise`. */
export function dayText(date: string, otherwise = date): string {
  const [, month, day] = date.split('-').map(Number)
  return month && day ? `${month}月${day}日` : otherwise
}
