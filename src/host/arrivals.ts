/**
 * For what scrolls: answers true once for each arrival near the end, and again after the content has grown. A list that
 * only got shorter, for a failed load say, has nothing new to ask for.
 */
export function arrivals(): (left: number, length: number, distance: number) => boolean {
  let lengthAtEnd = 0
  return (left, length, distance) => {
    if (left > distance) lengthAtEnd = 0
    const arrived = left <= distance && length > lengthAtEnd
    if (arrived) lengthAtEnd = length
    return arrived
  }
}
