import { buildEnv } from '@/config/buildEnv'
import { kelvWechatMiniapp, opensApps, type MiniProgramLaunch } from '@/host/device'
import { log } from '@/host/log'
import type { CreatePaymentResult } from '../payments'

type LaunchData = Pick<MiniProgramLaunch, 'appId' | 'path' | 'userName' | 'miniProgramType'>

/** Release, test or preview version of the mini program. */
const typeOf = (value: unknown) => ([0, 1, 2] as const).find((type) => String(value) === String(type)) ?? 0

function launchDataOf({ payParams, forwardAppId }: CreatePaymentResult): LaunchData {
  const appId = (buildEnv.wechatOpenPlatformAppId ?? '').trim()
  const path = payParams?.url || payParams?.path
  const userName = forwardAppId || payParams?.forwardAppId || payParams?.miniProgramUserName
  const isValid =
    appId && typeof path === 'string' && path.trim() && typeof userName === 'string' && userName.startsWith('gh_')
  if (!isValid) throw new Error('微信收银台参数无效')
  return { appId, path, userName, miniProgramType: typeOf(payParams?.miniProgramType) }
}

export async function launchWechatCashier(payment: CreatePaymentResult): Promise<void> {
  const data = launchDataOf(payment)
  if (!opensApps({ miniPrograms: true })) throw new Error('当前环境暂不支持微信 App 收银台')
  if (buildEnv.paymentDebug === 'true') log('info', '[Payment][WeChat] 调起小程序参数:', data)
  await new Promise<void>((success, refuse) =>
    kelvWechatMiniapp.launchWechatMiniProgram({
      ...data,
      universalLink: (buildEnv.wechatUniversalLink ?? '').trim(),
      success,
      fail: ({ errMsg }) => refuse(new Error(errMsg || '无法打开微信收银台')),
    }),
  )
}
