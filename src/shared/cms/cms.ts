import { anonymous, httpClient } from '@/base/request/request'
import { families } from '@/config/families'

export interface AppVersionInfo {
  versionCode?: number | string
  versionNo?: string
  forceUpdate?: number | string | boolean
  minSupportedVersionCode?: number | string
  url?: string
  remark?: string
}

export function fetchAppVersion(): Promise<AppVersionInfo | null> {
  return httpClient.get(families.appVersion, { type: 1 }, anonymous)
}

export function fetchNoticeContent(): Promise<string | null> {
  return httpClient.get(`${families.cms}/buyer/notice/content`, undefined, anonymous)
}

export const AGREEMENT_CODES = { USER_SERVICE: 'user_service_agreement', PRIVACY: 'user_login_privacy' } as const

export interface AgreementDetail {
  agreementCode: string
  agreementName?: string
  /** HTML */
  agreementContent?: string
}

export function fetchAgreementByCode(agreementCode: string): Promise<AgreementDetail | null> {
  return httpClient.get(`${families.cms}/agreements/getByCode`, { agreementCode }, anonymous)
}

export const AD_SLOT_CODES = {
  HOME_MID: 'home_mid',
  HOME_PROMO_PRIMARY: 'home_promo_primary',
  HOME_PROMO_SECONDARY: 'home_promo_secondary',
  HOME_PROMO_TERTIARY: 'home_promo_tertiary',
  CONTENT_TOP: 'content_top',
  CONTENT_LIST_TOP: 'content_list_top',
  COUPON_PRODUCTS_TOP: 'coupon_products_top',
} as const

export interface AdBanner {
  id: string
  bannerImage?: string
  /** 1 single picture, 2 carousel */
  displayForm?: number
  widthPx?: number
  heightPx?: number
  /** 1 product, 5 page of the app */
  jumpType?: number
  spuId?: string
  jumpTarget?: string
}

export function fetchBannersBySlotCode(slotCode: string): Promise<AdBanner[] | null> {
  return httpClient.get(`${families.cms}/buyer/banners/findBySlotCode`, { slotCode }, anonymous)
}

export const SPLASH_POSITION_LAUNCH = 1
export const SPLASH_POSITION_HOME = 2

export interface SplashImage {
  imageUrl?: string
  jumpType?: number
  jumpTypeName?: string
  jumpTarget?: string
}
export interface SplashScreen {
  id: string
  position: number
  /** 1 every launch, 2 once a day, 3 once */
  frequency?: number
  /** seconds for each picture */
  autoplaySeconds?: number
  showSkip?: number
  images?: SplashImage[]
}

/** The app waits for it at launch, so it gives up early. */
export function fetchCurrentSplashScreen(position: number): Promise<SplashScreen | null> {
  const options = { ...anonymous, timeout: 3000 }
  return httpClient.get(`${families.cms}/buyer/splash-screens/current`, { position }, options)
}
