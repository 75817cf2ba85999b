import { int64, list, message, optional, packed, string } from './wire'

/** Lists with the time of their last change on the server. */

export const LongsWithVersion = message({
  longs: packed(1, int64),
  lastUpdatedDate: optional(2, int64),
})

export const StringsWithVersion = message({
  strings: list(1, string),
  lastUpdatedDate: optional(2, int64),
})
