import { hostError } from './error'
import { seam } from './seam'

/** Shows no toast of its own. */
export const setClipboard = seam('device.setClipboard', async (_text: string): Promise<void> =>
  Promise.reject(hostError('setClipboardData:fail')),
)
/** Settles at the hand-over to the other app, never at the buyer's return. Rejects when no app opens the address. */
export const openUrl = seam('device.openUrl', async (_url: string, _o?: { androidPackage?: string }): Promise<void> =>
  Promise.reject(hostError('')),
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
export const kelvWechatMiniapp = {
  launchWechatMiniProgram: seam('device.kelvWechatMiniapp.launchWechatMiniProgram', (o: MiniProgramLaunch): void =>
    o.fail({ errMsg: '' }),
  ),
}
