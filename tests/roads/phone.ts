import type { Page } from 'playwright'
import type { startSandbox } from '../../sandbox/serve'

/** The browser as a phone. */
export const phoneScreen = {
  viewport: { width: 375, height: 812 },
  deviceScaleFactor: 2,
  hasTouch: true,
  isMobile: true,
  locale: 'zh-CN',
}

export interface Buyer {
  id: string
  phone: string
  token: string
}

/** What the app finds on the phone of a buyer who logged in earlier, and agreed to analytics then. */
export function storedLogin({ id, phone, token }: Buyer) {
  const user = { userId: id, username: `buyer_${id}`, displayName: phone, mobile: phone, phone, userType: 2 }
  const kept = { token, user_info: JSON.stringify(user), last_buyer_id: id, 'analytics:consent_granted': true }
  return Object.entries(kept).map(([name, value]) => ({ name, value: JSON.stringify(value) }))
}

/** "demo" is the buyer with all the seed data, "new" one without any; a phone number logs in with the code of every SMS. */
export async function loggedIn(sandbox: Awaited<ReturnType<typeof startSandbox>>, who: string): Promise<Buyer> {
  if (who === 'new') {
    const made = (await sandbox.control('buyer.create')) as { buyerId: string; phone: string; token: string }
    return { id: made.buyerId, phone: made.phone, token: made.token }
  }
  const phone = who === 'demo' ? '13800138000' : who
  const api = `http://127.0.0.1:${sandbox.port}/api.sandbox.test/apis`
  const post = (path: string, body: object) =>
    fetch(`${api}/${path}`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(body),
    }).then((answer) => answer.json())
  await post('user/sms/code', { mobile: phone, scene: 'BUYER_LOGIN' })
  const { data } = await post('buyer/auth/login', { phone, verifyCode: '123456', clientType: '2' })
  return { id: data.userId, phone, token: data.token }
}

/**
 * A fresh start at an address. The app may just be starting anew by itself, for another buyer say, and be faster; the
 * browser may also take its second wish for this address for an interruption of the first one.
 */
export async function startAt(page: Page, address: string): Promise<void> {
  for (let tries = 1; ; tries++) {
    try {
      await page.goto(address)
      return
    } catch (failure) {
      const isOnItsWay = String(failure).includes(`by another navigation to "${address}"`)
      if (isOnItsWay) return page.waitForURL(address)
      if (tries === 3 || !/ERR_ABORTED|interrupted by another/.test(String(failure))) throw failure
    }
  }
}

/** From the login prompt on. Every code is 123456. */
export async function logIn(page: Page, phone: string): Promise<void> {
  await page.getByRole('checkbox').tap()
  await page.getByRole('button', { name: '手机号登录' }).tap()
  await page.getByPlaceholder('请输入手机号').fill(phone)
  await page.getByText('获取验证码').tap()
  await page.getByText('验证码已发送').waitFor()
  await page.keyboard.type('123456')
  await page.getByRole('button', { name: '登录', exact: true }).tap()
}
