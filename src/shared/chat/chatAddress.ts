import { toText } from '@/base/values'
import { buildEnv } from '@/config/buildEnv'
import { systemInfo } from '@/host/system'
import { normalizeChatId, type ChatScene } from './chatScenes'

/**
 * The address that the chat opens with. It carries the login, so the page that shows the chat accepts only an address
 * that it could have built itself.
 */

type Id = string | undefined
export type ChatLaunchContext =
  | { scene: 'conversation-list' | 'platform-support' }
  | { scene: 'merchant-support'; shopId: Id; spuId?: Id; subOrderId?: Id; aftersaleId?: Id }
  | { scene: 'recruit-direct'; peerBuyerId: Id; jobId?: Id }

export const chatEmbeddedPage = '/hybrid/html/chat/index.html'
export const chatRemoteEntryPath = '/entry'
/** Platforms whose chat is a page of the package. */
const embeddingPlatforms = ['2', '4', '8']
export const chatClientPlatforms: readonly string[] = ['1', ...embeddingPlatforms]
export const chatEntryAllowedKeys = [
  'token',
  'clientPlatform',
  'scene',
  'shopId',
  'spuId',
  'subOrderId',
  'aftersaleId',
  'peerBuyerId',
  'jobId',
] as const
type ChatEntryKey = (typeof chatEntryAllowedKeys)[number]

export function buildChatEntryQuery(context: ChatLaunchContext, token: string, platform: string): string {
  if (!token.trim()) throw new Error('登录凭证缺失')
  if (!chatClientPlatforms.includes(platform)) throw new Error('当前平台暂不支持客服')
  const pairs: [ChatEntryKey, string][] = [
    ['token', token],
    ['clientPlatform', platform],
    ['scene', context.scene],
  ]
  const addId = (key: ChatEntryKey, value: Id, missing = '') => {
    const id = normalizeChatId(value)
    if (id) pairs.push([key, id])
    else if (missing) throw new Error(missing)
  }
  if (context.scene === 'merchant-support') {
    addId('shopId', context.shopId, '店铺信息缺失')
    addId('spuId', context.spuId)
    addId('subOrderId', context.subOrderId)
    addId('aftersaleId', context.aftersaleId)
  } else if (context.scene === 'recruit-direct') {
    addId('peerBuyerId', context.peerBuyerId, '沟通对象信息缺失')
    addId('jobId', context.jobId)
  }
  return pairs.map((pair) => pair.map(encodeURIComponent).join('=')).join('&')
}

export function buildEmbeddedChatUrl(context: ChatLaunchContext, token: string, platform: string): string {
  if (!embeddingPlatforms.includes(platform)) throw new Error('当前平台不支持内嵌客服')
  return `${chatEmbeddedPage}?${buildChatEntryQuery(context, token, platform)}`
}

export const isValidChatPort = (port: string | undefined): boolean =>
  port === undefined || (/^\d{1,5}$/.test(port) && Number(port) >= 1 && Number(port) <= 65535)

export function isValidChatHost(host: string): boolean {
  if (!host || host.length > 253) return false
  const labels = host.split('.')
  if (labels.length === 4 && labels.every((label) => /^\d+$/.test(label))) {
    return labels.every((label) => label.length <= 3 && Number(label) <= 255)
  }
  return labels.every((label) => label.length <= 63 && /^[a-z\d]([a-z\d-]*[a-z\d])?$/i.test(label))
}

