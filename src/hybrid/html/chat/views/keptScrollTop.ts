/** Where the list of conversations stood when one was opened from it. */
export const keptScrollTop = { value: 0 }
