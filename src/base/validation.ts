/** A mobile number of mainland China, without country code. */
export function isMobilePhone(text: string | null | undefined): boolean {
  return /^1[3-9]\d{9}$/.test(text ?? '')
}

export function isEmail(text: string | null | undefined): boolean {
  return /^[A-Za-z0-9_.-]+@[A-Za-z0-9_-]+(\.[A-Za-z0-9_-]+)+$/.test(text ?? '')
}

export const isSmsCode = (text: string): boolean => /^\d{6}$/.test(text)

/** A code copied from a message may come with a blank in its middle. */
export const toSmsCode = (text: string): string => text.replace(/\D/g, '').slice(0, 6)

/** A number copied from the contacts comes with blanks, dashes and the country's code. */
export const toPhoneDigits = (text: string): string =>
  text
    .replace(/\D/g, '')
    .replace(/^86(?=1)/, '')
    .slice(0, 11)
