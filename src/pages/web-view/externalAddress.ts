const isAddress = (text: string) => /^https:\/\/\S+$/i.test(text)

/** The https address that a link brings, encoded once more or not; "" for anything else. */
export function toExternalAddress(text = ''): string {
  const address = text.trim()
  if (isAddress(address)) return address
  try {
    const decoded = decodeURIComponent(address).trim()
    return isAddress(decoded) ? decoded : ''
  } catch {
    return ''
  }
}
