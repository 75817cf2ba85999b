import { isRecord } from './fields'

/** Set by the control `net.careless`: the platform answers as servers do whose records nobody looks after. */
export const carelessness = { isOn: false }

// ids here are too long for a number: while they go out as numbers, they are shorter
const LONG = 1_900_000_000_000_000_000n
const SHORT = 900_000_000_000_000n
export const shortId = (id: string): string => String(BigInt(id) - LONG + SHORT)

/** A call as the rest of the sandbox knows it: with its own long ids. */
export const withLongIds = (text: string): string =>
  carelessness.isOn ? text.replace(/\b9\d{14}\b/g, (id) => String(BigInt(id) - SHORT + LONG)) : text

const isPicture = (text: string) => /^https:\/\/[^?]+\.(svg|png|jpe?g|webp|gif)(\?|$)/.test(text)

/**
 * These stay as they are: a product's description is read as a whole or not at all, and a buyer knows himself by the id
 * that his login has brought.
 */
const kept = ['detailDocument', 'userId', 'buyerId', 'ownerUserId']

function bend(value: unknown): unknown {
  if (value === '') return null
  if (typeof value === 'string') {
    if (/^19\d{17}$/.test(value)) return Number(shortId(value))
    if (/^[[{]/.test(value)) return value.replace(/\b19\d{17}\b/g, shortId) // a document within the record
    return isPicture(value) ? value.replace('https:', 'http:') : value
  }
  if (Array.isArray(value)) return [null, ...value.map(bend)]
  if (!isRecord(value)) return value
  return Object.fromEntries(
    Object.entries(value).map(([name, inner]) => [name, kept.includes(name) ? inner : bend(inner)]),
  )
}

/** Empty rows, null in place of empty texts, ids as numbers, pictures by plain http. */
export const careless = (data: unknown): unknown => (carelessness.isOn ? bend(data) : data)
