/** Each element at its first place. */
export const uniqueArray = <T>(list: Iterable<T>): T[] => [...new Set(list)]
