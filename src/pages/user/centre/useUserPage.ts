/*
 * Gathers what the user centre shows and does: texts and pictures derived from the buyer's
 * profile, the order shortcuts, and the rows that lead to other pages or to customer service. The
 * profile lives in the page state behind `useUserCenter`, so the computed values here follow
 * whatever another page writes there. Showing the page runs `refresh`, and so does a change that
 * the gate counts while the page is in sight. The gate decides whether anything is read, and it is
 * told that the page is fresh only once `fetchProfile` has answered true.
 */
import { computed, ref, watch } from 'vue'
import { maskPhone } from '@/base/format'
import { redirectToLogin } from '@/base/login/authCoordinator'
import { forgetWithLogin } from '@/base/login/buyerMemory'
import { ASSET_GROUPS } from '@/base/media/assets'
import { USER_AVATAR_PLACEHOLDER_PATH } from '@/base/media/packedPictures'
import { resolveCdnUrl } from '@/base/media/cdn'
import { createPageRefreshGate, invalidatePageRefresh, USER_REFRESH_INTERVAL } from '@/base/navigation/refreshGate'
import { openPage } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { USER_PAGE } from '@/base/pagePath'
import { quiet, type RequestOptions } from '@/base/request/request'
import { onPageShow } from '@/host/pages'
import { modal } from '@/host/ui'
import { CERTIFICATION_STATUS_DISPLAY } from '@/shared/account/profile'
import { openCustomerService } from '@/shared/chat/customerService'
import { showOrders } from '@/shared/order/showOrders'
import { useTabBarBack } from '@/shared/tabBar/useTabBarBack'
import { useUserCenter } from './useUserCenter'

const icons = '/static/pages/user'

/** `status` is what the order list knows a tab by. */
export const ORDER_SHORTCUTS = [
  { status: 'PENDING_PAYMENT', label: '待付款', icon: `${icons}/wait-for-pay.png` },
  { status: 'PENDING_SHIPMENT', label: '待发货', icon: `${icons}/wait-for-ship.png` },
  { status: 'PENDING_RECEIPT', label: '待收货', icon: `${icons}/wait-for-receive.png` },
  { status: 'COMPLETED', label: '已完成', icon: `${icons}/completed.png` },
  { status: 'CANCELLED', label: '已取消', icon: `${icons}/canceled.png` },
]

interface Service {
  label: string
  icon: string
  open: () => unknown
}

/**
 * The route is opened on the tap, not when the row is built, so the rows can be made once as the
 * module loads.
 */
const page = (label: string, icon: string, route: string): Service => ({ label, icon, open: () => openPage(route) })
const chat = (label: string, icon: string, scene: 'conversation-list' | 'platform-support'): Service => ({
  label,
  icon,
  open: () => openCustomerService({ scene }),
})

const services: Service[] = [
  page('收货地址', `${icons}/address.png`, '/pages/user/address'),
  page('我的发布', `${icons}/my-publish.svg`, '/pages/market/my-publish'),
  page('退款/售后', `${icons}/after-sales.svg`, '/pages/aftersales/list'),
  page('我的收藏', `${icons}/favorite.png`, '/pages/user/favorites'),
  page('我的评价', '/static/pages/review/review-settings.png', '/pages/review/reviews'),
  page('发票中心', '/static/pages/invoice/invoice.png', '/pages/invoice/index'),
  page('我的优惠券', `${icons}/coupon.png`, '/pages/user/coupon'),
  chat('消息/会话', `${icons}/messages.svg`, 'conversation-list'),
  chat('联系客服', `${icons}/customer-service.svg`, 'platform-support'),
  {
    label: '关于我们',
    icon: `${icons}/about.png`,
    open: () => modal({ title: '关于我们', content: '酥禾仓 - 专业烘焙原料采购平台', showCancel: false }),
  },
]
/**
 * Kept out of `services` because a promoter alone sees it; the computed list appends it for them
 * without touching the shared array.
 */
const invitation = page('我的邀请', ASSET_GROUPS.user.invitationEntry, '/pages/user/invitation')

// Registered once with the module, not per page: the profile goes with the login, so an earlier
// refresh must not count for the next buyer.
forgetWithLogin(() => invalidatePageRefresh(USER_PAGE))

export function useUserPage() {
  const { authUser, isLoggedIn, profileHome, profileContext, couponCount, fetchProfile } = useUserCenter()
  const { showBack, consumeTabBarEntry, handleTabBarBack } = useTabBarBack(USER_PAGE)
  const gate = createPageRefreshGate(USER_PAGE, USER_REFRESH_INTERVAL)
  const { isInSight } = useOwnPage()

  async function refresh(options?: RequestOptions): Promise<void> {
    if (!gate.shouldRefreshPage()) return
    // `isChanged` is handed on because `fetchProfile` otherwise gives up at once while another
    // load is running, and that load may have been asked before the change.
    const { isChanged, markRefreshed } = gate.startRefresh()
    const isFresh = await fetchProfile({ isChanged }, options).catch(() => false) // the next show tries again
    // False also covers a logged-out buyer and a load overtaken by a newer one, so those leave the
    // page unmarked too.
    if (isFresh) markRefreshed()
  }
  onPageShow(() => {
    consumeTabBarEntry()
    void refresh()
  })
  // A change that comes while the page is out of sight is not fetched here; the next show asks the
  // gate again.
  watch(gate.countChanges, () => void (isInSight() && refresh(quiet)))

  const avatarLoadFailed = ref(false)
  // A replaced profile gives the picture another try. Without this, one failed address would keep
  // the placeholder up even after a new avatar was saved.
  watch(profileHome, () => (avatarLoadFailed.value = false))

  return {
    isLoggedIn,
    couponCount,
    name: computed(() => {
      if (!isLoggedIn.value) return '点击登录'
      const { nickname, displayName } = authUser.value ?? {}
      // `||` and not `??`, so an empty nickname falls through as well: '' in the home and 'Ann' in
      // the context shows 'Ann'.
      return profileHome.value?.nickname || profileContext.value?.nickname || nickname || displayName || '微信用户'
    }),
    avatar: computed(() => {
      const isShown = isLoggedIn.value && !avatarLoadFailed.value
      return (isShown && resolveCdnUrl(profileHome.value?.avatar)) || USER_AVATAR_PLACEHOLDER_PATH
    }),
    avatarLoadFailed,
    phone: computed(() => (isLoggedIn.value ? maskPhone(profileContext.value?.phone) : '')),
    certification: computed(() => {
      const status = isLoggedIn.value ? profileHome.value?.certStatus : undefined
      // Compared with `undefined` because 0 is a status too, and a plain truth test would drop it.
      return status === undefined ? undefined : CERTIFICATION_STATUS_DISPLAY[status]
    }),
    services: computed(() =>
      isLoggedIn.value && profileHome.value?.isPromoter === 1 ? [...services, invitation] : services,
    ),
    openProfile() {
      if (isLoggedIn.value) void openPage('/pages/user/profile')
      else redirectToLogin(USER_PAGE)
    },
    openOrders: (status = '') => showOrders(status, { inPlace: false }),
    swipeBack() {
      if (showBack.value) void handleTabBarBack()
    },
  }
}
