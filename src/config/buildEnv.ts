/** What a release is built with. `.env` at the project's root holds the values. */
export const buildEnv = {
  apiBaseUrl: import.meta.env.VITE_API_BASE_URL,
  /** web pages of its hosts are the company's own */
  companyDomain: import.meta.env.VITE_COMPANY_DOMAIN as string | undefined,
  analyticsAppKey: import.meta.env.VITE_ANALYTICS_APP_KEY,
  analyticsProject: import.meta.env.VITE_ANALYTICS_PROJECT,
  analyticsEndpoint: import.meta.env.VITE_ANALYTICS_ENDPOINT,
  analyticsEnabled: import.meta.env.VITE_ANALYTICS_ENABLED,
  wechatOpenPlatformAppId: import.meta.env.VITE_WECHAT_APP_ID,
  wechatUniversalLink: import.meta.env.VITE_WECHAT_UNIVERSAL_LINK,
  /** "true" logs what the WeChat cashier is opened with. */
  paymentDebug: import.meta.env.VITE_PAYMENT_DEBUG as string | undefined,
  clientPlatformCodes: {
    CLIENT_PLATFORM_MP_WEIXIN: import.meta.env.VITE_CLIENT_PLATFORM_MP_WEIXIN,
    CLIENT_PLATFORM_ANDROID: import.meta.env.VITE_CLIENT_PLATFORM_ANDROID,
    CLIENT_PLATFORM_IOS: import.meta.env.VITE_CLIENT_PLATFORM_IOS,
    CLIENT_PLATFORM_HARMONY: import.meta.env.VITE_CLIENT_PLATFORM_HARMONY,
    CLIENT_PLATFORM_H5: import.meta.env.VITE_CLIENT_PLATFORM_H5,
  } as Record<string, string | undefined>,
  cdnDomain: import.meta.env.VITE_CDN_DOMAIN,
  ossServiceDomain: import.meta.env.VITE_OSS_SERVICE_DOMAIN,
  reverseGeocodeUrl: import.meta.env.VITE_REVERSE_GEOCODE_URL,
  placeSearchUrl: import.meta.env.VITE_PLACE_SEARCH_URL,
  mapScriptUrl: import.meta.env.VITE_MAP_SCRIPT_URL,
  webOrigin: import.meta.env.VITE_WEB_ORIGIN,
  /** Unset: the chat page of the package is used. */
  chatPageOrigin: import.meta.env.VITE_CHAT_PAGE_ORIGIN as string | undefined,
}
