import { RefusedError } from '@/base/request/request'
import { showFailure } from '@/base/request/showError'
import { UnsupportedSchemaVersionError } from '@/store-decoration/format/errors'

/** What a buyer reads when a shop or its page can't be shown. */
export const DECORATION_USER_MESSAGES = {
  IDENTITY: '店铺暂时无法打开',
  RETRY: '加载失败，请稍后重试',
  UNPUBLISHED: '店铺正在装修中',
  UNSUPPORTED: '该店铺装修版本已不支持',
} as const

/** Reasons that mean: nobody can tell which shop this is, or who looks at it. Trying again doesn't help. */
export const SHOP_IDENTITY_MESSAGES: readonly string[] = [
  '缺少店铺 ID',
  '店铺缺少店铺 ID',
  '店铺 ID 必须为十进制数字',
  '店铺 ID 与请求不一致',
  '买家用户类型无效',
  '买家地址经纬度无效',
]

export interface DecorationUserError {
  userMessage: string
  canRetry: boolean
}

export function toDecorationUserError(error: unknown): DecorationUserError {
  const { IDENTITY, RETRY, UNPUBLISHED, UNSUPPORTED } = DECORATION_USER_MESSAGES
  const final = (userMessage: string) => ({ userMessage, canRetry: false })
  if (error instanceof UnsupportedSchemaVersionError) return final(UNSUPPORTED)
  const reason = error instanceof Error ? error.message.trim() : ''
  if (SHOP_IDENTITY_MESSAGES.includes(reason)) return final(IDENTITY)
  if (reason === UNPUBLISHED || reason === UNSUPPORTED) return final(reason)
  return { userMessage: (error instanceof RefusedError && reason) || RETRY, canRetry: true }
}

export function toastDecorationError(error: unknown): void {
  showFailure(error, toDecorationUserError(error).userMessage)
}
