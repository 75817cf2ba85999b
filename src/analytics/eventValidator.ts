/*
 * Checks names, keys and values by their form alone and reports the first fault as a text.
 */
import type { EventProperties } from './propertySanitizer'

export const isValidEventName = (name: string): boolean => /^[a-z][a-z0-9_]*$/.test(name)

/**
 * One Chinese character anywhere is enough, so `备注Text` passes while `Name` fails.
 */
const isValidKey = (key: string) => isValidEventName(key) || /[\u4e00-\u9fa5]/.test(key)
const isScalar = (value: unknown) => value === null || ['string', 'number', 'boolean'].includes(typeof value)
/**
 * Arrays may hold scalars one level deep; an empty array passes, an object does not.
 */
const isValidValue = (value: unknown) => (Array.isArray(value) ? value.every(isScalar) : isScalar(value))

/** Why the collector would refuse the properties; undefined when it takes them. */
export function findPropertyFault(properties: EventProperties): string | undefined {
  for (const [key, value] of Object.entries(properties)) {
    if (!isValidKey(key)) return `字段名不合法: ${key}`
    if (!isValidValue(value)) return `字段值类型不合法: ${key}`
  }
  return undefined
}
