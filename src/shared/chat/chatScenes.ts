import { toText } from '@/base/values'

/** What the app and the chat page both know of a chat. */

export type ChatScene = 'conversation-list' | 'merchant-support' | 'recruit-direct' | 'platform-support'

export const chatSceneTitles: Record<ChatScene, string> = {
  'conversation-list': '消息通知',
  'merchant-support': '商户客服',
  'recruit-direct': '招聘沟通',
  'platform-support': '平台客服',
}

/** A positive number without leading zeros, as text; "" for anything else. */
export function normalizeChatId(value: unknown): string {
  const id = toText(value).trim()
  return /^[1-9]\d*$/.test(id) ? id : ''
}
