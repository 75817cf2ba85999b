import { ref, watch } from 'vue'
import { oneAtATime } from '@/base/lateAnswers'
import { navigateAfterLogin } from '@/base/navigation/afterLogin'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { sanitizeRedirect } from '@/base/pagePath'
import { onPageLoad, onPageShow } from '@/host/pages'
import { useAuth } from '@/shared/account/useAuth'

/** Time to read that the login has succeeded. */
const PAUSE = 1000

/**
 * Whoever is logged in has nothing to do on a login page. The answer may come when the buyer has gone back from the
 * page that asked for it, so each of them leads on by itself.
 */
export function useReturnAfterLogin() {
  const { isLoggedIn, isLoading } = useAuth()
  const { isInSight, later } = useOwnPage()
  const redirect = ref('')
  const isDone = () => isLoggedIn.value && !isLoading.value
  const leave = oneAtATime(() => navigateAfterLogin(redirect.value))

  onPageLoad((query) => (redirect.value = sanitizeRedirect(query.redirect)))
  onPageShow(() => {
    if (isDone()) void leave()
  })
  watch(isDone, (done) => {
    if (done && isInSight()) later(PAUSE, () => void leave())
  })
  return { redirect, isDone }
}
