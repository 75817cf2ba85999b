export { analytics, getAnalytics, hasAnalyticsConsent } from './analytics'
export {
  createCheckoutId,
  toEventText,
  toUniqueEventTexts,
  trackCommerceEvent,
  trackPaymentFail,
  trackPaymentSuccessOnce,
  trackProductDetailView,
} from './commerce'
export { analyticsConfigPoller, grantAnalyticsConsent, startAnalyticsConfigPolling } from './configPoller'
export {
  installNavigationTracking,
  interceptProductNavigation,
  productPageSource,
  trackAppHideStep,
  trackAppShowStep,
} from './pageTracking'
