/** Dates travel as the decimal text of their milliseconds since 1970. */
export const getDateTimeStr = (date: Date | null | undefined): string | undefined =>
  date ? String(date.getTime()) : undefined
