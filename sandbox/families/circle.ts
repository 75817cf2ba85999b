/*
 * Serves a community feed in two columns and lets a buyer like its cards and follow its authors.
 * The seed makes up authors and cards from fixed lists, with numbers derived from each card's
 * index, so apart from new ids the content comes out alike each time. Likes and follows are kept
 * as sets of buyer and target pairs, apart from the cards. The feed joins the two when it is read.
 */
import { defineFamily, named, newId, picture, Refusal, tones } from '../kit'
import { authors, circleOffers, circlePosts } from '../seed/circle'
import { publicUrl } from './media'

type Kind = 'circle' | 'user' | 'resource' | 'post'
interface Card {
  id: string
  channel: string
  type: Kind
  authorId: string
  /**
   * The seeded number without the buyer's own like, which the feed adds on top.
   */
  likes: number
  /** what the feed shows as it stands */
  look: Record<string, unknown>
}
declare module '../kit' {
  interface Db {
    circle: {
      authors: Map<string, { id: string; name: string; avatar: string; followers: number }>
      cards: Card[]
      /** "buyer id/card id" and "buyer id/author id" */
      likes: Set<string>
      /**
       * Also decides what the "following" channel contains.
       */
      follows: Set<string>
    }
  }
}

const CARDS = 25
const HEIGHTS = ['short', 'middle', 'tall']
/**
 * Below ten thousand the number stands as it is; 12620 becomes "1.3万".
 */
const count = (n: number) => (n < 10_000 ? String(n) : `${(n / 10_000).toFixed(1)}万`)
const C = 'apis/community/buyer/circle'

export default defineFamily({
  name: 'circle',
  after: ['login'],
  routes: {
    [`○ GET ${C}/feed`](c, { circle }) {
      // The feed allows for a missing buyer, while the two POST routes read the buyer's id
      // directly.
      const me = c.buyer?.id ?? ''
      const channel = c.text('channel')
      const follows = (authorId: string) => circle.follows.has(`${me}/${authorId}`)
      // "following" is no stored channel: it gathers posts by followed authors from all channels.
      // Any other name must match a card's channel, and an unknown one gives an empty feed.
      const all = circle.cards.filter((card) =>
        channel === 'following' ? card.type === 'post' && follows(card.authorId) : card.channel === channel,
      )
      // The cursor is an offset written as text; a missing or unreadable one starts at 0. With 25
      // cards and a size of 10 the cursors run "10", "20" and then "". The minimum size of 1 keeps
      // a page from standing still.
      const from = Number(c.text('cursor')) || 0
      const to = from + Math.max(1, c.number('size', 10))
      // look is spread before the texts and the author, so nothing in it can replace those.
      const cards = all.slice(from, to).map(({ id, type, authorId, likes, look }) => {
        const author = circle.authors.get(authorId)
        const isFollowed = follows(authorId)
        const isLiked = circle.likes.has(`${me}/${id}`)
        return {
          id,
          type,
          isLiked,
          isFollowed,
          ...look,
          likeText: count(likes + Number(isLiked)),
          followerText: author && `${count(author.followers + Number(isFollowed))}粉丝`,
          author: author && { id: authorId, name: author.name, avatar: author.avatar, isFollowed },
        }
      })
      return {
        columns: [0, 1].map((side) => cards.filter((_, i) => i % 2 === side)),
        cursor: to < all.length ? String(to) : '',
        hasMore: to < all.length,
      }
    },
    [`POST ${C}/posts/:id/like`](c, { circle }) {
      if (!circle.cards.some(({ id }) => id === c.text('id'))) throw new Refusal('内容不存在')
      // Adding to a set twice changes nothing, so a repeated like still counts once.
      circle.likes[c.flag('liked') ? 'add' : 'delete'](`${c.buyer.id}/${c.text('id')}`)
    },
    [`POST ${C}/users/:id/follow`](c, { circle }) {
      if (!circle.authors.has(c.text('id'))) throw new Refusal('用户不存在')
      circle.follows[c.flag('followed') ? 'add' : 'delete'](`${c.buyer.id}/${c.text('id')}`)
    },
  },
  seed(db) {
    const people = authors.map(([name, icon], i) => ({
      id: newId(),
      name,
      followers: 320 + i * 4100,
      avatar: publicUrl(picture({ shape: 'avatar', icons: [icon], tone: tones[i % tones.length] ?? 'wheat' })),
    }))
    // The first author is kept out of the rotation and appears where a card names them outright.
    const [first, ...others] = people
    const photo = (icons: string, i: number) =>
      publicUrl(
        picture({ shape: i % 3 ? 'photo' : 'tall', icons: icons.split(' '), tone: tones[i % tones.length] ?? 'wheat' }),
      )
    const cards: Card[] = []
    // Passing undefined for by brings in the default author. Card 10 gets 12 + 970 % 900 = 82
    // likes.
    const add = (
      channel: string,
      type: Kind,
      i: number,
      look: Record<string, unknown>,
      by = others[i % others.length],
    ) => cards.push({ id: newId(), channel, type, authorId: by?.id ?? '', likes: 12 + ((i * 97) % 900), look })

    for (const [channel, posts] of Object.entries(circlePosts)) {
      for (let i = 0; i < CARDS; i++) {
        const [title, subtitle, icons] = posts[i % posts.length] ?? ['', '', 'bread']
        // Of the square's 25 cards, 2 and 14 become circles, and 5 and 17 become people to follow.
        if (channel === 'square' && i % 12 === 2) {
          const actionText = '加入'
          const avatarGroup = people.slice(0, 4).map(({ avatar }) => avatar)
          const texts = { title: '欧包爱好者', subtitle: '晒炉、换配方、拼原料', badge: '圈子' }
          add(channel, 'circle', i, {
            ...texts,
            actionText,
            avatarGroup,
            membersText: '2860位同行',
            dailyText: '今日36条',
          })
        } else if (channel === 'square' && i % 12 === 5) {
          // Must pick the same author as the default in add, or the card would show one person and
          // link to another.
          const by = others[i % others.length]
          const texts = {
            title: by?.name,
            subtitle: '开店六年，每周分享两款配方',
            badge: '推荐关注',
            actionText: '关注',
          }
          add(channel, 'user', i, { ...texts, coverUrl: by?.avatar, heroText: '烘焙店主理人' })
        } else {
          // three posts of the author whom the demo buyer follows
          const by = i === 3 ? first : undefined
          const visualHeight = HEIGHTS[i % HEIGHTS.length]
          add(
            channel,
            'post',
            i,
            { title, subtitle, coverUrl: photo(icons, i), visualHeight, isVideo: i % 6 === 4 },
            by,
          )
        }
      }
    }
    for (let i = 0; i < CARDS; i++) {
      const [title, price, icons] = circleOffers[i % circleOffers.length] ?? ['', 0, 'bread']
      // Again the default author's index, so seller and author agree.
      const seller = others[i % others.length]?.name ?? ''
      add('resource', 'resource', i, {
        title,
        priceText: `¥${price}`,
        originPriceText: i % 2 ? `¥${price + 30}` : '',
        actionText: '聊一聊',
        sellerName: seller,
        sellerAvatarText: seller.slice(0, 1),
        coverUrl: photo(icons, i),
        visualHeight: 'short',
      })
    }
    const authorsById = new Map(people.map((one) => [one.id, one]))
    // Because of this follow the demo buyer's "following" channel isn't empty from the start.
    db.circle = { authors: authorsById, cards, likes: new Set(), follows: new Set([`${named('demo')}/${first?.id}`]) }
  },
})
