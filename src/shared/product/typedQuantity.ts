import { toPlainNumber } from '@/base/validation'

/**
 * A quantity while it is typed. Its point stays in the field, for without it "1.5" would become 15; what stands before
 * it counts.
 */
export function readTypedQuantity(typed: string): { text: string; quantity?: number } {
  const [, whole = '', rest = ''] = /^[^\d.]*(\d*)(\.\d*)?/.exec(toPlainNumber(typed)) ?? []
  return { text: whole + rest, quantity: whole ? Number(whole) : undefined }
}
