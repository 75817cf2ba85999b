/**
 * What another phone has changed in a record while its form was open here: a save must not put the old content back.
 * `known` is the record as the form was filled with it, and all that was sent for it since: an answer may have got lost.
 */
export function changedElsewhere<T extends object>(present: T, known: readonly Partial<T>[]): Partial<T> {
  const fields = Object.keys(present) as (keyof T)[]
  const changed = fields.filter((field) => known.every((one) => one[field] !== present[field]))
  return Object.fromEntries(changed.map((field) => [field, present[field]])) as Partial<T>
}
