/*
 * Formats times for the chat, shorter the closer they are to `today`; the first two functions use
 * the phone's zone, the last a fixed one.
 */
import { formatDate } from '@/base/format'
import { now } from '@/host/clock'

const isInvalid = (date?: Date) => !date || Number.isNaN(date.getTime())
const yearOf = (time: Date | number) => new Date(time).getFullYear()

export function formatConversationListTime(date?: Date, today = now()): string {
  if (!date || isInvalid(date)) return ''
  return formatDate(date, yearOf(date) === yearOf(today) ? 'MM-DD HH:mm:ss' : 'YYYY-MM-DD HH:mm:ss')
}

export function formatChatMessageTime(date: Date, today = now()): string {
  if (isInvalid(date)) return ''
  if (formatDate(date) === formatDate(today)) return formatDate(date, 'HH:mm')
  return formatDate(date, yearOf(date) === yearOf(today) ? 'MM-DD HH:mm' : 'YYYY-MM-DD HH:mm')
}

const EAST_8 = 8 * 3_600_000

/** The platform's own time, wherever the phone is. */
export function formatEast8DateTime(date: Date): string {
  // Unlike the display functions, which return "", this one refuses an invalid date.
  if (isInvalid(date)) throw new Error('消息时间无效')
  // `toISOString` reads in UTC, so the shift supplies the zone: 20:30 UTC becomes 04:30 of the
  // next day.
  return new Date(date.getTime() + EAST_8).toISOString().slice(0, 19).replace('T', ' ')
}
