import { ref } from 'vue'
import { forgetWithBuyer } from '@/base/login/buyerMemory'
import { fetchMyMarketPosts, type MarketPost } from '../market'

/** The buyer's own posts as his list last showed them: editing one needs no other request. */
export const myMarketPostCache = new Map<string, MarketPost>()
forgetWithBuyer(() => myMarketPostCache.clear())

/** Grows with every post that is saved after the buyer has left its form: his list was loaded too early. */
export const savedLate = ref(0)

/** The newest hundred, as the server has them. */
export async function listOwnPosts(): Promise<MarketPost[]> {
  return (await fetchMyMarketPosts({ pageNum: 1, pageSize: 100, count: true })).list
}

export async function findOwnPost(id: string): Promise<MarketPost | undefined> {
  return (await listOwnPosts()).find((post) => post.id === id)
}
