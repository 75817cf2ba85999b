import { computed, reactive, ref } from 'vue'
import { isHandledAuthError } from '@/base/login/authError'
import { loginNumber } from '@/base/login/session'
import { log } from '@/host/log'
import { onPageShow } from '@/host/pages'
import { toast } from '@/host/ui'
import { fetchCircleFeed, followCircleUser, likeCirclePost, type CircleFeedItem, type CircleFeedPage } from './circle'

export const CIRCLE_CHANNELS = [
  { code: 'square', name: '广场' },
  { code: 'following', name: '关注' },
  { code: 'resource', name: '资源' },
  { code: 'recipe', name: '配方' },
  { code: 'review', name: '评测' },
] as const
export type CircleChannel = (typeof CIRCLE_CHANNELS)[number]['code']

const PAGE_SIZE = 10

interface CircleChannelState {
  data: CircleFeedPage
  loading: boolean
  /** has had a first load, successful or not */
  loaded: boolean
  error: Error | null
}

const emptyPage = (): CircleFeedPage => ({ columns: [[], []], cursor: '', hasMore: false })
const joined = (old: CircleFeedPage, next: CircleFeedPage): CircleFeedPage => ({
  ...next,
  columns: [0, 1].map((side) => [...(old.columns[side] ?? []), ...(next.columns[side] ?? [])]),
})

/** Every channel keeps its cards while the page lives. */
export function useCircleHome() {
  const state = (): CircleChannelState => ({ data: emptyPage(), loading: false, loaded: false, error: null })
  const channels: Record<CircleChannel, CircleChannelState> = reactive({
    square: state(),
    following: state(),
    resource: state(),
    recipe: state(),
    review: state(),
  })
  const activeChannel = ref<CircleChannel>('square')
  const active = computed(() => channels[activeChannel.value])

  /** The next look at whom the buyer follows asks anew; the other cards stay as they are read. */
  function forgetFollowed(): void {
    channels.following = state()
    if (activeChannel.value === 'following') void fetchCurrentFeed(true)
  }
  let login = loginNumber()
  onPageShow(() => {
    if (login === loginNumber()) return
    login = loginNumber()
    forgetFollowed()
  })

  async function fetchChannelFeed(channel: CircleChannel, refresh = false): Promise<CircleFeedPage | undefined> {
    const feed = channels[channel]
    if (feed.loading) return feed.data
    feed.loading = true
    feed.error = null
    try {
      const cursor = refresh ? '' : feed.data.cursor
      const page = await fetchCircleFeed({ channel, cursor, size: PAGE_SIZE })
      feed.data = joined(refresh ? emptyPage() : feed.data, page)
      feed.loaded = true
      return feed.data
    } catch (failure) {
      log('error', '[useCircleHome] 获取圈子内容失败:', failure)
      feed.error = failure instanceof Error ? failure : new Error(String(failure))
      if (refresh) Object.assign(feed, { data: emptyPage(), loaded: true })
      return undefined
    } finally {
      feed.loading = false
    }
  }

  const fetchCurrentFeed = (refresh = false) => fetchChannelFeed(activeChannel.value, refresh)

  /** The card shows the change at once and takes it back when it was not accepted. */
  async function change(send: () => Promise<unknown>, text: string, undo: () => void): Promise<void> {
    try {
      await send()
    } catch (failure) {
      log('error', text, failure)
      undo()
      if (!isHandledAuthError(failure)) toast({ title: '操作失败' })
    }
  }

  return {
    tabs: CIRCLE_CHANNELS,
    activeChannel,
    currentFeed: computed(() => active.value.data),
    currentColumns: computed(() => active.value.data.columns),
    currentHasMore: computed(() => active.value.data.hasMore),
    isCurrentLoading: computed(() => active.value.loading),
    currentError: computed(() => active.value.error),
    isCurrentEmpty: computed(() => active.value.data.columns.every((column) => !column.length)),
    fetchChannelFeed,
    fetchCurrentFeed,
    async switchChannel(channel: CircleChannel): Promise<void> {
      activeChannel.value = channel
      if (!channels[channel].loaded) await fetchChannelFeed(channel, true)
    },
    async loadMore(): Promise<void> {
      if (active.value.data.hasMore && !active.value.loading) await fetchCurrentFeed()
    },
    likeItem(item: CircleFeedItem): Promise<void> {
      const was = item.isLiked
      item.isLiked = !was
      return change(
        () => likeCirclePost(item.id, !was),
        '[useCircleHome] 点赞失败:',
        () => (item.isLiked = was),
      )
    },
    async followItemAuthor(item: CircleFeedItem): Promise<void> {
      const { author } = item
      if (!author.id) return
      const was = item.isFollowed || author.isFollowed
      const mark = (isFollowed: boolean) => (item.isFollowed = author.isFollowed = isFollowed)
      mark(!was)
      const isAmongFollowed = activeChannel.value === 'following'
      await change(
        () => followCircleUser(author.id, !was),
        '[useCircleHome] 关注失败:',
        () => mark(was),
      )
      // also after a failure: the answer may be lost, and the change made
      if (isAmongFollowed) channels.following.loaded = false
      else forgetFollowed()
    },
  }
}
