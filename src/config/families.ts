/**
 * Where each endpoint family of the backend lives, relative to the base address, without a closing "/". The platform
 * can move those that stand in `.env`; the others are the same everywhere.
 */
const places = {
  auth: 'apis/buyer/auth',
  smsCode: 'apis/user/sms/code',
  product: import.meta.env.VITE_PRODUCT_API,
  productPages: 'apis/product/V1.0.0/buyer',
  productListing: import.meta.env.VITE_PRODUCT_LISTING_API,
  shop: import.meta.env.VITE_SHOP_API,
  shopDecoration: 'apis/cms/buyer/anon/shop/decoration',
  order: 'apis/order/buyer',
  cart: 'apis/order/buyer/cart',
  aftersales: 'apis/order/buyer/aftersales',
  invoice: 'apis/order/buyer/invoice',
  invoiceTitles: 'apis/user/buyer/invoices',
  logistics: 'apis/logistics/buyer/logistics-companies',
  coupon: import.meta.env.VITE_COUPON_API,
  profile: import.meta.env.VITE_PROFILE_API,
  cancellation: import.meta.env.VITE_CANCELLATION_API,
  address: import.meta.env.VITE_ADDRESS_API,
  certification: import.meta.env.VITE_CERTIFICATION_API,
  tags: import.meta.env.VITE_BUSINESS_TAGS_API,
  favorites: import.meta.env.VITE_FAVORITES_API,
  followStatus: import.meta.env.VITE_SHOP_FOLLOW_STATUS_API,
  ledger: import.meta.env.VITE_LEDGER_API,
  circle: import.meta.env.VITE_CIRCLE_API,
  market: import.meta.env.VITE_MARKET_API,
  myMarket: import.meta.env.VITE_MY_MARKET_API,
  jobs: import.meta.env.VITE_JOBS_API,
  myJobs: import.meta.env.VITE_MY_JOBS_API,
  cms: import.meta.env.VITE_CMS_API,
  content: import.meta.env.VITE_CONTENT_API,
  files: 'apis/basic/buyer/files',
  cdnDomains: import.meta.env.VITE_CDN_DOMAINS_API,
  upload: 'apis/basic/buyer/upload',

  // single endpoints, each with its whole path
  myMarketStatus: import.meta.env.VITE_MY_MARKET_STATUS_API,
  marketMembership: import.meta.env.VITE_MARKET_MEMBERSHIP_API,
  appVersion: import.meta.env.VITE_APP_VERSION_API,
}

/** `.env` has a value for every setting. */
export const families = places as Readonly<Record<keyof typeof places, string>>
