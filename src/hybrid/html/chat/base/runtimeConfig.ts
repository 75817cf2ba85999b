const { VITE_API_BASE_URL = '', VITE_CDN_DOMAIN = '', VITE_OSS_SERVICE_DOMAIN = '' } = import.meta.env

const withoutSlash = (address: string) => address.replace(/\/+$/, '')

/** What the page is built with; see `.env`. */
export const runtimeConfig = {
  apiBaseUrl: withoutSlash(VITE_API_BASE_URL),
  qiniuCdnOrigin: VITE_CDN_DOMAIN && `https://${withoutSlash(VITE_CDN_DOMAIN)}`,
  ossServiceDomain: VITE_OSS_SERVICE_DOMAIN,
}
