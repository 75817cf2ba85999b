/*
 * Covers the settings page's cache clearing, size texts and logout, and the closing of an account.
 * The storage test swaps in a memory store with one key that refuses to go; the account tests
 * steer the backend's answers between normal, lost and login gone. What counts throughout is the
 * state left behind: which keys remain, whether the session is still valid and which message came
 * last.
 */
import { expect, test } from 'vitest'
import { isSessionValid } from '@/base/login/session'
import { keyedPaginationState } from '@/base/lists/paginationState'
import { usePageState } from '@/base/navigation/pageState'
import { loginGone, lost, useBackend } from '@/base/request/testing'
import { readStorage, writeStorage } from '@/base/storage'
import { LAST_BUYER_KEY, SELECTED_LEDGER_BOOK_KEY } from '@/base/storageKeys'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { clearAppCache } from './appCache'
import { blockerMessage, useAccountCancellation } from './useAccountCancellation'
import { formatStorageSize, useSettings } from './useSettings'

const { backend, countOf } = useBackend()

// The input is in KB: 0.5 × 1024 gives 512 B, and 1536 / 1024 gives 1.50 MB. NaN and negative
// sizes fall back to 0 B.
test.each([
  [0, '0 B'],
  [0.5, '512 B'],
  [1, '1.00 KB'],
  [1536, '1.50 MB'],
  [NaN, '0 B'],
  [-1, '0 B'],
])('%d KB are shown as %s', (kilobytes, text) => expect(formatStorageSize(kilobytes)).toBe(text))

test('a cleared cache keeps the login, its drafts and open payments, and forgets what lists held even when a key stays', () => {
  // The keys are written out here instead of being taken from PRESERVED_STORAGE_KEYS, so dropping
  // one of them from that list, or renaming it, makes this test fail.
  const login = ['token', 'token_expires_at', 'user_info', 'last_buyer_id', 'open_forms']
  const chosen = ['search_history', 'current_address', 'location', 'market_vip_status']
  const analytics = ['login_id', 'user_properties', 'consent_granted', 'anonymous_id'].map((key) => `analytics:${key}`)
  const unanswered = ['pending_payment', 'order_submissions', 'aftersale_applications']
  const kept = [...login, ...chosen, ...analytics, ...unanswered]
  const others = ['qiniu_domains', 'promoter_user_id', 'stuck']
  const storage = memoryStorage(Object.fromEntries([...kept, ...others].map((key) => [key, 'x'])))
  const { removeItem } = storage
  const undo = replaceHost({
    storage: {
      ...storage,
      removeItem(key) {
        if (key === 'stuck') throw new Error('blocked')
        removeItem(key)
      },
    },
  })
  const state = usePageState('home:list', 'empty')
  state.value = 'filled'
  const list = keyedPaginationState<number>('shop')
  list.list.value = [1]

  expect(clearAppCache).toThrow('部分缓存清除失败: stuck')
  expect([...storage.content.keys()]).toEqual([...kept, 'stuck'])
  // Page state and lists are reset although clearAppCache has thrown, because that happens in its
  // finally block.
  expect([state.value, list.list.value]).toEqual(['empty', []])
  undo()
})

// The texts follow the order of the reasons table, not of the codes: ORDER stands second but is
// named first. AFTER_SALE_REFUND matches two patterns, so two codes give three reasons.
test.each([
  [['unfinished_order'], '当前暂不能注销：仍有未完成订单。'],
  [['AFTER_SALE_REFUND', 'ORDER'], '当前暂不能注销：仍有未完成订单、仍有进行中的售后、仍有支付或退款处理中事项。'],
  [[], '当前账号暂不满足注销条件，请先完成未处理事项后再试。'],
])('%j: %s', (blockers, text) => expect(blockerMessage(blockers)).toBe(text))

const openCancellation = async () => {
  const { result } = inPage(useAccountCancellation)
  await expect.poll(() => result.isChecking.value).toBe(false)
  return result
}

test('only the number 1 lets an account be closed', async () => {
  // The string '1' must not pass for the number, and blockers may be null.
  backend.answers.check = () => ({ cancellable: '1', blockers: null })
  const { isEligible, canSendCode } = await openCancellation()
  expect([isEligible.value, canSendCode.value]).toEqual([false, false])
})

test('nobody is told that an account is closed when only its login has ended', async () => {
  backend.answers.check = () => ({ cancellable: 1, blockers: [] })
  backend.answers.confirm = lost
  const { smsCode, sendCode, confirm, canConfirm } = await openCancellation()
  smsCode.value = '12345a'
  await sendCode()
  // sendCode has run by now, so the letter in the code is what keeps confirm locked.
  expect(canConfirm.value).toBe(false)
  smsCode.value = '123456'
  await confirm()
  // The closing got no answer, but the eligibility check still finds the login alive. The buyer
  // therefore stays logged in and may try again.
  expect([backend.toasts.at(-1), isSessionValid()]).toEqual(['网络连接失败，请检查网络', true])

  // The second try meets an ended login. As the first one went unanswered, the account may or may
  // not be closed, so the message calls the result unknown and the session ends.
  backend.answers.confirm = backend.answers.check = loginGone
  await confirm()
  expect([countOf('/confirm'), backend.toasts.at(-1), isSessionValid()]).toEqual([
    2,
    '注销结果未知，请重新登录查看',
    false,
  ])
})

test('a logout leaves nothing for a return, also when the login had ended already', async () => {
  const { result } = inPage(useSettings)
  writeStorage(SELECTED_LEDGER_BOOK_KEY, '5')
  backend.answers.logout = loginGone
  await result.handleLogout()
  // The filter names the keys that still hold something, so an empty array means both are gone.
  expect([SELECTED_LEDGER_BOOK_KEY, LAST_BUYER_KEY].filter((key) => readStorage(key))).toEqual([])
  expect(backend.toasts).not.toContain('已退出登录')
})
