/*
 * Holds the state behind a feed of cards split into channels: each channel keeps two columns of
 * cards, a cursor, a loading flag and an error, and the computed views follow the active one.
 * Loads replace or extend a channel's cards. Likes and follows show on the card at once and are
 * then sent until the server agrees with it. When the page shows again under another login number,
 * the followed channel is dropped; if the account changed too, the marks on cards already read are
 * renewed.
 */
import { computed, reactive, ref } from 'vue'
import { sameAccount } from '@/base/lateAnswers'
import { loginNumber } from '@/base/login/session'
import { sendChange } from '@/base/request/sendChange'
import { showFailure } from '@/base/request/showError'
import { log } from '@/host/log'
import { onPageShow } from '@/host/pages'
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

interface Wish {
  /** whose likes or followers it changes */
  of: string
  item: CircleFeedItem
  /**
   * Takes the card as an argument because it is asked about two of them: the one on screen and the
   * server's fresh copy in `lookAt`.
   */
  read: (card: CircleFeedItem) => boolean
  show: (isOn: boolean) => void
  send: (isOn: boolean) => Promise<unknown>
  /** for the log, should it fail */
  text: string
}

const emptyPage = (): CircleFeedPage => ({ columns: [[], []], cursor: '', hasMore: false })
/**
 * Cursor and `hasMore` come from the newer page, while the columns grow side by side: [[a], [b]]
 * and [[c], []] give [[a, c], [b]]. A missing column counts as empty.
 */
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
    // A whole new state, not an emptied one: a load still under way holds the old object and
    // writes its late answer there, and `loading` starts as false, so the next load is not turned
    // away.
    channels.following = state()
    if (activeChannel.value === 'following') void fetchCurrentFeed(true)
  }
  /** The cards stay as they are read; likes and follows are somebody else's now. */
  async function renewMarks(channel: CircleChannel): Promise<void> {
    const cards = channels[channel].data.columns.flat()
    if (!cards.length) return
    // Marks go out before the request, so the last account's likes and follows are not on show
    // while it runs.
    for (const card of cards) card.isLiked = card.isFollowed = card.author.isFollowed = false
    // One request from the top, as long as all the cards held, instead of one for each page read.
    const { columns } = await fetchCircleFeed({ channel, cursor: '', size: cards.length })
    const renewed = new Map(columns.flat().map((card) => [card.id, card]))
    for (const card of cards) {
      // All marks were cleared above, so one that is set by now comes from a tap during the
      // request and must outlast the answer. Cards the answer does not contain keep their content.
      const { isLiked, isFollowed } = card // he may have tapped meanwhile
      const now = renewed.get(card.id)
      if (now) Object.assign(card, now, { isLiked: isLiked || now.isLiked, isFollowed: isFollowed || now.isFollowed })
    }
  }

  let login = loginNumber()
  let isSameAccount = sameAccount()
  onPageShow(() => {
    if (login === loginNumber()) return
    login = loginNumber()
    // Comes before the renewal below, which then finds the followed channel empty and skips it.
    forgetFollowed()
    if (isSameAccount()) return
    // The old check has just said no and would go on saying so; later shows need one that starts
    // from this account.
    isSameAccount = sameAccount()
    for (const { code } of CIRCLE_CHANNELS) {
      renewMarks(code).catch((failure: unknown) => log('error', '[useCircleHome] 获取圈子内容失败:', failure))
    }
  })

  async function fetchChannelFeed(channel: CircleChannel, refresh = false): Promise<CircleFeedPage | undefined> {
    const feed = channels[channel]
    // A second call does not wait for the running load; it gets the cards as they stand.
    if (feed.loading) return feed.data
    feed.loading = true
    feed.error = null
    try {
      // An empty cursor asks for the first page; otherwise the load goes on where the last page
      // ended.
      const cursor = refresh ? '' : feed.data.cursor
      const page = await fetchCircleFeed({ channel, cursor, size: PAGE_SIZE })
      feed.data = joined(refresh ? emptyPage() : feed.data, page)
      feed.loaded = true
      return feed.data
    } catch (failure) {
      log('error', '[useCircleHome] 获取圈子内容失败:', failure)
      feed.error = failure instanceof Error ? failure : new Error(String(failure))
      // A failed refresh leaves the channel empty but loaded, so switching to it does not ask
      // again by itself. A failed further page keeps cards and cursor, and the next attempt asks
      // for the same page.
      if (refresh) Object.assign(feed, { data: emptyPage(), loaded: true })
      return undefined
    } finally {
      feed.loading = false
    }
  }

  const fetchCurrentFeed = (refresh = false) => fetchChannelFeed(activeChannel.value, refresh)

  /** The card as the server has it now, sought as far down as the buyer has come. */
  async function lookAt(channel: CircleChannel, id: string): Promise<CircleFeedItem> {
    // One page more than is held, since newer posts may have pushed the card down: with 20 cards
    // on screen it asks for 30.
    const size = channels[channel].data.columns.flat().length + PAGE_SIZE
    const { columns } = await fetchCircleFeed({ channel, cursor: '', size })
    const card = columns.flat().find((one) => one.id === id)
    if (!card) throw new Error('没有找到')
    return card
  }

  const settling = new Set<string>()
  /**
   * The card shows a wish at once. It is sent until the server has what the card shows, however often the buyer taps
   * meanwhile; after a failure the card shows what the server has.
   */
  async function settle({ of, read, item, show, send, text }: Wish): Promise<void> {
    // Flips the card before anything is sent. If a send for this card is already running, that is
    // all a tap does: the running loop compares again after each send.
    show(!read(item))
    const key = `${of} ${item.id}` // an author may have several cards
    if (settling.has(key)) return
    settling.add(key)
    // Kept from the start, because the buyer may change channel during a send and the card has to
    // be looked up where it was tapped.
    const channel = activeChannel.value
    // What the server is taken to have: the opposite of what the card shows since the flip.
    let held = !read(item)
    try {
      // Tapping an unliked card shows true against held false, so true is sent. A second tap
      // meanwhile shows false against held true, so false is sent next. With a third tap before
      // the first send ends, both are true and the loop stops.
      while (read(item) !== held) {
        const wish = !held
        const isDone = async () => read(await lookAt(channel, item.id)) === wish
        await sendChange({ of, to: String(wish), send: () => send(wish), isDone })
        held = wish
      }
    } catch (failure) {
      log('error', text, failure)
      // Goes back to the last state that was sent successfully, which need not be the one before
      // the first tap.
      show(held)
      showFailure(failure, '操作失败')
    } finally {
      settling.delete(key)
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
      // A channel is loaded on its first visit, or again once `loaded` was taken back after a
      // follow.
      if (!channels[channel].loaded) await fetchChannelFeed(channel, true)
    },
    async loadMore(): Promise<void> {
      if (active.value.data.hasMore && !active.value.loading) await fetchCurrentFeed()
    },
    likeItem: (item: CircleFeedItem): Promise<void> =>
      settle({
        of: `circle post ${item.id}`,
        item,
        read: ({ isLiked }) => isLiked,
        show: (isLiked) => (item.isLiked = isLiked),
        send: (liked) => likeCirclePost(item.id, liked),
        text: '[useCircleHome] 点赞失败:',
      }),
    async followItemAuthor(item: CircleFeedItem): Promise<void> {
      const { author } = item
      if (!author.id) return
      // Read before the wait, as the buyer may change channel meanwhile. A follow changed inside
      // the followed channel leaves its cards in place until the next switch to it; one changed
      // elsewhere drops them at once.
      const isAmongFollowed = activeChannel.value === 'following'
      await settle({
        of: `circle author ${author.id}`,
        item,
        // Either mark counts as followed, so `show` has to set both, or a card could not be turned
        // off.
        read: (card) => card.isFollowed || card.author.isFollowed,
        show: (isFollowed) => (item.isFollowed = item.author.isFollowed = isFollowed),
        send: (followed) => followCircleUser(author.id, followed),
        text: '[useCircleHome] 关注失败:',
      })
      // also after a failure: the answer may be lost, and the change made
      if (isAmongFollowed) channels.following.loaded = false
      else forgetFollowed()
    },
  }
}
