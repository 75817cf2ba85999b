import { list, text as readText } from '@/base/records'
import { parseDate } from '@/host/clock'
import { normalizeChatId } from '@/shared/chat/chatScenes'

/**
 * Records here are complete or refused: a chat that opens with a wrong id would send to somebody else. The label names
 * the field in the failure's text.
 */
const invalid = (label: string): never => {
  throw new Error(`${label} 无效`)
}

export const requireId = (value: unknown, label: string): string => normalizeChatId(value) || invalid(label)

export const optionalId = (value: unknown, label: string): string | undefined =>
  value === undefined || value === null || value === '' ? undefined : requireId(value, label)

export function requireInteger(value: unknown, label: string): number {
  const number = value === undefined ? NaN : Number(value)
  return Number.isInteger(number) ? number : invalid(label)
}

export function requireDate(value: unknown, label: string): Date {
  const text = typeof value === 'string' ? value : ''
  const date = parseDate(text) ?? new Date(text)
  return Number.isNaN(date.getTime()) ? invalid(label) : date
}

export const optionalDate = (value: unknown): Date | undefined => (value ? requireDate(value, '时间') : undefined)

/** "" for everything that says nothing. */
export const text = (value: unknown): string => (value ? readText(value) : '')

export type Fields = Record<string, unknown>
export const fieldsOf = (value: unknown): Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Fields) : {}
/** An empty row is no record; one that lacks something is refused by whoever reads it. */
export const rowsOf = list(fieldsOf)
