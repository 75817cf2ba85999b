const withoutSlash = (address: string) => address.replace(/\/+$/, '')

const cdnDomain = import.meta.env.VITE_CDN_DOMAIN ?? ''

/** What the page is built with; see `.env`. */
export const runtimeConfig = {
  apiBaseUrl: withoutSlash(import.meta.env.VITE_API_BASE_URL ?? ''),
  qiniuCdnOrigin: cdnDomain && `https://${withoutSlash(cdnDomain)}`,
  ossServiceDomain: import.meta.env.VITE_OSS_SERVICE_DOMAIN ?? '',
}
