/*
 * Opens a mini program in WeChat and turns the callbacks of the launch into a promise. The launch
 * data is put together and checked before the device is, so bad parameters are reported first
 * wherever the app runs.
 */
import { buildEnv } from '@/config/buildEnv'
import { kelvWechatMiniapp, opensApps, type MiniProgramLaunch } from '@/host/device'
import { log } from '@/host/log'
import type { CreatePaymentResult } from '../payments'

type LaunchData = Pick<MiniProgramLaunch, 'appId' | 'path' | 'userName' | 'miniProgramType'>

function launchDataOf({ payParams, forwardAppId }: CreatePaymentResult): LaunchData {
  const appId = (buildEnv.wechatOpenPlatformAppId ?? '').trim()
  // With || an empty string also falls through to the next source; the type below uses ??, so that
  // a given 0 or other number is kept.
  const path = payParams.url || payParams.path
  const userName = forwardAppId || payParams.forwardAppId || payParams.miniProgramUserName
  if (!appId || !path.trim() || !userName.startsWith('gh_')) throw new Error('微信收银台参数无效')
  return { appId, path, userName, miniProgramType: payParams.miniProgramType ?? 0 }
}

export async function launchWechatCashier(payment: CreatePaymentResult): Promise<void> {
  const data = launchDataOf(payment)
  if (!opensApps({ miniPrograms: true })) throw new Error('当前环境暂不支持微信 App 收银台')
  if (buildEnv.paymentDebug === 'true') log('info', '[Payment][WeChat] 调起小程序参数:', data)
  // Settles only when the launch calls success or fail.
  await new Promise<void>((success, refuse) =>
    kelvWechatMiniapp.launchWechatMiniProgram({
      ...data,
      universalLink: (buildEnv.wechatUniversalLink ?? '').trim(),
      success,
      fail: ({ errMsg }) => refuse(new Error(errMsg || '无法打开微信收银台')),
    }),
  )
}
