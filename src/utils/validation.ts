/** A mobile number of mainland China, without country code. */
export function isMobilePhone(text: string | null | undefined): boolean {
  return /^1[3-9]\d{9}$/.test(text ?? '')
}

export function isEmail(text: string | null | undefined): boolean {
  return /^[A-Za-z0-9_.-]+@[A-Za-z0-9_-]+(\.[A-Za-z0-9_-]+)+$/.test(text ?? '')
}
