/*
 * Opens Alipay by a startapp link, after making sure that the link carries the way back to this
 * app. The link is checked first and the device second, and each refusal is an error with a text
 * for the buyer.
 */
import { openUrl, opensApps } from '@/host/device'
import { systemInfo } from '@/host/system'

const STARTAPP_PREFIX = 'alipays://platformapi/startapp'
const ANDROID_PACKAGE = 'com.eg.android.AlipayGphone'
/** Brings the buyer back to this app. */
const RETURN_SCHEME = 'kelvpay://router/'
const RETURN_PARAMETER = 'thirdPartSchema'

export const isAlipayStartappUrl = (url: string): boolean =>
  url === STARTAPP_PREFIX || url.startsWith(`${STARTAPP_PREFIX}?`)

/**
 * Malformed escapes such as %zz make decodeURIComponent throw. Undefined never equals the return
 * scheme, so such a value is replaced.
 */
function decoded(text: string): string | undefined {
  try {
    return decodeURIComponent(text)
  } catch {
    return undefined
  }
}

export function withReturnScheme(url: string): string {
  const parameter = `${RETURN_PARAMETER}=${encodeURIComponent(RETURN_SCHEME)}`
  const given = /([?&])thirdPartSchema=([^&]*)/i.exec(url)
  if (!given) return `${url}${url.includes('?') ? '&' : '?'}${parameter}`
  const [whole, separator = '', value = ''] = given
  // The separator is put back because the match includes it: a parameter after "?" must stay after
  // "?".
  return decoded(value) === RETURN_SCHEME ? url : url.replace(whole, () => separator + parameter)
}

/**
 * When the system can't be read the device counts as not iOS, and the Android package is passed
 * along.
 */
function isIosDevice(): boolean {
  try {
    return systemInfo().osName === 'ios'
  } catch {
    return false
  }
}

export async function launchAlipayCashier(url: string): Promise<void> {
  if (!isAlipayStartappUrl(url)) throw new Error('支付宝收银台参数无效')
  if (!opensApps()) throw new Error('当前环境不支持 App 支付')
  await openUrl(withReturnScheme(url), isIosDevice() ? {} : { androidPackage: ANDROID_PACKAGE }).catch(() => {
    throw new Error('无法打开支付宝，请确认已安装支付宝')
  })
}
