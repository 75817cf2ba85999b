import { isInApp, pageAddress, replaceAddress, tabStorage } from '@/host/frame/kit'
import { chatSceneTitles, normalizeChatId, type ChatScene } from '@/shared/chat/chatScenes'
import { CHAT_SESSION_STORAGE_KEY } from '@/shared/chat/chatSession'

/** What the app asks of this page, kept in the tab so that a reload finds it again. */

export interface ChatLaunchContext {
  scene: ChatScene
  clientPlatform: string
  /** "merchant-support": the shop, and what the buyer may want to show it */
  shopId?: string
  spuId?: string
  subOrderId?: string
  aftersaleId?: string
  /** "recruit-direct": who offers the job */
  peerBuyerId?: string
  jobId?: string
}

const SCENES = Object.keys(chatSceneTitles) as ChatScene[]
const PLATFORMS = ['1', '2', '4', '8']

/** Highest inset that a phone can mean, in px. */
const MAX_SAFE_TOP = 200

export function parseContext(query: URLSearchParams): ChatLaunchContext {
  const scene = SCENES.find((one) => one === query.get('scene'))
  const clientPlatform = PLATFORMS.find((one) => one === query.get('clientPlatform'))
  if (!scene || !clientPlatform) throw new Error('入口参数不合法')

  const context: ChatLaunchContext = { scene, clientPlatform }
  const take = (name: 'shopId' | 'spuId' | 'subOrderId' | 'aftersaleId' | 'peerBuyerId' | 'jobId', missing = '') => {
    const id = normalizeChatId(query.get(name))
    if (id) context[name] = id
    else if (missing) throw new Error(missing)
  }
  if (scene === 'merchant-support') {
    take('shopId', '店铺参数缺失')
    take('spuId')
    take('subOrderId')
    take('aftersaleId')
  } else if (scene === 'recruit-direct') {
    take('peerBuyerId', '沟通对象参数缺失')
    take('jobId')
  }
  return context
}

/** Without a sensible value the page keeps the inset that the system tells it. */
export function applyHostSafeAreaTop(query: URLSearchParams): void {
  const text = query.get('safeAreaTop')?.trim()
  const top = text ? Number(text) : NaN
  if (top >= 0 && top <= MAX_SAFE_TOP) {
    document.documentElement.style.setProperty('--chat-safe-area-top', `${Math.round(top)}px`)
  }
}

const isLaunch = (query: URLSearchParams) => query.has('token') || query.has('scene')

/**
 * The login and what to open, from the page's address or, after a reload, from the tab. Only inside the app: a link could
 * bring a stranger's login, and he would read what the buyer writes.
 */
export function bootstrapChatSession(address = pageAddress()): { token: string; context: ChatLaunchContext } {
  if (!isInApp()) throw new Error('入口参数不合法')
  // behind "#" the app's login stays out of every server's log
  const hidden = new URLSearchParams(address.hash.slice(1))
  const query = isLaunch(hidden) ? hidden : address.query
  if (!isLaunch(query)) return restoreChatSession(address.query)

  applyHostSafeAreaTop(query)
  const token = query.get('token')?.trim()
  if (!token) throw new Error('登录凭证缺失')
  const context = parseContext(query)
  tabStorage.set(CHAT_SESSION_STORAGE_KEY.token, token)
  tabStorage.set(CHAT_SESSION_STORAGE_KEY.context, JSON.stringify(context))

  const top = query.get('safeAreaTop') ?? ''
  const kept = /^\d{1,3}$/.test(top) ? `?safeAreaTop=${top}` : ''
  replaceAddress(address.path + kept + (query === hidden ? '' : address.hash))
  return { token, context }
}

function restoreChatSession(query: URLSearchParams) {
  const session = readChatSession()
  if (!session) throw new Error('聊天会话已失效')
  const context = parseContext(new URLSearchParams(session.context))
  applyHostSafeAreaTop(query)
  return { token: session.token, context }
}

export interface ChatSession {
  token: string
  context: Record<string, string>
}

export function readChatSession(): ChatSession | undefined {
  const token = tabStorage.get(CHAT_SESSION_STORAGE_KEY.token)?.trim()
  const context = tabStorage.get(CHAT_SESSION_STORAGE_KEY.context)
  return token && context ? { token, context: JSON.parse(context) } : undefined
}
