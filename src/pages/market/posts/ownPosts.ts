import { ref } from 'vue'
import { everyRecord } from '@/base/lists/everyRecord'
import { forgetWithBuyer } from '@/base/login/buyerMemory'
import { resolveContentMediaUrl } from '@/base/media/cdn'
import { sendChange } from '@/base/request/sendChange'
import { fetchMyMarketPosts, updateMarketPost, type MarketPost, type MarketPostForm } from '../market'

/** The buyer's own posts as his list last showed them: editing one needs no other request. */
export const myMarketPostCache = new Map<string, MarketPost>()
forgetWithBuyer(() => myMarketPostCache.clear())

/** Grows with every post that is saved after the buyer has left its form: his list was loaded too early. */
export const savedLate = ref(0)

/** To the last one: only a whole list tells that a post is not there. */
export const listOwnPosts = (): Promise<MarketPost[]> => everyRecord(fetchMyMarketPosts)

export async function findOwnPost(id: string): Promise<MarketPost | undefined> {
  return (await listOwnPosts()).find((post) => post.id === id)
}

const fields = [
  'type',
  'title',
  'description',
  'salePrice',
  'contactPhone',
  'tradeAddress',
  'province',
  'city',
  'district',
  'detailAddress',
] as const
const addressesOf = ({ images }: { images: string[] }) => images.map(resolveContentMediaUrl).join(' ')

/** Whether the server keeps the post as it was sent. */
export const holdsPost = (post: MarketPost, sent: MarketPostForm): boolean =>
  fields.every((field) => post[field] === sent[field]) && addressesOf(post) === addressesOf(sent)

export const changePost = (id: string, post: MarketPostForm): Promise<void> =>
  sendChange({
    of: `market post ${id}`,
    to: JSON.stringify(post),
    send: () => updateMarketPost({ ...post, id }),
    async isDone() {
      const kept = await findOwnPost(id)
      return kept !== undefined && holdsPost(kept, post)
    },
  }).finally(() => myMarketPostCache.delete(id)) // without an answer, too, it may have changed
