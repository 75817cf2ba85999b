import { sameAccount, sameLogin } from '@/base/lateAnswers'
import { handleSessionExpired, watchLoginPrompt } from '@/base/login/authCoordinator'
import { AuthRequiredError } from '@/base/login/authError'
import { clearSession } from '@/base/login/clearSession'
import { followOtherTabs } from '@/base/login/otherTabs'
import { getSessionProblem, readSession } from '@/base/login/session'
import { CLIENT_PLATFORM_HEADER } from '@/config/firstQuestions'
import type { HostError } from '@/host/error'
import { request, type HttpRequest } from '@/host/http'
import { log } from '@/host/log'
import { toast } from '@/host/ui'
import { DroppedError } from './droppedError'
import { waitForNetwork } from './networkWait'
import { requestConfig } from './requestConfig'
import { hearServerTime } from './serverTime'

export interface RequestOptions {
  /** applied over the default "Content-Type" */
  header?: Record<string, string>
  /** ms */
  timeout?: number
  /** false: the caller shows the failure itself */
  needToast?: boolean
  /** false: never send the login, and never take the answer for its end */
  needAuth?: boolean
  /** false: an answer that the login has ended only rejects; the caller knows what it means */
  promptsLogin?: boolean
  /** true: a visitor may ask too, so an answer to a request without login never asks for one */
  optionalAuth?: boolean
  /** true: visitors read the same, so a refused login is left out and the question repeated; `optionalAuth` implies it */
  forEverybody?: boolean
  /** true: don't wait until the phone was online for the first time */
  skipNetworkWait?: boolean
}

/** The caller shows the failure. */
export const quiet = { needToast: false } satisfies RequestOptions
/**
 * The buyer has tapped and can't go on before the answer: he won't wait a minute for one that never comes. For requests
 * that may be sent again, since the server may have acted; and quiet.
 */
export const awaited = { needToast: false, timeout: 15_000 } satisfies RequestOptions
/** The same for everybody, so no login goes along; and quiet. */
export const anonymous = { needAuth: false, needToast: false } satisfies RequestOptions
/** Visitors may ask too, a buyer's answer may hold more; and quiet. */
export const optionalLogin = { optionalAuth: true, needToast: false } satisfies RequestOptions
/** Visitors read the same; and quiet. */
export const readByAll = { forEverybody: true, needToast: false } satisfies RequestOptions

export interface ApiRequest extends RequestOptions {
  /** below the backend's base address, or absolute */
  url: string
  method?: HttpRequest['method']
  data?: unknown
  /** What it reads for one buyer reaches nobody else. A change hears its answer whoever is here, or it is made twice. */
  isReading?: boolean
}

/** What an answer is judged by, taken when its request leaves. */
interface RequestContext {
  isAnonymousRequest: boolean
  /** the login it carried, "" without one */
  token: string
  /** the buyer has answered a login prompt meanwhile, and is not asked again for this request */
  wasPrompted(): boolean
}

/** The server's own answer never came (a 5xx is none, whatever it says), so nobody knows whether it has acted. */
export class UnansweredError extends Error {}

/** The answer was lost, and the server's records could not be read either. It may be done: no page calls it a failure. */
export class UnknownEndError extends UnansweredError {
  constructor() {
    super('没有收到结果，请检查网络后查看')
  }
}
/** The line is fine: the server itself is in trouble. */
export class ServerFaultError extends UnansweredError {}

/** The server has answered, and says in its own words why it won't. */
export class RefusedError extends Error {}

const ANONYMOUS_AUTH_PATHS = ['apis/buyer/auth', 'apis/user/sms/code']
const SUCCESS_CODES = ['0', '200']
const LOGIN_GONE_CODE = '1002'
const NETWORK_FAILURE = '网络连接失败，请检查网络'

