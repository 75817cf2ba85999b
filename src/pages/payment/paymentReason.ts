export const DEFAULT_PAYMENT_FAIL_TEXT = '支付未完成，请重新支付或稍后再试'

/** A text whose UTF-8 bytes were each taken for a character, as some payment servers send it. */
function repaired(text: string): string {
  const codes = Array.from(text, (character) => character.charCodeAt(0))
  // bytes that begin or continue a Chinese character
  if (!/[\u0080-\u009f\u00c2\u00c3\u00e4-\u00e9]/.test(text) || codes.some((code) => code > 0xff)) return text
  try {
    const decoded = new TextDecoder('utf-8', { fatal: true }).decode(Uint8Array.from(codes))
    return /[\u3400-\u9fff]/.test(decoded) ? decoded : text
  } catch {
    return text
  }
}

/** The failure as the buyer can read it. It may come encoded once more than an address needs, or twice. */
export function decodePaymentReason(reason = '', fallback = ''): string {
  let text = reason.trim()
  try {
    for (let layer = 0; layer < 2 && /%[\da-f]{2}/i.test(text); layer++) text = decodeURIComponent(text).trim()
  } catch {
    return fallback
  }
  text = repaired(text).trim()
  return !text || text.includes('\ufffd') ? fallback : text
}
