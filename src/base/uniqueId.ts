import { now, random } from '@/host/clock'

/** Eight random digits and lower-case letters. Tells ids apart; keeps no secret. */
export function randomDigits(): string {
  return Math.floor(random() * 36 ** 8)
    .toString(36)
    .padStart(8, '0')
}

/** "checkout_m5d0c1xk_0f3k9z2a": the time it was made and a random part. */
export function timedId(prefix: string): string {
  return `${prefix}_${now().toString(36)}_${randomDigits()}`
}
