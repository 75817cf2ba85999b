import { computed } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { forgetWithLogin } from '@/base/login/buyerMemory'
import { resetPageStatePrefix, usePageState } from '@/base/navigation/pageState'
import { invalidatePageRefresh } from '@/base/navigation/refreshGate'
import { USER_PAGE } from '@/base/pagePath'
import type { RequestOptions } from '@/base/request/request'
import { log } from '@/host/log'
import {
  getBuyerProfileContext,
  getBuyerProfileHome,
  type BuyerProfileContext,
  type BuyerProfileHome,
} from '@/shared/account/profile'
import { useAuth } from '@/shared/account/useAuth'
import { useUserStore } from '@/shared/account/userStore'

const loads = newestWins()
forgetWithLogin(() => resetPageStatePrefix('user:'))

/** What the buyer's own pages know of the buyer. They all see the same, and it stays when they close. */
export function useUserCenter() {
  const { user: authUser, isLoggedIn } = useAuth()
  const profileHome = usePageState<BuyerProfileHome | null>('user:profileHome', null)
  const profileContext = usePageState<BuyerProfileContext | null>('user:profileContext', null)
  const isProfileLoading = usePageState('user:isProfileLoading', false)

  /**
   * True when this call has brought the profile, and the next page will find it; false too while another one still asks
   * for it. After a change it asks anew, whatever is on its way.
   */
  async function fetchProfile({ isChanged = false } = {}, options?: RequestOptions): Promise<boolean> {
    if (!isLoggedIn.value) {
      profileHome.value = null
      profileContext.value = null
      return false
    }
    if (isProfileLoading.value && !isChanged) return false
    const isNewest = loads.start()
    isProfileLoading.value = true
    try {
      const [home, context] = await Promise.all([getBuyerProfileHome(options), getBuyerProfileContext(options)])
      if (!isNewest()) return false
      profileHome.value = home
      profileContext.value = context
      keepCertStatus(home)
      return profileHome === usePageState('user:profileHome', null) // a change of login leaves the old page one of its own
    } catch (failure) {
      log('error', '[useUserCenter] 获取个人中心信息失败:', failure)
      throw failure
    } finally {
      if (isNewest()) isProfileLoading.value = false
    }
  }

  /** The login holds it too: a certified buyer may open team books. */
  function keepCertStatus({ certStatus }: Partial<BuyerProfileHome>): void {
    if (certStatus !== undefined) useUserStore().updateUserInfo({ certStatus })
  }

  /** For another page that has read some of it: where that is news, the user centre loads again on its next show. */
  function compare(read: Partial<BuyerProfileHome>): void {
    keepCertStatus(read)
    const shown = profileHome.value
    const fields = Object.keys(read) as (keyof BuyerProfileHome)[]
    if (shown && fields.some((field) => read[field] !== undefined && read[field] !== shown[field]))
      invalidatePageRefresh(USER_PAGE)
  }

  /** What the buyer has just saved: it shows even when the next reading fails. */
  function showSaved(saved: Pick<BuyerProfileHome, 'nickname' | 'avatar'>): void {
    if (profileHome.value) profileHome.value = { ...profileHome.value, ...saved }
    if (profileContext.value) profileContext.value = { ...profileContext.value, ...saved }
  }

  return {
    authUser,
    isLoggedIn,
    profileHome,
    profileContext,
    isProfileLoading,
    couponCount: computed(() => profileHome.value?.couponCount ?? 0),
    fetchProfile,
    compare,
    showSaved,
  }
}
