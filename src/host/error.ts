/** What every rejected host operation carries. */
export interface HostError extends Error {
  errMsg: string
  errCode?: number
  code?: number
  errno?: number
}

/**
 * The text becomes both `message` and `errMsg`, so `reasonOf` gives it back too.
 */
export function hostError(errMsg: string, more: { errCode?: number; code?: number; errno?: number } = {}): HostError {
  return Object.assign(new Error(errMsg), { errMsg }, more)
}

/**
 * Anything but an error or a string gives an empty text.
 */
export const reasonOf = (failure: unknown): string =>
  failure instanceof Error ? failure.message : typeof failure === 'string' ? failure : ''

/**
 * An error with an empty message also gets the fallback, and so does a thrown string, unlike in
 * `reasonOf`.
 */
export const errorMessageOr = (error: unknown, fallback: string): string =>
  (error instanceof Error && error.message) || fallback

/** Code of a failed native call. */
export const codeOf = (failure: unknown): unknown =>
  failure instanceof Object && 'code' in failure ? failure.code : undefined
