/*
 * Checks both cashiers through launchAppCashier, and the rewriting of Alipay links directly.
 * Devices are replaced per test, so no app is opened, and failures are compared by the text that
 * the buyer would read.
 */
import { afterEach, expect, test } from 'vitest'
import { replaceHost } from '@/host/testing'
import { readCreatedPayment } from '../payments'
import { launchAppCashier } from '.'
import { isAlipayStartappUrl, withReturnScheme } from './alipay'

let undo = () => {}
afterEach(() => undo())

const start = 'alipays://platformapi/startapp'
const back = 'thirdPartSchema=kelvpay%3A%2F%2Frouter%2F'

// Each row is a link and what it becomes. A return address that is already right stays untouched,
// encoded or not; one with another value is replaced in place, even when its name is in capitals
// and its value can't be decoded.
test.each([
  [start, `${start}?${back}`],
  [`${start}?appId=1`, `${start}?appId=1&${back}`],
  [`${start}?a=1&${back}&b=2`, `${start}?a=1&${back}&b=2`],
  [`${start}?thirdPartSchema=kelvpay://router/`, `${start}?thirdPartSchema=kelvpay://router/`],
  [`${start}?THIRDPARTSCHEMA=other%zz&b=2`, `${start}?${back}&b=2`],
])('%s brings the buyer back', (url, opened) => {
  expect([isAlipayStartappUrl(url), withReturnScheme(url)]).toEqual([true, opened])
})

/**
 * These parameters have to be valid: they are checked before the device, and would otherwise fail
 * with another text.
 */
const mini = { payParams: { path: 'pay', forwardAppId: 'gh_1' } }
test.each([
  ['ALIPAY_MINI_PROGRAM', { payParams: { url: start } }, '当前环境不支持 App 支付'],
  ['WECHAT_MINI_PROGRAM', mini, '当前环境暂不支持微信 App 收银台'],
] as const)('%s says where there is no such app', async (provider, payment, text) => {
  undo = replaceHost({ device: { opensApps: () => false } })
  await expect(launchAppCashier(provider, readCreatedPayment(payment))).rejects.toThrow(text)
})

test('an Alipay that does not open is reported, not waited for', async () => {
  const launch = (url?: string) => launchAppCashier('ALIPAY_MINI_PROGRAM', readCreatedPayment({ payParams: { url } }))
  // The error of openUrl has no text, so what the buyer reads must come from launchAlipayCashier.
  undo = replaceHost({ device: { opensApps: () => true, openUrl: () => Promise.reject(new Error('')) } })
  await expect(launch(start)).rejects.toThrow('无法打开支付宝，请确认已安装支付宝')
  // The prefix must be the whole link or be followed by "?", so "startappx" is refused before
  // anything is opened.
  await expect(launch(`${start}x`)).rejects.toThrow('支付宝收银台参数无效')
  await expect(launch()).rejects.toThrow('支付宝收银台参数无效')
})

test('WeChat opens the mini program that the server names, and nothing else', async () => {
  const opened: object[] = []
  undo = replaceHost({
    device: {
      opensApps: () => true,
      kelvWechatMiniapp: {
        launchWechatMiniProgram({ success, fail, ...launch }) {
          opened.push(launch)
          if (launch.path === 'refused') fail({ errMsg: '' })
          else success()
        },
      },
    },
  })
  const launch = (payment: object) => launchAppCashier('WECHAT_MINI_PROGRAM', readCreatedPayment(payment))
  await launch({ payParams: { path: 'pay', forwardAppId: 'gh_1', miniProgramType: 3 } })
  // launchDataOf fills in 0 only for a missing type, so the 3 has to be dropped earlier, when the
  // payment is read.
  expect(opened).toMatchObject([{ path: 'pay', userName: 'gh_1', miniProgramType: 0, appId: 'wx0000000000000001' }])
  // The outer forwardAppId is wx1, which lacks the gh_ that a user name must start with.
  await expect(launch({ forwardAppId: 'wx1', payParams: { path: 'pay' } })).rejects.toThrow('微信收银台参数无效')
  // An empty errMsg gives way to the fixed text.
  await expect(launch({ forwardAppId: 'gh_1', payParams: { path: 'refused' } })).rejects.toThrow('无法打开微信收银台')
})
