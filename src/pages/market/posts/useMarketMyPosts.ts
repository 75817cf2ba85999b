/*
 * Keeps the buyer's own market posts as a filtered, paged list and runs the actions on a single
 * post. Each action goes through change(), which lets one run at a time, sends it, drops the
 * cached copy and reloads the list. Rows that appear in the list are also put into a cache shared
 * with the publish page, which reads a post from there before it asks the server. Loading,
 * showing, pulling down and a late save elsewhere all lead to a fresh list.
 */
import { computed, ref, watch } from 'vue'
import { usePagination } from '@/base/lists/usePagination'
import { usePullRefresh } from '@/base/lists/usePullRefresh'
import { promptLogin } from '@/base/login/authCoordinator'
import { openPage } from '@/base/navigation/router'
import { isSilent } from '@/base/request/droppedError'
import { sendChange } from '@/base/request/sendChange'
import { showReason } from '@/base/request/showError'
import { onPageLoad, onPageShow, onPageUnload } from '@/host/pages'
import { actionSheet, DANGER, modal, toast } from '@/host/ui'
import { useUserStore } from '@/shared/account/userStore'
import { deleteMarketPost, fetchMyMarketPosts, updateMarketPostStatus, type MarketPost } from '../market'
import { useMembership } from '../membership'
import { findOwnPost, myMarketPostCache, savedLate } from './ownPosts'

type StatusFilter = 'all' | 2 | 4
export const STATUS_FILTERS: readonly { filter: StatusFilter; label: string }[] = [
  { filter: 'all', label: '全部' },
  { filter: 2, label: '已发布' },
  { filter: 4, label: '已下架' },
]

/** The buyer's own posts, and what can be done with each. */
export function useMarketMyPosts() {
  const user = useUserStore()
  const membership = useMembership('useMarketMembership')
  const statusFilter = ref<StatusFilter>('all')
  const posts = usePagination<MarketPost>(
    ({ page, size }) =>
      fetchMyMarketPosts({
        pageNum: page,
        pageSize: size,
        count: true,
        ...(statusFilter.value !== 'all' && { status: statusFilter.value }),
      }),
    { immediate: false, stateKey: 'market-my-posts', getItemKey: ({ id }) => id, isOwn: true },
  )
  // The edit form takes its post from this cache first. The immediate run covers rows the list
  // already holds at setup.
  watch(posts.list, (list) => list.forEach((post) => myMarketPostCache.set(post.id, post)), { immediate: true })

  function isLoginMissing(): boolean {
    if (user.isLoggedIn) return false
    void promptLogin({ reason: 'missing', redirectUrl: '/pages/market/my-publish' })
    return true
  }

  // The first show comes right after the load, which has already asked for the list, so that show
  // only sets the flag; later shows renew.
  let hasLoaded = false
  onPageLoad(() => {
    if (isLoginMissing()) return
    void posts.renew()
  })
  onPageShow(() => {
    if (hasLoaded && user.isLoggedIn) void posts.renew()
    hasLoaded = true
  })
  onPageUnload(() => {
    if (statusFilter.value !== 'all') posts.reset() // the next visit begins with "全部"
  })

  // The publish page raises this counter when a save ends after that page has been left. The
  // renewal on show may then have run too early to include the save.
  watch(savedLate, () => void posts.renew())

  const { isRefreshing, pullDown } = usePullRefresh(posts.refresh, () => posts)

  async function switchStatus(filter: StatusFilter): Promise<void> {
    // Choosing the filter that is already active sends nothing.
    if (isLoginMissing() || filter === statusFilter.value) return
    statusFilter.value = filter
    // Reset before the request, so the rows of the old filter do not stand under the new one while
    // it runs.
    posts.reset()
    await posts.refresh()
  }

  /** id of the post that is being changed */
  const operationId = ref<string>()

  /** `isDone` looks at the post as the server has it now; undefined: it is gone. */
  async function change(
    id: string,
    o: {
      send: () => Promise<void>
      isDone: (post?: MarketPost) => boolean
      done: string
      failed: string
      reload: () => Promise<void>
    },
  ): Promise<void> {
    // One change at a time for the whole list, not per post. The id is set before the first await,
    // so two quick taps cannot both pass.
    if (operationId.value !== undefined) return
    operationId.value = id
    try {
      await sendChange({
        of: `market post ${id}`,
        to: o.done,
        send: o.send,
        isDone: async () => o.isDone(await findOwnPost(id)),
      })
      // Dropped before the reload: an edit form opened meanwhile then asks the server instead of
      // showing the old status. The reloaded list fills the cache again.
      myMarketPostCache.delete(id)
      toast({ title: o.done, icon: 'success' })
      await o.reload()
    } catch (failure) {
      if (isSilent(failure)) return
      showReason(failure, o.failed)
      // Not awaited, so the lock opens at once; after a success the reload is awaited and the lock
      // holds until it ends.
      void posts.renew() // the answer may be lost, and the change done
    } finally {
      operationId.value = undefined
    }
  }
  const setStatus = (id: string, status: 2 | 4) =>
    change(id, {
      send: () => updateMarketPostStatus({ id, status }),
      // Publishing counts as done with status 1 or 2, taking down only with 4. A post that is gone
      // satisfies neither, since its status reads as undefined.
      isDone: (post) => (status === 4 ? post?.status === 4 : post?.status === 1 || post?.status === 2),
      done: status === 4 ? '已取消发布' : '已提交发布',
      failed: '操作失败，请稍后重试',
      reload: posts.renew,
    })

  async function remove(id: string): Promise<void> {
    const { confirm } = await modal({
      title: '删除发布',
      content: '删除后将无法恢复，确定继续吗？',
      confirmColor: DANGER,
    })
    if (!confirm) return
    await change(id, {
      send: () => deleteMarketPost(id),
      isDone: (post) => post === undefined,
      done: '已删除',
      failed: '删除失败，请稍后重试',
      async reload() {
        // The row goes first, so it has left the screen even when the renewal fails.
        posts.removeItems((post) => post.id === id)
        await posts.renew()
      },
    })
  }

  async function openMyPostActions(post: MarketPost): Promise<void> {
    // Keeps the sheet from opening during a change; change() checks again, because another one may
    // start while the sheet is open.
    if (operationId.value !== undefined) return
    const { id, status } = post
    const edit = { text: '编辑', run: () => openPage('/pages/market/publish', { mode: 'edit', id }) }
    // Status 2 offers 编辑, 取消发布, 删除; status 1 only 编辑 and 删除; any other status 编辑, 发布, 删除. The
    // sheet answers with an index into this same array, so labels and actions must keep one order.
    const actions = [
      edit,
      ...(status === 2 ? [{ text: '取消发布', run: () => setStatus(id, 4) }] : []),
      ...(status === 1 || status === 2 ? [] : [{ text: '发布', run: () => setStatus(id, 2) }]),
      { text: '删除', run: () => remove(id) },
    ]
    const chosen = await actionSheet({ items: actions.map(({ text }) => text) }).catch(() => undefined)
    // A dismissed sheet gives no index; -1 then finds no action and nothing runs.
    await actions[chosen?.index ?? -1]?.run()
  }

  return {
    posts,
    statusFilter,
    switchStatus,
    isRefreshing,
    pullDown: async () => void (isLoginMissing() || (await pullDown())),
    operationId: computed(() => operationId.value),
    openMyPostActions,
    isAtGate: membership.isChecking,
    publish: () => membership.goToPublish(1),
  }
}
