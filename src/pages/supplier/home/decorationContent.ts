import { ASSET_GROUPS } from '@/base/media/assets'
import { withCdnDomains } from '@/base/media/qiniuDomains'
import { after } from '@/host/clock'
import { DECORATION_PAGE_TYPE, getDecorationContent } from '@/shared/shop/shops'
import { parseShopId } from '../shell/shopIdentity'

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** A header without a picture of its own gets the app's. Anything that can't be read stays as it is. */
export function withDefaultBackground(text: string): string {
  let document: unknown
  try {
    document = JSON.parse(text)
  } catch {
    return text
  }
  const header = isRecord(document) ? document.storeHeader : undefined
  const property = isRecord(header) ? header.property : undefined
  if (!isRecord(property)) return text
  const { backgroundImage } = property
  if (typeof backgroundImage === 'string' && backgroundImage.trim()) return text
  property.backgroundImage = ASSET_GROUPS.supplier.homeBackground
  return JSON.stringify(document)
}

async function request(shopId: string): Promise<string> {
  const text: unknown = await withCdnDomains(getDecorationContent({ shopId, pageType: DECORATION_PAGE_TYPE }))
  if (typeof text !== 'string') throw new Error('店铺装修接口未返回 content 文本')
  return withDefaultBackground(text)
}

/** ms that an answer nobody took is kept */
const KEPT_FOR = 10_000
const asked = new Map<string, Promise<string>>()

/** Sends for the content while the shop's record is still on its way; the next `fetchDecorationContent` takes it. */
export function askForContent(shopId: string): void {
  const answer = request(shopId)
  answer.catch(() => {}) // whoever takes it hears of it
  asked.set(shopId, answer)
  after(KEPT_FOR, () => asked.get(shopId) === answer && asked.delete(shopId))
}

export async function fetchDecorationContent(value: string): Promise<string> {
  const shopId = parseShopId(value)
  const answer = asked.get(shopId)
  asked.delete(shopId)
  return answer ?? request(shopId)
}
