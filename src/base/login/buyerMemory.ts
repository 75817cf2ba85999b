import { callSafely } from '@/host/callSafely'

const forgetters: (() => void)[] = []

/**
 * For modules that hold something of the buyer in memory: what they pass runs when the login ends and when the buyer
 * clears the app's cache.
 */
export function forgetWithBuyer(forget: () => void): void {
  forgetters.push(forget)
}

export function forgetBuyerMemory(): void {
  for (const forget of forgetters) callSafely(forget)
}
