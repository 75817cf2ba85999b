import type { CheckoutPreview } from './checkout'

export const hasUnavailableCheckoutParts = (preview: CheckoutPreview): boolean =>
  !preview.available || preview.groups.some((group) => !group.available) || preview.unavailableItems.length > 0

/** Two texts that differ only in blanks and separators say the same. */
const comparable = (text: string) =>
  text
    .replace(/[\r\n]+/g, ';')
    .replaceAll('；', ';')
    .replace(/\s/g, '')

/** Why it can't be checked out, one reason a line. The server repeats reasons, also as parts of longer ones. */
export function mergeCheckoutUnavailableMessage(preview: CheckoutPreview): string {
  const reasons = [
    ...preview.groups.filter((group) => !group.available).flatMap((group) => group.unavailableReasons),
    ...preview.unavailableItems.map((item) => item.unavailableReason),
    preview.fulfillmentMessage,
  ]
  let kept: { text: string; key: string }[] = []
  for (const text of reasons) {
    const key = comparable(text)
    if (!key) continue
    kept = kept.filter((other) => !key.includes(other.key))
    if (!kept.some((other) => other.key.includes(key))) kept.push({ text, key })
  }
  return kept.map(({ text }) => text).join('\n') || '部分商品暂不可结算，请调整后重试'
}
