import { readStorage } from '@/base/storage'
import { CDN_DOMAINS_KEY } from '@/base/storageKeys'
import { toText, toTrimmedText } from '@/base/values'
import { buildEnv } from '@/config/buildEnv'
import { toHttps } from './toHttps'

/** The first host of a list, without scheme and path. */
export function normalizeCdnDomain(list: string | undefined): string {
  const first = (list ?? '').split(/[\s,，]+/).find(Boolean) ?? ''
  return first.replace(/^(https?:)?\/\//i, '').replace(/\/.*$/, '')
}

export function getCdnDomain(): string {
  return normalizeCdnDomain(toTrimmedText(readStorage(CDN_DOMAINS_KEY))) || normalizeCdnDomain(buildEnv.cdnDomain)
}

/** Address of an object key on the CDN; files of the package and whole addresses stay what they are. */
export function resolveCdnUrl(value: string | null | undefined): string {
  if (!value || value.startsWith('/static/')) return value ?? ''
  if (/^(https?:)?\/\//i.test(value)) return toHttps(value)
  return `https://${getCdnDomain()}/${value.replace(/^\/+|\/+$/g, '')}`
}

/** For keys as records and forms hold them, with blanks around. */
export function resolveCatalogImageUrl(value: string | null | undefined): string {
  return resolveCdnUrl(toText(value).trim())
}

/** Of a whole address nothing but the scheme changes: a signed link stays good. */
export function resolveContentMediaUrl(value: unknown): string {
  return resolveCdnUrl(toTrimmedText(value))
}

const hostName = (address: string) =>
  address
    .replace(/^https?:\/\//i, '')
    .replace(/[/?#:].*$/, '')
    .toLowerCase()

function isCdnHost(host: string): boolean {
  return [getCdnDomain(), normalizeCdnDomain(buildEnv.cdnDomain)]
    .map(hostName)
    .some((domain) => domain && (host === domain || host.endsWith(`.${domain}`)))
}

const wholeWithin = (value: unknown, min: number, max: number, fallback: number) =>
  Math.min(max, Math.max(min, Math.trunc(Number(value)) || fallback))

export interface ThumbnailOptions {
  /** px, 480 when absent */
  width?: number
  /** 1 to 100, 75 when absent */
  quality?: number
  format?: 'webp'
}

/** Lets the CDN scale a picture down; an address that it can't scale comes back resolved. */
export function buildCdnThumbnailUrl(
  value: string | null | undefined,
  { width, quality, format }: ThumbnailOptions = {},
): string {
  const trimmed = toText(value).trim()
  if (!trimmed || trimmed.startsWith('/static/')) return trimmed
  const address = resolveCdnUrl(trimmed)
  const isProcessed = /[?&]image(View2|Mogr2)[/=]/i.test(address)
  const isVideo = /\.(mp4|mov|m3u8|webm|avi)(?=$|[?#])/i.test(address)
  if (!isCdnHost(hostName(address)) || isProcessed || isVideo) return address
  const size = `imageView2/2/w/${wholeWithin(width, 1, 2000, 480)}/q/${wholeWithin(quality, 1, 100, 75)}`
  return `${address}${address.includes('?') ? '&' : '?'}${size}${format === 'webp' ? '/format/webp' : ''}`
}
