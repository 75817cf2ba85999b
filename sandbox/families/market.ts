/*
 * Runs a marketplace of buyers' posts, with posts, memberships and the review delay kept in
 * db.market. Adding or editing a post puts it in review, from where the market.step control or a
 * timer publishes it. The open routes read published posts only, while the buyer's own routes find
 * posts by their buyerId, so nobody changes another's post.
 */
import { clock, db, defineFamily, HOUR, name, named, newestFirst, newId, page, picture, Refusal, time } from '../kit'
import type { Fields } from '../kit'
import { marketPosts } from '../seed/market'
import { buyer } from './login'
import { publicUrl } from './media'

const FREE_POSTS = 3

interface Post {
  id: string
  buyerId: string
  /** 1 wanted, 2 for sale, 3 recommended by the platform */
  type: number
  /** 0 draft, 1 in review, 2 published, 3 refused, 4 taken down */
  status: number
  title: string
  description: string
  images: string[]
  coverImage: string
  salePrice: number
  contactPhone: string
  province: string
  city: string
  district: string
  detailAddress: string
  tradeAddress: string
  publishedTime: string
  createdTime: string
}
declare module '../kit' {
  interface Db {
    /**
     * members fills up on first use. auto is the number of seconds after which a review passes by
     * itself, 0 for never.
     */
    market: { posts: Post[]; members: Map<string, { freeCount: number; isVip: number }>; auto: number }
  }
}

/**
 * Stores the default on first use, so a change that a caller makes to the returned object lasts.
 */
const memberOf = (buyerId: string) => {
  const known = db.market.members.get(buyerId) ?? { freeCount: FREE_POSTS, isVip: 0 }
  db.market.members.set(buyerId, known)
  return known
}
/**
 * Replaces buyerId by the author's nickname and avatar, which are empty when the author is
 * unknown.
 */
const shown = ({ buyerId, ...post }: Post) => {
  const author = buyer(buyerId)
  return { ...post, userNickname: author?.nickname ?? '', userAvatar: author?.avatar ?? '' }
}
const published = () => db.market.posts.filter(({ status }) => status === 2)

/**
 * Another buyer's post gets the same refusal as one that does not exist.
 */
function own(c: Fields & { buyer: { id: string } }): Post {
  const found = db.market.posts.find(({ id, buyerId }) => id === c.text('id') && buyerId === c.buyer.id)
  if (!found) throw new Refusal('发布记录不存在')
  return found
}

/**
 * A post that goes up again gets a new publishedTime.
 */
function publish(post: Post) {
  Object.assign(post, { status: 2, publishedTime: time() })
}
function review(post: Post) {
  post.status = 1
  // The status is checked again when the timer fires, since the post may have been refused or
  // published by then.
  if (db.market.auto) clock.at(clock.now() + db.market.auto * 1000, () => post.status === 1 && publish(post))
}

/**
 * Both callers run this before they change anything, so refused input leaves the post and the free
 * count as they were.
 */
function fields(c: Fields) {
  const title = c.text('title').trim()
  const salePrice = c.number('salePrice')
  if (!title || title.length > 20) throw new Refusal('标题应为1至20个字')
  // The negated comparison refuses NaN as well, which a test for <= 0 would let through.
  if (!(salePrice > 0)) throw new Refusal('价格不正确')
  if (!c.text('city') || !c.text('contactPhone')) throw new Refusal('请填写所在地和联系电话')
  const images = c.texts('images')
  if (images.length > 9) throw new Refusal('最多上传9张图片')
  // Holds no id, buyerId or status, so laying it over a post cannot change those.
  return {
    type: c.number('type', 2),
    title,
    salePrice,
    images,
    coverImage: images[0] ?? '',
    description: c.text('description'),
    contactPhone: c.text('contactPhone'),
    province: c.text('province'),
    city: c.text('city'),
    district: c.text('district'),
    detailAddress: c.text('detailAddress'),
    tradeAddress: c.text('tradeAddress'),
  }
}

const M = 'apis/community/buyer/market'
const MY = 'apis/community/buyer/my-market'

