import { computed } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { forgetWithLogin } from '@/base/login/buyerMemory'
import { resetPageStatePrefix, usePageState } from '@/base/navigation/pageState'
import type { RequestOptions } from '@/base/request/request'
import { log } from '@/host/log'
import {
  getBuyerProfileContext,
  getBuyerProfileHome,
  type BuyerProfileContext,
  type BuyerProfileHome,
} from '@/shared/account/profile'
import { useAuth } from '@/shared/account/useAuth'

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
      return profileHome === usePageState('user:profileHome', null) // a change of login leaves the old page one of its own
    } catch (failure) {
      log('error', '[useUserCenter] 获取个人中心信息失败:', failure)
      throw failure
    } finally {
      if (isNewest()) isProfileLoading.value = false
    }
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
    showSaved,
  }
}
