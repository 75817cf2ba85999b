import { parseDate as readDate } from '@/host/clock'
import { toFiniteNumber } from './values'

/** Two yuan signs are in use: "¥" on most pages, the full-width "￥" in the order detail. */

// toFixed rounds the stored value exactly and a tie away from zero, which is what prices and ratings follow
const isAmount = (amount: unknown): amount is number => typeof amount === 'number' && Number.isFinite(amount)

export function formatPrice(amount: number | null | undefined): string {
  return `¥${formatItemPrice(amount)}`
}

/** Without a currency sign. */
export function formatItemPrice(amount: number | null | undefined): string {
  return isAmount(amount) ? amount.toFixed(2) : '0.00'
}

export function formatYuanPrice(value: unknown): string {
  return `￥${toFiniteNumber(value).toFixed(2)}`
}

export function formatDiscountPrice(value: unknown): string {
  return `-￥${Math.abs(toFiniteNumber(value)).toFixed(2)}`
}

export type DateValue = Date | number | string | null | undefined

/** Texts are local time. The result may be an invalid date. */
export function parseDate(value: Date | number | string): Date {
  if (typeof value !== 'string') return new Date(value)
  return readDate(value) ?? new Date(value.replaceAll('-', '/'))
}

export function pad2(n: number): string {
  return String(n).padStart(2, '0')
}

export function formatDate(value: DateValue, pattern = 'YYYY-MM-DD'): string {
  if (!value) return ''
  const date = parseDate(value)
  if (Number.isNaN(date.getTime())) return ''
  const parts: Record<string, string> = {
    YYYY: String(date.getFullYear()),
    MM: pad2(date.getMonth() + 1),
    DD: pad2(date.getDate()),
    HH: pad2(date.getHours()),
    mm: pad2(date.getMinutes()),
    ss: pad2(date.getSeconds()),
  }
  return pattern.replace(/YYYY|MM|DD|HH|mm|ss/g, (name) => parts[name] ?? name)
}

export function formatDateTime(value: DateValue): string {
  return formatDate(value, 'YYYY-MM-DD HH:mm:ss')
}

export function formatTime(value: DateValue): string {
  return formatDate(value, 'HH:mm')
}

export function maskPhone(text: string | null | undefined): string {
  return (text ?? '').replace(/^(\d{3})\d{4}(\d{4})$/, '$1****$2')
}

export interface AddressParts {
  province?: string | null
  city?: string | null
  district?: string | null
  detailAddress?: string | null
  houseNumber?: string | null
}

/** The four municipalities are province and city at once and are named once. */
export function formatRegion({ province, city, district }: AddressParts): string {
  return `${province ?? ''}${province && province === city ? '' : (city ?? '')}${district ?? ''}`
}

export function formatFullAddress(parts: AddressParts): string {
  return `${formatRegion(parts)}${parts.detailAddress ?? ''}${parts.houseNumber ?? ''}`
}

export function clampRating(rating: number): number {
  if (!Number.isFinite(rating)) throw new TypeError('shop.rating must be a finite number')
  return Math.min(5, Math.max(0, rating))
}

export type StarState = 'full' | 'half' | 'empty'

/** Five stars, to the nearest half. */
export function ratingStars(rating: number): StarState[] {
  const halves = Math.round(clampRating(rating) * 2)
  return Array.from({ length: 5 }, (_, star) =>
    halves >= star * 2 + 2 ? 'full' : halves === star * 2 + 1 ? 'half' : 'empty',
  )
}

export function formatRating(rating: number | null | undefined): string | undefined {
  return rating === null || rating === undefined ? undefined : clampRating(rating).toFixed(1)
}