export default defineFamily({
  name: 'market',
  after: ['login'],
  routes: {
    [`○ GET ${M}/findByPage`]: (c) =>
      page(
        c,
        published()
          .filter(({ type }) => type === c.number('type', 3))
          .map(shown),
      ),
    [`○ GET ${M}/detail`](c) {
      const post = published().find(({ id }) => id === c.text('id'))
      if (!post) throw new Refusal('内容不存在')
      return shown(post)
    },
    [`○ GET ${M}/getCurrent`](c) {
      // The route is open, so there may be no buyer; a visitor gets zeros and no membership is
      // stored.
      const member = c.buyer && memberOf(c.buyer.id)
      return { remainingFreeCount: member?.freeCount ?? 0, isVip: member?.isVip ?? 0 }
    },
    'POST apis/community/buyer/membership'(c) {
      memberOf(c.buyer.id).isVip = c.number('isVip') === 1 ? 1 : 0
    },
    // The status filter applies only if the request carries one, so that 0 can still ask for
    // drafts.
    [`GET ${MY}/mine`]: (c, db) =>
      page(
        c,
        db.market.posts
          .filter(
            ({ buyerId, status }) => buyerId === c.buyer.id && (!c.has('status') || status === c.number('status')),
          )
          .map(shown),
      ),
    [`POST ${MY}/add`](c, db) {
      const content = fields(c)
      const member = memberOf(c.buyer.id)
      if (!member.isVip && member.freeCount <= 0) throw new Refusal('免费发布次数已用完')
      // Counts down only after content and allowance have passed. With 1 left, the first post
      // brings it to 0 and the next is refused, unless the buyer is a member.
      if (!member.isVip) member.freeCount--
      const post = { id: newId(), buyerId: c.buyer.id, status: 1, publishedTime: '', createdTime: time(), ...content }
      // Goes in front, to keep the list newest first as seeding leaves it.
      db.market.posts.unshift(post)
      review(post)
    },
    [`POST ${MY}/update`](c) {
      const post = own(c)
      Object.assign(post, fields(c))
      // A published post leaves the public list too when it is edited, until it passes review
      // again.
      review(post)
    },
    [`POST ${MY}/delete`](c, db) {
      const post = own(c)
      // own returns the stored object itself, so comparing by identity removes just that post.
      db.market.posts = db.market.posts.filter((one) => one !== post)
    },
    [`POST ${MY}/status`](c) {
      const post = own(c)
      // 4 takes a published post down, and any other value asks to put the post up. What was taken
      // down returns at once, a published post stays as it is, and the rest go into review.
      const status = c.number('status')
      if (status === 4) {
        if (post.status !== 2) throw new Refusal('该内容未发布')
        post.status = 4
      } else if (post.status === 4) publish(post)
      else if (post.status !== 2) review(post)
    },
  },
  controls: {
    /** pass or refuse */
    'market.step { id, step }'(args, db) {
      const post = db.market.posts.find(({ id }) => id === args.text('id'))
      // An unknown id ends here too, as undefined is not 1.
      if (post?.status !== 1) throw new Refusal('the post is not in review')
      if (args.text('step') === 'refuse') post.status = 3
      else publish(post)
    },
  },
  on: {
    'merchant.auto': ({ seconds }, db) => void (db.market.auto = seconds),
  },
  seed(db) {
    const [demo, peer, fresh] = [named('demo'), named('peer'), named('fresh')]
    db.market = { posts: [], members: new Map([[demo, { freeCount: 1, isVip: 0 }]]), auto: 0 }
    marketPosts.forEach(({ title, description, icons, tones, price, type, status = 2 }, i) => {
      const images = tones.map((tone) => publicUrl(picture({ shape: 'photo', icons, tone })))
      // Each post is seven hours older than the one before: the first is 1 hour old, the third 15.
      const at = time(clock.now() - (i * 7 + 1) * HOUR)
      // Unpublished posts all belong to demo and get a name by status, such as post.3. Of the
      // published ones demo has indexes 4, 13 and so on; the others go to peer when odd and to
      // fresh when even.
      db.market.posts.push({
        id: status === 2 ? newId() : name(`post.${status}`, newId()),
        buyerId: status !== 2 || i % 9 === 4 ? demo : i % 2 ? peer : fresh,
        type,
        status,
        title,
        description,
        images,
        coverImage: images[0] ?? '',
        salePrice: price,
        contactPhone: `138${String(10_000_000 + i * 137).slice(0, 8)}`,
        ...(i % 3
          ? { province: '浙江省', city: '杭州市', district: '西湖区' }
          : { province: '上海市', city: '上海市', district: '徐汇区' }),
        detailAddress: i % 3 ? '文三路398号' : '漕溪北路88号',
        tradeAddress: i % 3 ? '文三路地铁站' : '徐家汇地铁站',
        publishedTime: status === 2 ? at : '',
        createdTime: at,
      })
    })
    db.market.posts.sort(newestFirst)
    // Has to follow the sort, so that the name goes to the first published post in the list's
    // final order.
    name('post.public', db.market.posts.find(({ status }) => status === 2)?.id ?? '')
  },
})
