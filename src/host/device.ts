import { Capacitor, registerPlugin } from '@capacitor/core'
import { buildEnv } from '@/config/buildEnv'
import { hideApp, showApp, whileDialog } from './appLife'
import { copyInBrowser } from './copyInBrowser'
import { showDialog } from './dialogs/answer'
import { hostError, reasonOf } from './error'
import { fetchForTap } from './fetchedLater'
import { listenToKeyboard } from './keyboard'
import { scanInBrowser, scanOnPhone } from './scanner'
import { seam } from './seam'
import { hostSettings, servedAddress } from './settings'

const onPhone = Capacitor.isNativePlatform()

async function copyOnPhone(text: string): Promise<void> {
  const { Clipboard } = await import('@capacitor/clipboard')
  await Clipboard.write({ string: text })
}

/** Shows no toast of its own. Safari lets a page copy only within the tap: nothing may be awaited before. */
export const setClipboard = seam('device.setClipboard', async (text: string): Promise<void> => {
  try {
    await (onPhone ? copyOnPhone : copyInBrowser)(text)
  } catch (failure) {
    throw hostError(`setClipboardData:fail ${reasonOf(failure)}`)
  }
})

/** A page's address for others: what the phone's own web view shows opens nowhere else. */
export const sharedAddress = seam(
  'device.sharedAddress',
  (path: string): string => (onPhone ? buildEnv.webOrigin : location.origin) + path,
)

/** Other apps in a browser: a page plays them. To this app it is as if the buyer had left it, until that page closes. */
async function openOutsideApp(call: Record<string, string>): Promise<void> {
  const page = hostSettings().outsideApps
  if (!page) throw hostError('')
  const file = await fetchForTap(() => import('./dialogs/OutsideApp.vue'))
  if (!file) throw hostError('')
  const { answer } = showDialog(file.default, { src: `${page}?${new URLSearchParams(call)}` })
  hideApp()
  void whileDialog(() => answer).then(() => showApp())
}

async function openOnPhone(url: string, androidPackage?: string): Promise<void> {
  const { AppLauncher } = await import('@capacitor/app-launcher')
  const installed =
    androidPackage && Capacitor.getPlatform() === 'android'
      ? (await AppLauncher.canOpenUrl({ url: androidPackage })).value
      : true
  const handedOver = installed && (await AppLauncher.openUrl({ url }).catch(() => undefined))?.completed
  if (!handedOver) throw hostError('')
}

/**
 * Settles at the hand-over to the other app, never at the buyer's return. Rejects when no app opens the address; the
 * text is left to the caller.
 */
export const openUrl = seam(
  'device.openUrl',
  async (url: string, { androidPackage }: { androidPackage?: string } = {}): Promise<void> => {
    if (onPhone) return openOnPhone(url, androidPackage)
    if (/^https?:/i.test(url)) window.open(servedAddress(url), '_blank', 'noopener,noreferrer')
    else await openOutsideApp({ url })
  },
)

/** Whether there are other apps to open, WeChat's mini programs with `miniPrograms`: a plain browser has none. */
export const opensApps = seam('device.opensApps', (o: { miniPrograms?: boolean } = {}): boolean =>
  onPhone ? !o.miniPrograms || Capacitor.isPluginAvailable('KelvWechatMiniapp') : !!hostSettings().outsideApps,
)

export interface MiniProgramLaunch {
  appId: string
  universalLink: string
  userName: string
  path: string
  miniProgramType: 0 | 1 | 2
  success(): void
  fail(failure: { errMsg: string }): void
}

const wechatPlugin = registerPlugin<{
  launchWechatMiniProgram(o: Omit<MiniProgramLaunch, 'success' | 'fail'>): Promise<void>
}>('KelvWechatMiniapp')

export const kelvWechatMiniapp = {
  launchWechatMiniProgram: seam(
    'device.kelvWechatMiniapp.launchWechatMiniProgram',
    ({ success, fail, ...launch }: MiniProgramLaunch): void => {
      const opened = onPhone
        ? wechatPlugin.launchWechatMiniProgram(launch)
        : openOutsideApp({ userName: launch.userName, path: launch.path })
      opened.then(success, (failure) => {
        const reason = reasonOf(failure) // buyers read it, so another language counts as no text
        fail({ errMsg: /\p{Script=Han}/u.test(reason) ? reason : '' })
      })
    },
  ),
}

/**
 * Camera only, QR codes only. A browser takes a photo for it, or a picture file where there is no camera; the text is
 * empty when no code is in it.
 */
export const scanQr = seam('device.scanQr', async (): Promise<{ text: string }> => {
  return { text: await (onPhone ? scanOnPhone : scanInBrowser)() }
})

/** px, 0 for closed; the result ends it. */
export const onKeyboardHeight = seam('device.onKeyboardHeight', listenToKeyboard)
