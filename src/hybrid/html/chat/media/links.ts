import { now, timeSince } from '@/host/clock'
import { httpsMediaUrl, isObjectKey } from '../base/addresses'
import { chatRequest } from '../server/chatRequest'
import { followLogin } from './loginGuard'

/** ms that a temporary link is used; the server gives it a little longer. */
export const LINK_LIVES = 270_000

const previewCache = new Map<string, { url: string; since: number }>()
const login = followLogin(() => previewCache.clear())

/** A link to a private picture. `force` asks for a new one though the last may still open. */
export async function createChatTemporaryMediaUrl(objectKey: string, force = false): Promise<string> {
  const isSameLogin = login.take()
  if (!isObjectKey(objectKey)) throw new Error('媒体对象标识无效')
  const known = previewCache.get(objectKey)
  if (known && !force && timeSince(known.since) < LINK_LIVES) return known.url

  const path = `apis/basic/buyer/files/createTemporaryUrls?imageUrl=${encodeURIComponent(objectKey)}`
  const url = await chatRequest(path, { method: 'POST' })
  if (!isSameLogin()) throw new Error('聊天会话已切换，请重试加载')
  if (!httpsMediaUrl(url)) throw new Error('媒体临时访问地址无效')
  previewCache.set(objectKey, { url, since: now() })
  return url
}
