import { buildEnv } from '@/config/buildEnv'

function isAddress(text: string): boolean {
  try {
    return /^https:\/\/\S+$/i.test(text) && new URL(text).hostname !== ''
  } catch {
    return false // a port that no host has, for one
  }
}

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

/** The host of a page that isn't the company's, "" for its own. */
export function foreignHost(address: string): string {
  const { hostname } = new URL(address)
  return buildEnv.companyDomain && `.${hostname}`.endsWith(`.${buildEnv.companyDomain}`) ? '' : hostname
}
