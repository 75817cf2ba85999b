import { after } from '@/host/clock'
import { bridge, httpFetch, type HostHttpRequest } from '@/host/frame/kit'
import { fieldsOf } from '../base/fields'
import { parseLosslessJson, stringifyLosslessJson } from '../base/losslessJson'
import { runtimeConfig } from '../base/runtimeConfig'
import { readChatSession } from '../launch/launch'

/** ms: whoever waits longer thinks that the chat hangs, and everything behind the call does. */
const TIMEOUT = 20_000

export class ChatApiError extends Error {
  override name = 'ChatApiError'
  constructor(
    message: string,
    /** of the HTTP answer; 0 when nothing was sent */
    readonly status: number,
    readonly logId = '',
  ) {
    super(message)
  }
}

type LoginEndListener = (token: string) => void
let unheard: string | undefined
let tellLoginEnd: LoginEndListener = (token) => (unheard = token)

/** Hears of every call whose login the server no longer takes, and which login it was; also of one that came before. */
export function onLoginEnd(listener: LoginEndListener): void {
  tellLoginEnd = listener
  if (unheard !== undefined) listener(unheard)
  unheard = undefined
}

interface SentRequest {
  method: string
  body?: string
  headers: Record<string, string>
}
interface Answer {
  status: number
  text: string
}

type ChatHttpTransport = (url: string, request: SentRequest) => Promise<Answer>

const browserTransport: ChatHttpTransport = async (url, request) => {
  const abort = new AbortController()
  let stopTimer = () => {}
  const late = new Promise<never>((_, reject) => {
    stopTimer = after(TIMEOUT, () => {
      reject(new Error('本地客服网络请求超时'))
      abort.abort()
    })
  })
  const ask = async () => {
    const answer = await httpFetch(url, { ...request, signal: abort.signal })
    return { status: answer.status, text: await answer.text() }
  }
  try {
    return await Promise.race([ask(), late])
  } finally {
    stopTimer()
  }
}

/** On a phone the app sends for the page: no cross-origin rule applies there. */
const hostKitTransport =
  (Request: new () => HostHttpRequest): ChatHttpTransport =>
  (url, { method, body, headers }) =>
    new Promise<Answer>((resolve, reject) => {
      const request = new Request()
      request.timeout = TIMEOUT
      request.onreadystatechange = () => {
        if (request.readyState === 4) resolve({ status: request.status, text: request.responseText ?? '' })
      }
      request.onerror = () => reject(new Error('本地客服网络请求失败'))
      request.ontimeout = () => reject(new Error('本地客服网络请求超时'))
      request.open(method, url)
      for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value)
      request.send(body)
    })

const chatHttpTransport: ChatHttpTransport = (url, request) => {
  const Request = bridge()?.HttpRequest
  return (Request ? hostKitTransport(Request) : browserTransport)(url, request)
}

interface Envelope {
  code?: unknown
  message?: string
  msg?: string
  logId?: unknown
  data?: unknown
}

function readEnvelope(text: string): Envelope {
  return text ? fieldsOf(parseLosslessJson(text)) : {}
}

/** Asks the platform's backend as the buyer whose login the page was opened with; the answer is the envelope's data. */
export async function chatRequest(path: string, o: { method?: 'GET' | 'POST'; body?: unknown } = {}): Promise<unknown> {
  if (!runtimeConfig.apiBaseUrl) throw new ChatApiError('API 地址未配置', 0)
  const session = readChatSession()
  const platform = session?.context.clientPlatform
  if (!session || !platform) throw new ChatApiError('聊天会话已失效', 401)
  const { token } = session

  const { status, text } = await chatHttpTransport(`${runtimeConfig.apiBaseUrl}/${path.replace(/^\/+/, '')}`, {
    method: o.method ?? 'GET',
    body: o.body === undefined ? undefined : stringifyLosslessJson(o.body),
    headers: {
      Accept: 'application/json',
      'Content-Type': 'application/json',
      Authorization: `Bearer ${token}`,
      token,
      'X-Client-Platform': platform,
    },
  })
  if (status === 401) {
    tellLoginEnd(token)
    throw new ChatApiError('登录已失效', status)
  }
  const isAnswered = status >= 200 && status <= 299
  const { code, message, msg, logId, data } = isAnswered ? readEnvelope(text) : readRefusal(text)
  if (!isAnswered || !(code === undefined || ['0', '200'].includes(String(code)))) {
    throw new ChatApiError(message || msg || `请求失败(${status})`, status, String(logId ?? ''))
  }
  return data
}

/** A gateway on the way may refuse with a page of its own. */
function readRefusal(text: string): Envelope {
  try {
    return readEnvelope(text)
  } catch {
    return {}
  }
}
