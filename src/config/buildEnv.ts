/** What a release is built with. `.env` at the project's root holds the values. */
const env = import.meta.env

export const buildEnv = {
  apiBaseUrl: env.VITE_API_BASE_URL,
  /** web pages of its hosts are the company's own */
  companyDomain: env.VITE_COMPANY_DOMAIN as string | undefined,
  analyticsAppKey: env.VITE_ANALYTICS_APP_KEY,
  analyticsProject: env.VITE_ANALYTICS_PROJECT,
  analyticsEndpoint: env.VITE_ANALYTICS_ENDPOINT,
  analyticsEnabled: env.VITE_ANALYTICS_ENABLED,
  wechatOpenPlatformAppId: env.VITE_WECHAT_APP_ID,
  wechatUniversalLink: env.VITE_WECHAT_UNIVERSAL_LINK,
  /** "true" logs what the WeChat cashier is opened with. */
  paymentDebug: env.VITE_PAYMENT_DEBUG as string | undefined,
  clientPlatformCodes: {
    CLIENT_PLATFORM_MP_WEIXIN: env.VITE_CLIENT_PLATFORM_MP_WEIXIN,
    CLIENT_PLATFORM_ANDROID: env.VITE_CLIENT_PLATFORM_ANDROID,
    CLIENT_PLATFORM_IOS: env.VITE_CLIENT_PLATFORM_IOS,
    CLIENT_PLATFORM_HARMONY: env.VITE_CLIENT_PLATFORM_HARMONY,
    CLIENT_PLATFORM_H5: env.VITE_CLIENT_PLATFORM_H5,
  } as Record<string, string | undefined>,
  cdnDomain: env.VITE_CDN_DOMAIN,
  ossServiceDomain: env.VITE_OSS_SERVICE_DOMAIN,
  reverseGeocodeUrl: env.VITE_REVERSE_GEOCODE_URL,
  placeSearchUrl: env.VITE_PLACE_SEARCH_URL,
  mapScriptUrl: env.VITE_MAP_SCRIPT_URL,
  /** Unset: the chat page of the package is used. */
  chatPageOrigin: env.VITE_CHAT_PAGE_ORIGIN as string | undefined,
}
