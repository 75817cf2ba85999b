import { log } from '@/host/log'
import { getItem, keys, removeItem, setItem } from '@/host/storage'

/**
 * What the app keeps on the phone: a text as it is, anything else as its JSON text. A failing storage never stops a
 * caller; what it lost is logged.
 */

/** An id of 19 digits is a JSON number too, but would come back rounded to another id. */
const isLargeInteger = (text: string) => /^-?\d+$/.test(text) && !Number.isSafeInteger(Number(text))

/** A text that can't be JSON is known by its first letter: a failing parse is slow, and some texts are read often. */
const mayBeJson = (text: string) => /^\s*["[{\-\dtfn]/.test(text)

function parse(text: string): unknown {
  if (!mayBeJson(text) || isLargeInteger(text)) return text
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

/** The caller names the type it stored. Nothing stored, null or an empty text gives the fallback. */
export function readStorage<T = unknown>(key: string): T | null
export function readStorage<T>(key: string, fallback: T): T
export function readStorage<T>(key: string, fallback: T | null = null): T | null {
  try {
    const stored = getItem(key)
    if (stored === '') return fallback
    return ((typeof stored === 'string' ? parse(stored) : stored) ?? fallback) as T
  } catch (failure) {
    log('error', `[storage] 读取 ${key} 失败:`, failure)
    return fallback
  }
}

/** An empty text is something too. */
export function isStored(key: string): boolean {
  try {
    return keys().includes(key)
  } catch (failure) {
    log('error', `[storage] 读取 ${key} 失败:`, failure)
    return false
  }
}

type Change = 'write' | 'remove'
let mayChange = (_key: string, _change: Change): boolean => true

/** For the login: what belongs to it is not to be changed by a tab that holds another. */
export function guardStorage(guard: (key: string, change: Change) => boolean): void {
  mayChange = guard
}

/** False when it was not written: what is stored then is older. */
export function writeStorage(key: string, value: unknown): boolean {
  if (!mayChange(key, 'write')) return false
  try {
    setItem(key, typeof value === 'string' ? value : (JSON.stringify(value) ?? ''))
    return true
  } catch (failure) {
    log('error', `[storage] 写入 ${key} 失败:`, failure)
    return false
  }
}

/** False when it is still there. */
export const removeStorage = (key: string): boolean => mayChange(key, 'remove') && clearAway(key)

/** The same past the guard: for a login that begins, and what another buyer has left. */
export function clearAway(key: string): boolean {
  try {
    removeItem(key)
    return true
  } catch (failure) {
    log('error', `[storage] 移除 ${key} 失败:`, failure)
    return false
  }
}
