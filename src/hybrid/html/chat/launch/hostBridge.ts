import { after } from '@/host/clock'
import { bridge, historyBack, isBridgeReady, onBridgeReady, setDocumentTitle, type HostBridge } from '@/host/frame/kit'
import { log } from '@/host/log'
import { chatSceneTitles, normalizeChatId, type ChatScene } from '@/shared/chat/chatScenes'
import { httpsMediaUrl, isObjectKey } from '../base/addresses'
import type { ChatLaunchContext } from './launch'

/** The way from this page into the app. Nothing here throws: false means that the app did not take it. */

const HOST_PLATFORMS = ['1', '2', '4', '8']
const BRIDGE_READY_TIMEOUT_MS = 3000

/** Of an order card. It is the chat's own table: 9 is a closed order here. */
const ORDER_STATUS_BY_FULFILL_STATUS = [
  'PENDING_PAY',
  'PENDING_ACCEPT',
  'ACCEPTED',
  'STOCKING',
  'WEIGHING',
  'PENDING_SHIPMENT',
  'PARTIAL_SHIPMENT',
  'SHIPPED',
  'COMPLETED',
  'CLOSED',
]

let waiting: Promise<HostBridge | undefined> | undefined

export function waitForHostBridge(): Promise<HostBridge | undefined> {
  const found = bridge()
  if (found) return Promise.resolve(found)
  waiting ??= new Promise<HostBridge | undefined>((resolve) => {
    const settle = (answer: HostBridge | undefined) => {
      cancel()
      forget()
      waiting = undefined
      resolve(answer)
    }
    const forget = onBridgeReady(() => settle(bridge()))
    const cancel = after(BRIDGE_READY_TIMEOUT_MS, () => settle(isBridgeReady() ? bridge() : undefined))
  })
  return waiting
}

async function onHost(platform: string | undefined, act: (host: HostBridge) => void): Promise<boolean> {
  if (!platform || !HOST_PLATFORMS.includes(platform)) {
    log('warn', '[chat][host-bridge] invalid client platform', platform)
    return false
  }
  const host = await waitForHostBridge()
  if (!host) return false
  try {
    act(host)
    return true
  } catch {
    return false
  }
}

export function navigateToHostPage(
  path: string,
  query: Record<string, string | undefined>,
  platform?: string,
): Promise<boolean> {
  const pairs = Object.entries(query).flatMap(([name, value]) =>
    value === undefined ? [] : `${encodeURIComponent(name)}=${encodeURIComponent(value)}`,
  )
  return onHost(platform, (host) => host.navigateTo({ url: `${path}?${pairs.join('&')}` }))
}

export async function openHostProduct(spuId: unknown, platform?: string): Promise<boolean> {
  const id = normalizeChatId(spuId)
  return id !== '' && navigateToHostPage('/pages/product/detail', { id }, platform)
}

export async function openHostOrder(
  order: { orderId: unknown; subOrderId: unknown; fulfillStatus?: number },
  platform?: string,
): Promise<boolean> {
  const [orderId, subOrderId] = [normalizeChatId(order.orderId), normalizeChatId(order.subOrderId)]
  const orderStatus = ORDER_STATUS_BY_FULFILL_STATUS[order.fulfillStatus ?? -1]
  return (
    orderId !== '' &&
    subOrderId !== '' &&
    navigateToHostPage('/pages/order/detail', { orderId, subOrderId, orderStatus }, platform)
  )
}

export async function openHostAftersale(id: unknown, platform?: string): Promise<boolean> {
  const aftersaleId = normalizeChatId(id)
  return aftersaleId !== '' && navigateToHostPage('/pages/aftersales/detail', { aftersaleId }, platform)
}

/** The app decodes a key once more, so a "%" in it has to begin an escape, and of no control character. */
const isHostObjectKey = (key: string) =>
  isObjectKey(key) && key.length <= 1024 && !/%(?![\da-f]{2})|%[01][\da-f]|%7f/i.test(key)

export async function openHostMedia(
  kind: 'image' | 'video',
  source: string,
  platform?: string,
  sourceType: 'oss' | 'https' = 'oss',
): Promise<boolean> {
  const isShown = sourceType === 'oss' ? isHostObjectKey(source) : httpsMediaUrl(source)
  return isShown && navigateToHostPage('/pages/media/preview', { kind, sourceType, source }, platform)
}

/** Leaves the chat. */
export async function closeHost(platform?: string): Promise<boolean> {
  if (platform && HOST_PLATFORMS.includes(platform)) return onHost(platform, (host) => host.navigateBack({ delta: 1 }))
  historyBack()
  return true
}

/** The app ends the login that the server no longer accepts; the chat can't go on without one. */
export function notifyAuthenticationExpired(platform?: string): void {
  try {
    bridge()?.postMessage({ data: { type: 'auth-expired' } })
  } catch {
    // then the app learns it from its own next request
  }
  void closeHost(platform)
}

/** The mini program draws a bar of its own. */
export const shouldShowChatHeader = (context?: ChatLaunchContext): boolean => context?.clientPlatform !== '1'

export const setHostPageTitle = (title: string): void => setDocumentTitle(title.trim() || '客服')

export function resolveChatPageTitle(
  conversation?: { conversationType: number; title: string },
  scene?: ChatScene,
): string {
  if (!conversation) return scene ? chatSceneTitles[scene] : '客服'
  const { conversationType, title } = conversation
  if (conversationType === 4) return '平台客服'
  return title.trim() || (conversationType === 1 ? '商户客服' : '招聘沟通')
}
