/**
 * Drops properties whose key names a secret or a person, and measures the size of an event. The
 * key alone decides, compared in a plain form with a fixed list. Objects and arrays are walked to
 * any depth and built anew, so the caller's own stay unchanged.
 */
export type EventProperties = Record<string, unknown>

export const SENSITIVE_PROPERTY_KEYS = [
  'token',
  'refresh_token',
  'Authorization',
  'password',
  'phone',
  'mobile',
  'id_card',
  'pay_sign',
  '验证码',
  '手机号原文',
  '身份证号',
  '详细地址',
  '精确经纬度',
  '支付凭证',
  'paySign',
  'nonceStr',
  'package',
  'orderInfo',
  '微信支付原始参数',
  '支付宝支付原始参数',
  '物流单号',
  '营业执照图片',
  '上传签名 URL',
  '用户评价原文',
  '头像 URL',
  '收货人姓名',
  '图片上传临时签名',
  '私有 bucket token',
]

/**
 * Lower case comes first, so that "URL" is caught too: "头像 URL" becomes "头像".
 */
const plainForm = (key: string) =>
  key
    .toLowerCase()
    .replace(/[\s_-]/g, '')
    .replaceAll('url', '')

let sensitiveForms: string[] | undefined

export function isSensitive(key: string): boolean {
  sensitiveForms ??= SENSITIVE_PROPERTY_KEYS.map(plainForm)
  const form = plainForm(key)
  // Part of a key is enough. A list entry must never reduce to an empty text, as "url" would,
  // because every key contains that.
  return sensitiveForms.some((sensitive) => form.includes(sensitive))
}

const isRecord = (value: unknown): value is EventProperties => typeof value === 'object' && value !== null

function sanitizeValue(value: unknown): unknown {
  // Arrays go first: `isRecord` accepts them too and would turn them into objects with index keys.
  if (Array.isArray(value)) return value.map(sanitizeValue)
  return isRecord(value) ? sanitizeProperties(value) : value
}

/** Without sensitive keys, at any depth, and without absent values. */
export function sanitizeProperties(properties: EventProperties): EventProperties {
  return Object.fromEntries(
    Object.entries(properties)
      .filter(([key, value]) => value !== undefined && !isSensitive(key))
      .map(([key, value]) => [key, sanitizeValue(value)]),
  )
}

export function isEventSizeValid(event: object, maxBytes: number): boolean {
  // Counts UTF-8 bytes, not characters; a Chinese character usually takes three.
  return new TextEncoder().encode(JSON.stringify(event)).length <= maxBytes
}
