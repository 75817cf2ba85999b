/** The keypad of the record page: digits, "." and "⌫". */

const WHOLE_DIGITS = 10
const DECIMALS = 2

/** The amount after one more key. */
export function typeAmount(text: string, key: string): string {
  if (key === '⌫') return text.slice(0, -1)
  if (key === '.' && text.includes('.')) return text
  const typed = (text === '0' && key !== '.' ? '' : text) + key
  const [whole = '', ...rest] = typed.replace(/[^\d.]/g, '').split('.')
  if (!rest.length) return whole.slice(0, WHOLE_DIGITS)
  return `${(whole || '0').slice(0, WHOLE_DIGITS)}.${rest.join('').slice(0, DECIMALS)}`
}

/** The amount in yuan; undefined unless it is above 0 and has at most two decimals. */
export function readAmount(text: string): number | undefined {
  const amount = Number(text)
  return /^\d+(\.\d{1,2})?$/.test(text) && amount > 0 ? amount : undefined
}
