import { computed, type ComputedRef } from 'vue'
import { isHandledAuthError } from '@/base/login/authError'
import { isSessionValid } from '@/base/login/session'
import { getCurrentPageUrl, isPublicPage } from '@/base/pagePath'

/**
 * For what stands in the place of something that did not load: it was the login that was missing, and not the network. A
 * page that needs one has nothing to load without it, whatever it knows of the reason.
 */
export function useMissingLogin(failure: () => unknown = () => undefined): ComputedRef<boolean> {
  const needsLogin = !isPublicPage(getCurrentPageUrl())
  return computed(() => isHandledAuthError(failure()) || (needsLogin && !isSessionValid()))
}
