/*
 * Fetches app version data, the notice, agreements, ad banners and splash screens through
 * `httpClient`, with the `anonymous` options as the base of each request. Raw answers pass through
 * a reader before callers see them, and the exported record types are derived from those readers
 * with `Read`, so changing a reader changes the type too. Single records go through `orNull`, so
 * their callers must handle null, while banners come back as a list.
 */
import { flag, list, number, numberOr, orNull, record, text, type Read } from '@/base/records'
import { anonymous, httpClient } from '@/base/request/request'
import { families } from '@/config/families'

const readVersion = record({
  /** 0: unknown */
  versionCode: numberOr(0),
  versionNo: text,
  forceUpdate: flag,
  minSupportedVersionCode: numberOr(0),
  url: text,
  remark: text,
})
export type AppVersionInfo = Read<typeof readVersion>

export async function fetchAppVersion(): Promise<AppVersionInfo | null> {
  return orNull(readVersion)(await httpClient.get(families.appVersion, { type: 1 }, anonymous))
}

export async function fetchNoticeContent(): Promise<string> {
  return text(await httpClient.get(`${families.cms}/buyer/notice/content`, undefined, anonymous))
}

export const AGREEMENT_CODES = { USER_SERVICE: 'user_service_agreement', PRIVACY: 'user_login_privacy' } as const

const readAgreement = record({
  agreementCode: text,
  agreementName: text,
  /** HTML */
  agreementContent: text,
})
export type AgreementDetail = Read<typeof readAgreement>

export async function fetchAgreementByCode(agreementCode: string): Promise<AgreementDetail | null> {
  // The answer is not compared with the code asked for here; `useAgreement` does that and also
  // rejects blank content.
  return orNull(readAgreement)(
    await httpClient.get(`${families.cms}/agreements/getByCode`, { agreementCode }, anonymous),
  )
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

/**
 * `displayForm` and `jumpType` have no default, so a missing one matches no known case. The sizes
 * fall back to 0, which `useAdSlotBanner` takes as unknown and replaces with a fixed ratio.
 */
export const readBanner = record({
  id: text,
  bannerImage: text,
  /** 1 single picture, 2 carousel */
  displayForm: number,
  widthPx: numberOr(0),
  heightPx: numberOr(0),
  /** 1 product, 5 page of the app */
  jumpType: number,
  spuId: text,
  jumpTarget: text,
})
export type AdBanner = Read<typeof readBanner>

export async function fetchBannersBySlotCode(slotCode: string): Promise<AdBanner[]> {
  return list(readBanner)(await httpClient.get(`${families.cms}/buyer/banners/findBySlotCode`, { slotCode }, anonymous))
}

export const SPLASH_POSITION_LAUNCH = 1
export const SPLASH_POSITION_HOME = 2

/**
 * The default 0 is what `resolveJumpTarget` takes as no jump, so a picture without a type does
 * nothing when resolved there, instead of counting as invalid.
 */
const readSplashImage = record({
  imageUrl: text,
  /** a picture without one leads nowhere */
  jumpType: numberOr(0),
  jumpTypeName: text,
  jumpTarget: text,
})
export type SplashImage = Read<typeof readSplashImage>

const readSplash = record({
  id: text,
  position: number,
  /** 1 every launch, 2 once a day, 3 once */
  frequency: number,
  /** seconds for each picture */
  autoplaySeconds: numberOr(3),
  showSkip: flag,
  images: list(readSplashImage),
})
export type SplashScreen = Read<typeof readSplash>

/** The app waits for it at launch, so it gives up early. */
export async function fetchCurrentSplashScreen(position: number): Promise<SplashScreen | null> {
  // The spread makes a new object, so the shorter timeout holds for this request alone; set on
  // `anonymous` itself, it would reach the other requests that share it.
  const options = { ...anonymous, timeout: 3000 }
  return orNull(readSplash)(await httpClient.get(`${families.cms}/buyer/splash-screens/current`, { position }, options))
}