const isAbsolute = (url: string) => /^https?:\/\//i.test(url)
const originOf = (url: string) => /^https?:\/\/[^/?#]+/i.exec(url)?.[0]?.toLowerCase()

const isBackendUrl = (url: string) => !isAbsolute(url) || originOf(url) === originOf(requestConfig.baseURL)

/** Logging in needs no login; logging out does. */
function isAnonymousAuthPath(url: string): boolean {
  const [path = ''] = url.slice(originOf(url)?.length ?? 0).split(/[?#]/)
  const relative = path.replace(/^\/+/, '')
  if (relative.endsWith('/logout')) return false
  return ANONYMOUS_AUTH_PATHS.some((anonymous) => relative === anonymous || relative.startsWith(`${anonymous}/`))
}

function toFullUrl(url: string): string {
  if (isAbsolute(url)) return url
  const base = requestConfig.baseURL.replace(/\/+$/, '')
  const path = url.replace(/^\/+/, '')
  return path ? `${base}/${path}` : base
}

export const withClientPlatformHeader = (header: Record<string, string> = {}): Record<string, string> => ({
  ...header,
  [CLIENT_PLATFORM_HEADER]: requestConfig.clientPlatform,
})

/** The login to send with a request, "" without a valid one. One that has run out is cleared here. */
export function getRequestToken(): string {
  const { token } = readSession()
  if (!token) return ''
  const problem = getSessionProblem()
  if (!problem) return token
  clearSession(problem)
  return ''
}

export function safeGetRequestToken(): string {
  try {
    return getRequestToken()
  } catch (failure) {
    log('error', '[request] 读取 token 失败:', failure)
    return ''
  }
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** The server's own words about a failure, "" when it has none. */
export function envelopeMessage(body: unknown): string {
  if (!isRecord(body)) return ''
  const text = body.message || body.msg
  return typeof text === 'string' ? text : ''
}

export function showRequestToast(text: string): void {
  toast({ title: text || '请求失败', duration: 2000 })
}

function fail(text: string, needToast: boolean, Failure: new (text: string) => Error = Error): never {
  if (needToast) showRequestToast(text)
  throw new Failure(text)
}

/** Who comes back to an ended login asks again, as after any answer that says so. */
const notForWhoIsHere = () => (readSession().token ? new DroppedError() : new AuthRequiredError('server-expired'))

export async function sendRequest(o: ApiRequest): Promise<unknown> {
  const { method = 'GET', needToast = true, isReading = method === 'GET' } = o
  const isBackendRequest = isBackendUrl(o.url)
  const neverSendsLogin = !isBackendRequest || o.needAuth === false || isAnonymousAuthPath(o.url)

  // a question has no body to name the type of, and a browser would need the map service's leave to name one
  const hasType = isBackendRequest || method !== 'GET'
  let header: Record<string, string> = { ...(hasType && { 'Content-Type': 'application/json' }), ...o.header }
  if (isBackendRequest) header = withClientPlatformHeader(header)
  const token = neverSendsLogin ? '' : getRequestToken()
  if (token) Object.assign(header, { Authorization: `Bearer ${token}`, token })
  const context: RequestContext = {
    isAnonymousRequest: neverSendsLogin || (o.optionalAuth === true && !token),
    token,
    wasPrompted: o.promptsLogin === false ? () => true : watchLoginPrompt(),
  }

  const url = toFullUrl(o.url)
  const isSameLogin = sameLogin()
  const isSameAccount = sameAccount()
  const isForAnother = () => isReading && token !== '' && !o.forEverybody && !isSameAccount()
  const sending = request({ url, method, data: o.data, header, timeout: o.timeout ?? requestConfig.timeout })
  const answer = await sending.catch(({ errMsg = '', errno, code }: HostError) => {
    if (isForAnother()) throw notForWhoIsHere()
    log('warn', '[request] 请求失败:', { method, url: url.split(/[?#]/)[0], errMsg, errno, code })
    if (needToast) showRequestToast(NETWORK_FAILURE)
    throw Object.assign(new UnansweredError(NETWORK_FAILURE), { errMsg, errno, code })
  })
  if (isBackendRequest) hearServerTime(answer.header.date)
  if (isForAnother()) {
    if (o.optionalAuth) return sendRequest(o)
    throw notForWhoIsHere()
  }
  if (!context.isAnonymousRequest && isLoginGone(answer.statusCode, answer.data)) {
    followOtherTabs()
    const renewed = token && isSameLogin() && readSession().token !== token
    if (renewed) return sendRequest(o) // the server refused the old token, and did nothing else
    if (token && (o.optionalAuth || o.forEverybody)) {
      tellLoginGone(context)
      return sendRequest({ ...o, needAuth: false })
    }
  }
  return handleResponse(answer.statusCode, answer.data, needToast, context)
}

/** From something on the way, such as a gateway under maintenance, and with any status. */
const isWebPage = (body: unknown) => typeof body === 'string' && /^\s*</.test(body)

const codeOf = (body: unknown) => (isRecord(body) && 'code' in body ? String(body.code) : undefined)

const isLoginGone = (status: number, body: unknown) => status === 401 || codeOf(body) === LOGIN_GONE_CODE

function tellLoginGone({ token, wasPrompted }: RequestContext): void {
  if (!wasPrompted()) void handleSessionExpired(token !== '', token)
}

function handleResponse(status: number, body: unknown, needToast: boolean, context: RequestContext): unknown {
  const code = codeOf(body)
  if (!context.isAnonymousRequest && isLoginGone(status, body)) {
    tellLoginGone(context)
    throw new AuthRequiredError(context.token ? 'server-expired' : 'missing')
  }
  if (status < 200 || status > 299) {
    const text = envelopeMessage(body)
    fail(text || `网络异常(${status})`, needToast, status >= 500 ? ServerFaultError : text ? RefusedError : Error)
  }
  if (isWebPage(body)) fail(NETWORK_FAILURE, needToast, UnansweredError)
  if (code === undefined) return body
  if (!SUCCESS_CODES.includes(code)) {
    const text = envelopeMessage(body)
    fail(text || '请求失败', needToast, text ? RefusedError : Error)
  }
  return (body as { data?: unknown }).data
}

export async function requestAfterNetwork(o: ApiRequest): Promise<unknown> {
  if (!o.skipNetworkWait) await waitForNetwork()
  return sendRequest(o)
}

/** The caller names the record that the endpoint answers with. */
const call =
  (method: HttpRequest['method'], isReading?: boolean) =>
  <T = unknown>(url: string, data?: unknown, options: RequestOptions = {}): Promise<T> =>
    requestAfterNetwork({ ...options, url, method, data, isReading }) as Promise<T>

/** Every call of the backend. It answers with the envelope's data or fails with a text the buyer can read. */
export const httpClient = {
  get: call('GET'),
  /** what is read with a POST */
  query: call('POST', true),
  post: call('POST'),
  put: call('PUT'),
  delete: call('DELETE'),
}
