/*
 * Tests the wait between two SMS codes and the way back after a login, on fake timers and a
 * replaced host. The host counts the requests and notes the pages that are opened. It builds its
 * answer at each request from cooldownSeconds and isRefused, so a test sets these before it asks
 * for a code.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { usePhoneLoginForm } from './usePhoneLoginForm'
import { useReturnAfterLogin } from './useReturnAfterLogin'

let cooldownSeconds: number | undefined
let isRefused: boolean
let requests: number
let opened: string[]
let undo = () => {}

beforeEach(() => {
  vi.useFakeTimers()
  cooldownSeconds = undefined
  isRefused = false
  requests = 0
  opened = []
  // Stands in for both replace and relaunch, so the tests check where the buyer is sent but not by
  // which of the two.
  const open = async ({ url }: { url: string }) => {
    opened.push(url)
    return { opened: true }
  }
  undo = replaceHost({
    storage: memoryStorage(),
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    log: { log: () => {} },
    ui: { toast: () => {} },
    http: {
      async request() {
        requests++
        // The refusal has status code 200 as well; only the code in the body tells them apart.
        const data = isRefused
          ? { code: '500', message: '验证码发送过于频繁' }
          : { code: '0', data: { cooldownSeconds } }
        return { statusCode: 200, data, header: {} }
      },
    },
    pages: { pages: () => [], replace: open, relaunch: open },
  })
  // A fresh store for each test, as a session left from the one before would make the buyer logged
  // in from the start.
  setActivePinia(createPinia())
})
afterEach(() => {
  undo()
  vi.useRealTimers()
})

const logIn = () =>
  useUserStore().setSession({ token: 't', expiresAt: null, userInfo: { userId: '7', userType: 2, username: '' } })

// A fraction is rounded up, 45.2 to 46, so the button never opens too early. Both 0 and a missing
// value give 60 seconds.
test.each([
  [45.2, 46],
  [0, 60],
  [undefined, 60],
])('a cooldown of %s s lets the buyer ask again after %i s', async (cooldown, seconds) => {
  cooldownSeconds = cooldown
  const { result: form, close } = inPage(usePhoneLoginForm)
  form.phone.value = '13800138000'
  // The second call starts before the first has its answer, yet only one request may go out.
  await Promise.all([form.sendSmsCode(), form.sendSmsCode()]) // a double tap
  expect([requests, form.smsButtonText.value, form.canSendSms.value]).toEqual([1, `${seconds}s`, false])
  // For 46 seconds this moves on by 45, which leaves "1s" on the button; the last second then
  // frees it.
  await vi.advanceTimersByTimeAsync((seconds - 1) * 1000)
  expect(form.smsButtonText.value).toBe('1s')
  await vi.advanceTimersByTimeAsync(1000)
  expect([form.smsButtonText.value, form.canSendSms.value]).toEqual(['获取验证码', true])
  close()
})

test('a refused code can be asked for again at once', async () => {
  isRefused = true
  const { result: form } = inPage(usePhoneLoginForm)
  form.phone.value = '13800138000'
  // The refusal comes back as false instead of being thrown, and starts no countdown.
  expect(await form.sendSmsCode()).toBe(false)
  expect(form.canSendSms.value).toBe(true)
})

test('a login leads back a second later, and nowhere once the buyer has left', async () => {
  const query = { redirect: '/pages/user/coupon?tab=2' }
  // Both pages see the same login. One closes at 999 ms, so at 1000 ms the target is opened once
  // and not twice.
  const left = inPage(useReturnAfterLogin, { query })
  const stayed = inPage(useReturnAfterLogin, { query })
  logIn()
  await vi.advanceTimersByTimeAsync(999)
  left.close()
  expect(opened).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect(opened).toEqual(['/pages/user/coupon?tab=2'])
  stayed.close()
})

// Only the first redirect is followed. A login page and an address outside the app both end at the
// home page.
test.each([
  ['/pages/order/list', '/pages/order/list'],
  ['/pages/login/phone', '/pages/home/index'],
  ['https://example.com/', '/pages/home/index'],
])('a login page with the redirect %s sends the logged-in buyer to %s', async (redirect, target) => {
  // Here the login comes before the page opens, so the page has to notice a session that already
  // exists.
  logIn()
  inPage(useReturnAfterLogin, { query: { redirect } })
  await vi.runAllTimersAsync()
  expect(opened).toEqual([target])
})
