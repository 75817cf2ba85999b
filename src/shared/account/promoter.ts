import { readStorage, removeStorage, writeStorage } from '@/base/storage'
import type { LaunchOptions } from '@/host/start'

/** Who brought the buyer to the app: kept from the link that opened it until the next login has reported it. */
const PROMOTER_KEY = 'promoter_user_id'
const LARGEST_ID = '9223372036854775807'

/** Links get encoded again on their way through other apps. */
function decodeRepeated(text: string): string {
  let decoded = text.trim()
  for (let round = 0; round < 2; round++) {
    try {
      decoded = decodeURIComponent(decoded)
    } catch {
      break
    }
  }
  return decoded
}

/** A positive number of 64 bits as text without leading zeros; anything else is no id. */
function normalizePromoterUserId(value: unknown): string | null {
  if (typeof value === 'number' ? !Number.isSafeInteger(value) : typeof value !== 'string') return null
  const digits = /^0*([1-9]\d*)$/.exec(decodeRepeated(String(value)))?.[1] ?? ''
  const isTooLarge = digits.length > LARGEST_ID.length || (digits.length === LARGEST_ID.length && digits > LARGEST_ID)
  return digits && !isTooLarge ? digits : null
}

function extractPromoterFromScene(scene: unknown): string | null {
  if (typeof scene !== 'string') return null
  return normalizePromoterUserId(/(?:^|[?&#])p=([^&#]*)/i.exec(decodeRepeated(scene))?.[1])
}

/** The newest link wins; one without a promoter changes nothing. */
export function capturePromoterFromLaunch(options?: Partial<LaunchOptions>): string | null {
  const promoterUserId =
    normalizePromoterUserId(options?.query?.p) ??
    extractPromoterFromScene(options?.query?.scene) ??
    extractPromoterFromScene(options?.scene)
  if (promoterUserId) writeStorage(PROMOTER_KEY, { promoterUserId })
  return promoterUserId
}

export function readPromoterUserId(): string | null {
  const stored = readStorage<{ promoterUserId?: unknown } | string | number>(PROMOTER_KEY)
  const promoterUserId = normalizePromoterUserId(typeof stored === 'object' ? stored?.promoterUserId : stored)
  if (!promoterUserId) removeStorage(PROMOTER_KEY)
  return promoterUserId
}

/** After the login that reported it. */
export const forgetPromoter = (): void => void removeStorage(PROMOTER_KEY)
