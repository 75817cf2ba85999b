import { ref } from 'vue'
import { everyRecord } from '@/base/lists/everyRecord'
import { forgetWithBuyer } from '@/base/login/buyerMemory'
import { resolveContentMediaUrl } from '@/base/media/cdn'
import { quiet, type RequestOptions } from '@/base/request/request'
import { sendChange } from '@/base/request/sendChange'
import { fetchMyMarketPosts, updateMarketPost, type MarketPost, type MarketPostForm } from '../market'

/** The buyer's own posts as his list last showed them: editing one needs no other request. */
export const myMarketPostCache = new Map<string, MarketPost>()
forgetWithBuyer(() => myMarketPostCache.clear())

/** Grows with every post that is saved after the buyer has left its form: his list was loaded too early. */
export const savedLate = ref(0)

/** To the last one: only a whole list tells that a post is not there. */
const listPosts = (options: RequestOptions): Promise<MarketPost[]> =>
  everyRecord((query) => fetchMyMarketPosts(query, options))
export const listOwnPosts = (): Promise<MarketPost[]> => listPosts(quiet)

export async function findOwnPost(id: string, options: RequestOptions = quiet): Promise<MarketPost | undefined> {
  return (await listPosts(options)).find((post) => post.id === id)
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

/** `read` puts what is wanted upon the post as it is now. */
export const changePost = (id: string, wanted: MarketPostForm, read = async () => wanted): Promise<void> =>
  sendChange({
    of: `market post ${id}`,
    to: JSON.stringify(wanted),
    read,
    send: (body) => updateMarketPost({ ...body, id }),
    async isDone(body = wanted) {
      const kept = await findOwnPost(id)
      return kept !== undefined && holdsPost(kept, body)
    },
  }).finally(() => myMarketPostCache.delete(id)) // without an answer, too, it may have changed
