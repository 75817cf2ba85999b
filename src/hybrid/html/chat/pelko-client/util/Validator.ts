/** Missing means absent or of length 0; 0 and false are there. */
export const isFalsy = (value: unknown): boolean => value == null || (value as { length?: unknown }).length === 0

export const isTruthy = (value: unknown): boolean => !isFalsy(value)

export function throwIfAnyFalsy(...values: unknown[]): void {
  // An empty call needs its own check, because some is false for an empty list.
  if (!values.length || values.some(isFalsy)) throw new Error('Illegal parameters')
}

export const areAllFalsy = (...values: unknown[]): boolean => values.every(isFalsy)

/**
 * A mix such as [null, '7'] gives false; an empty list gives true.
 */
export const areAllNullOrNonNull = (values: unknown[]): boolean =>
  values.every((value) => value == null) || values.every((value) => value != null)
