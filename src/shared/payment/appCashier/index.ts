import type { CreatePaymentResult } from '../payments'
import { launchAlipayCashier } from './alipay'
import { launchWechatCashier } from './wechat'

export type AppCashierProvider = 'ALIPAY_MINI_PROGRAM' | 'WECHAT_MINI_PROGRAM'

/** Opens the other app that takes the money. Fails with a text for the buyer; the payment itself is asked for later. */
export async function launchAppCashier(provider: AppCashierProvider, payment: CreatePaymentResult): Promise<void> {
  if (provider === 'ALIPAY_MINI_PROGRAM') return launchAlipayCashier(payment.payParams.url)
  if (provider === 'WECHAT_MINI_PROGRAM') return launchWechatCashier(payment)
  throw new Error('不支持的 App 收银台渠道')
}
