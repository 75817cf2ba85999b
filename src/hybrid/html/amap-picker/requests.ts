import { httpFetch } from '@/host/frame/kit'

const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null

/** The proxy may answer in the platform's envelope or pass on what the map service says. */
export function unwrapResponse(payload: unknown): unknown {
  if (!isRecord(payload) || !isRecord(payload.data)) return payload
  return 'code' in payload || 'success' in payload ? payload.data : payload
}

/** The part of the answer that was asked for. One without it is a refusal, whatever its status: it says of no place. */
export async function requestPart<T>(
  part: string,
  endpoint: string,
  query: Record<string, string | number>,
): Promise<T> {
  if (!endpoint) throw new Error('地图 REST 代理地址未配置')
  const url = new URL(endpoint)
  for (const [name, value] of Object.entries(query)) {
    if (value !== '') url.searchParams.set(name, String(value))
  }
  const headers = { Accept: 'application/json; charset=utf-8' }
  const answer = await httpFetch(url.href, { method: 'GET', headers })
  if (!answer.ok) throw new Error(`REST 请求失败：${answer.status}`)
  // some proxies declare another charset than the one they send
  const told = unwrapResponse(JSON.parse(new TextDecoder().decode(await answer.bytes())))
  if (!isRecord(told) || told.status === '0' || !told[part]) throw new Error('REST 请求被拒绝')
  return told[part] as T
}
