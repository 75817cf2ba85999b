import { servedAddress } from '../settings'

export type FrameTrust = 'package' | 'isolated' | 'external'

/** The address to load, or undefined when a frame of this trust may not show it. */
export function frameAddress(src: string, trust: FrameTrust): string | undefined {
  const served = servedAddress(src)
  let url: URL
  try {
    url = new URL(served, document.baseURI)
  } catch {
    return undefined
  }
  const own = url.protocol === location.protocol && url.host === location.host
  // a phone answers the address of a folder with the app itself
  if (own) url.pathname = url.pathname.replace(/\/$/, '/index.html')
  const fits =
    trust === 'external'
      ? !own && (url.protocol === 'https:' || served !== src) // a foreign page on the app's origin could read the login
      : own && url.pathname.startsWith('/hybrid/html/')
  return fits ? url.href : undefined
}
