/** A mobile number of mainland China, without country code. */
export function isMobilePhone(text: string | null | undefined): boolean {
  return /^1[3-9]\d{9}$/.test(text ?? '')
}

export function isEmail(text: string | null | undefined): boolean {
  return /^[A-Za-z0-9_.-]+@[A-Za-z0-9_-]+(\.[A-Za-z0-9_-]+)+$/.test(text ?? '')
}

export const isSmsCode = (text: string): boolean => /^\d{6}$/.test(text)

/** Some keyboards type digits as wide as a Chinese character and "。" for a point; other apps part the thousands. */
export const toPlainNumber = (text: string): string =>
  text
    .normalize('NFKC')
    .replace(/。/g, '.')
    .replace(/(\d),(?=\d)/g, '$1')

/** A code copied from a message may come with a blank in its middle. */
export const toSmsCode = (text: string): string => text.normalize('NFKC').replace(/\D/g, '').slice(0, 6)

/**
 * A number copied from the contacts comes with blanks, dashes and the country's code. Of a mobile number the digits stay,
 * of any other what parts them too: an extension is not the end of the number before it.
 */
export function toPhoneNumber(text: string): string {
  const number = text.normalize('NFKC').replace(/^\D*?(\+|00)86/, '')
  const digits = number.replace(/\D/g, '').replace(/^86(?=1[3-9]\d{9})/, '')
  return /^1[3-9]/.test(digits) ? digits.slice(0, 11) : number.replace(/\D+/g, '-').replace(/^-/, '')
}
