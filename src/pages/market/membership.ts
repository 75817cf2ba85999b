import { computed, ref, watch } from 'vue'
import { promptLogin } from '@/base/login/authCoordinator'
import { openPage } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { buildPageUrl } from '@/base/pagePath'
import { useAnswer } from '@/base/useAnswer'
import { toast } from '@/host/ui'
import { useUserStore } from '@/shared/account/userStore'
import { fetchMarketMembership, type MarketMembershipStatus, type MarketPostType } from './market'
import { clearMarketVipStatus, readMarketVipStatus, saveMarketVipStatus } from './marketVip'

const freeCountOf = ({ remainingFreeCount, freeCount }: MarketMembershipStatus) =>
  Math.max(0, Math.floor(remainingFreeCount ?? freeCount ?? 0))

/** How often this buyer may still post: free posts, or a membership. `logName` stands before failures in the log. */
export function useMembership(logName: string) {
  const user = useUserStore()
  const page = useOwnPage()
  const userId = () => user.userInfo?.userId

  /** what this phone remembers, until the server has said */
  const wasMember = ref(user.isLoggedIn && readMarketVipStatus(userId()) === 1)

  const {
    value: status,
    loading,
    failure: error,
    reload,
    reset,
  } = useAnswer(fetchMarketMembership, {
    logText: `[${logName}] 获取免费发布次数失败:`,
    taken: ({ isVip }) => saveMarketVipStatus(userId(), isVip === 1 ? 1 : 0),
  })
  const hasFailed = computed(() => error.value !== undefined)
  /** null: not known */
  const freeCount = computed(() => (status.value && !hasFailed.value ? freeCountOf(status.value) : null))
  const isMember = computed(() => !hasFailed.value && (status.value ? status.value.isVip === 1 : wasMember.value))

  async function load(): Promise<void> {
    if (user.isLoggedIn) await reload()
    else {
      reset()
      wasMember.value = false
    }
    if (!user.isLoggedIn || hasFailed.value) clearMarketVipStatus()
  }

  watch(
    () => (user.isLoggedIn ? userId() : ''),
    () => void load(),
  )

  let isAtGate = false
  const isChecking = ref(false)

  /** The way to a new post: past the login, and past the offer of a membership when no free post is left. */
  async function goToPublish(type: MarketPostType): Promise<void> {
    if (isAtGate) return
    if (!user.isLoggedIn) {
      const redirectUrl = buildPageUrl('/pages/market/publish', { type })
      return void (await promptLogin({ reason: 'missing', redirectUrl }))
    }
    isAtGate = isChecking.value = true
    await passGate(type)
    isAtGate = isChecking.value = false
  }

  async function passGate(type: MarketPostType): Promise<void> {
    await load()
    if (!user.isLoggedIn) return // it has just ended, and the login prompt speaks
    if (!page.isOnTop()) return // he has gone elsewhere meanwhile
    if (freeCount.value === null) return toast({ title: '免费次数获取失败，请稍后重试' })
    if (!isMember.value && freeCount.value <= 0) await openPage('/pages/market/member-unlock', { type })
    else await openPage('/pages/market/publish', { type })
  }

  return {
    freeCount,
    isMember,
    loading,
    error,
    load,
    isChecking,
    goToPublish,
    noticeText: computed(() => {
      if (!user.isLoggedIn) return '登录后获得免费发布机会'
      if (isMember.value) return '会员权益：有效期内发布需求不限次数'
      if (loading.value) return '免费发布机会：查询中...'
      if (freeCount.value === null) return '免费发布机会：暂时无法获取'
      return `免费发布机会：剩余${freeCount.value}次`
    }),
    /** `type`: what a post would be that he writes from there */
    openRules: (type: MarketPostType) =>
      openPage(isMember.value ? '/pages/market/member-info' : '/pages/market/member-unlock', { type }),
  }
}
