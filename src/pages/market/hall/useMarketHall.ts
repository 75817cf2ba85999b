/*
 * Keeps one paged list of posts for each of the three tabs, next to the buyer's membership. The
 * page's load renews the list of the active tab, and another tab fetches when it is switched to
 * while empty. `current` follows activeType, so a refresh acts on the tab in view.
 */
import { computed, ref } from 'vue'
import { usePagination } from '@/base/lists/usePagination'
import { usePullRefresh } from '@/base/lists/usePullRefresh'
import { onPageLoad, onPageShow } from '@/host/pages'
import { fetchMarketPosts, type MarketPost, type MarketPostType } from '../market'
import { useMembership } from '../membership'

export const HALL_TABS = [
  { type: 3, label: '推荐' },
  { type: 1, label: '求购' },
  { type: 2, label: '出售' },
] as const

const postsOf = (type: MarketPostType, stateKey: string) =>
  usePagination<MarketPost>(
    ({ page, size }) => fetchMarketPosts({ pageNum: page, pageSize: size, count: true, type }),
    {
      immediate: false,
      stateKey: `market-hall:${stateKey}`,
      getItemKey: ({ id }) => id,
    },
  )

/** What others sell, look for, and what the platform recommends. The lists outlive the page. */
export function useMarketHall() {
  const activeType = ref<MarketPostType>(3)
  const lists = { 1: postsOf(1, 'demand'), 2: postsOf(2, 'sale'), 3: postsOf(3, 'recommend') }
  const current = computed(() => lists[activeType.value])
  const membership = useMembership('useMarketHall')

  const refresh = () => Promise.all([current.value.refresh(), membership.load()])

  onPageLoad(() => void current.value.renew())
  // Asked again on each show, since a buyer who comes back from publishing may have fewer free
  // posts.
  onPageShow(() => void membership.load())

  return {
    ...membership,
    activeType,
    lists,
    current,
    ...usePullRefresh(refresh, () => current.value),
    switchType(type: MarketPostType): void {
      activeType.value = type
      // A list with posts is shown as it stands; an empty one is asked for again.
      if (!current.value.list.value.length) void current.value.refresh()
    },
    publish: () => membership.goToPublish(activeType.value),
  }
}