/** "https://host" or "https://host:port" of an address; "" when the login must not go there. */
export function normalizeChatOrigin(origin: unknown): string {
  const address = toText(origin).trim().toLowerCase()
  if (/[@\\\s]/.test(address)) return ''
  const [, host = '', port] = /^https:\/\/(\[[^\]]*\]|[^/:?#]*)(?::([^/?#]*))?(?:[/?#]|$)/.exec(address) ?? []
  const isIpv6 = /^\[[\da-f:.]*:[\da-f:.]*\]$/.test(host) && host.split('::').length <= 2
  if (!(isIpv6 || isValidChatHost(host)) || !isValidChatPort(port)) return ''
  return `https://${host}${port === undefined ? '' : `:${port}`}`
}

export function buildRemoteChatUrl(
  context: ChatLaunchContext,
  token: string,
  platform: string,
  origin: unknown = buildEnv.chatPageOrigin,
): string {
  const normalized = normalizeChatOrigin(origin)
  if (!normalized) throw new Error('客服地址未正确配置')
  return `${normalized}${chatRemoteEntryPath}?${buildChatEntryQuery(context, token, platform)}`
}

/** Mini programs show the chat of the web, apps that of their package. */
export function buildChatUrl(context: ChatLaunchContext, token: string, platform: string): string {
  return platform === '1'
    ? buildRemoteChatUrl(context, token, platform)
    : buildEmbeddedChatUrl(context, token, platform)
}

/** Strict: null for an unknown key, one that comes twice, and anything that is no pair. */
export function parseChatEntryQuery(text: string): Map<ChatEntryKey, string> | null {
  const query = new Map<ChatEntryKey, string>()
  try {
    for (const piece of text.split('&')) {
      const end = piece.indexOf('=')
      const name = decodeURIComponent(piece.slice(0, Math.max(end, 0)))
      const key = chatEntryAllowedKeys.find((allowed) => allowed === name)
      if (!key || query.has(key)) return null
      query.set(key, decodeURIComponent(piece.slice(end + 1)))
    }
  } catch {
    return null
  }
  return query
}

function contextOf(query: Map<ChatEntryKey, string>): ChatLaunchContext | undefined {
  const scene = query.get('scene')
  const id = (key: ChatEntryKey) => query.get(key)
  switch (scene) {
    case 'conversation-list':
    case 'platform-support':
      return { scene }
    case 'merchant-support':
      return {
        scene,
        shopId: id('shopId'),
        spuId: id('spuId'),
        subOrderId: id('subOrderId'),
        aftersaleId: id('aftersaleId'),
      }
    case 'recruit-direct':
      return { scene, peerBuyerId: id('peerBuyerId'), jobId: id('jobId') }
  }
  return undefined
}

/** The address to show, built anew from what `src` asks for; undefined when it is not for this login and platform. */
export function resolveChatWebViewUrl(
  src: unknown,
  token: string,
  platform: string,
): { url: string; scene: ChatScene } | undefined {
  const given = toText(src).trim()
  const candidates = [given]
  try {
    candidates.push(decodeURIComponent(given)) // some ways in encode once more
  } catch {
    // then it stands for itself
  }
  for (const candidate of candidates) {
    const [page = '', ...rest] = candidate.split('?')
    const query = parseChatEntryQuery(rest.join('?'))
    const context = query && contextOf(query)
    if (!context || query.get('token') !== token || query.get('clientPlatform') !== platform) continue
    try {
      const url = buildChatUrl(context, token, platform)
      if (url.startsWith(`${page}?`) && !candidate.includes('#')) return { url, scene: context.scene }
    } catch {
      // it lacks what its scene needs
    }
  }
  return undefined
}

/** The chat draws its own bar, so it has to know how much room the phone's takes. */
export function appendSafeAreaTop(url: string): string {
  try {
    const { safeAreaInsets, safeArea, statusBarHeight } = systemInfo()
    const top = [safeAreaInsets?.top, safeArea?.top, statusBarHeight].find(
      (inset) => Number.isFinite(inset) && inset >= 0,
    )
    return top === undefined ? url : `${url}${url.includes('?') ? '&' : '?'}safeAreaTop=${Math.round(top)}`
  } catch {
    return url
  }
}

/** What stands behind "#" no server hears of, nor writes into its log: the login does not leave the phone. */
export const hideChatQuery = (url: string): string => (url.startsWith(chatEmbeddedPage) ? url.replace('?', '#') : url)

export interface AuthExpiredMessage {
  type: 'auth-expired'
}

/** What the chat posts when its server no longer accepts the login. */
export function readAuthExpiredMessage(value: unknown): AuthExpiredMessage | null {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return null
  return 'type' in value && value.type === 'auth-expired' ? { type: 'auth-expired' } : null
}
