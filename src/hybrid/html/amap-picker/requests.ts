import { httpFetch } from '@/host/frame/kit'

const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null

/** The proxy may answer in the platform's envelope or pass on what the map service says. */
export function unwrapResponse(payload: unknown): unknown {
  if (!isRecord(payload) || !isRecord(payload.data)) return payload
  return 'code' in payload || 'success' in payload ? payload.data : payload
}

export async function requestJson<T>(endpoint: string, query: Record<string, string | number>): Promise<T> {
  if (!endpoint) throw new Error('地图 REST 代理地址未配置')
  const url = new URL(endpoint)
  for (const [name, value] of Object.entries(query)) {
    if (value !== '') url.searchParams.set(name, String(value))
  }
  const headers = { Accept: 'application/json; charset=utf-8' }
  const answer = await httpFetch(url.href, { method: 'GET', headers })
  if (!answer.ok) throw new Error(`REST 请求失败：${answer.status}`)
  // some proxies declare another charset than the one they send
  return unwrapResponse(JSON.parse(new TextDecoder().decode(await answer.bytes()))) as T
}
