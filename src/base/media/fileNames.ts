import { toText } from '@/base/values'
import { decodeText } from '@/host/decodeText'

/** Last segment of a path or address, without query and fragment. */
function lastSegment(path: string): string {
  return (
    path
      .replace(/[?#].*$/s, '')
      .split(/[\\/]/)
      .pop() ?? ''
  )
}

/** The same as a reader would write it. */
export const fileNameOf = (path: string): string => decodeText(lastSegment(path))

/** In lower case and without the dot; "" when there is none. */
export function fileExtensionOf(value: string | null | undefined): string {
  return /\.([A-Za-z0-9]+)$/.exec(lastSegment(toText(value)))?.[1]?.toLowerCase() ?? ''
}
