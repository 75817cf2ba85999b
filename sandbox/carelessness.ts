import { stringify } from 'lossless-json'
import { isRecord } from './fields'

/** Set by the control `net.careless`: the platform answers as servers do whose records nobody looks after. */
export const carelessness = { isOn: false }

const isId = (text: string) => /^19\d{17}$/.test(text)
const isPicture = (text: string) => /^https:\/\/[^?]+\.(svg|png|jpe?g|webp|gif)(\?|$)/.test(text)

function bend(value: unknown): unknown {
  if (value === '') return null
  if (typeof value === 'string') {
    if (isId(value)) return BigInt(value)
    return isPicture(value) ? value.replace('https:', 'http:') : value
  }
  if (Array.isArray(value)) return [null, ...value.map(bend)]
  if (!isRecord(value)) return value
  return Object.fromEntries(
    Object.entries(value).map(([name, inner]) => [
      name,
      name === 'detailDocument' ? inner : bend(inner), // a product's description is read as a whole or not at all
    ]),
  )
}

/** Empty rows, null in place of empty texts, ids as numbers too long for one, pictures by plain http. */
export const careless = (json: string): string => (carelessness.isOn ? (stringify(bend(JSON.parse(json))) ?? '') : json)
