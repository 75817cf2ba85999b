/*
 * Checks when a tab page shows its back arrow and where the arrow leads. Each test may put a
 * switch entry into storage, lets the page consume it as on a show, and then looks at the arrow or
 * follows it. Clock, storage and page calls are replaced for each test and put back afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { memoryStorage, replaceHost } from '@/host/testing'
import { useTabBarBack } from './useTabBarBack'

const cart = '/pages/cart/index'
const opened = { opened: true }
/**
 * Shared by the tests and not emptied between them; they rely on consumeTabBarEntry removing the
 * entry.
 */
const storage = memoryStorage()
const replace = vi.fn(async () => opened)
const relaunch = vi.fn(async () => opened)
const back = vi.fn(async () => {})

let undo = () => {}
beforeEach(() => {
  vi.clearAllMocks()
  const page = { route: '', fullPath: '', query: {}, title: '' }
  // With the clock at 1,000,000 the entry below is 100,000 ms old and counts, while one from
  // 700,000 has reached the limit of 300,000 and doesn't.
  undo = replaceHost({
    storage,
    clock: { now: () => 1_000_000 },
    pages: { replace, relaunch, back, pages: () => [page, page] },
  })
})
afterEach(() => undo())

const entry = {
  path: cart,
  source: 'programmatic',
  backUrl: '/pages/order/list',
  backType: 'redirectTo',
  timestamp: 900_000,
}

test.each([
  ['a switch by a page', entry, true],
  ['a switch by the tab bar', { ...entry, source: 'tabbar' }, false],
  ['an old switch', { ...entry, timestamp: 700_000 }, false],
  ['a switch to another tab', { ...entry, path: '/pages/user/index' }, false],
])('%s', (_, stored, arrow) => {
  storage.setItem('tab_bar_entry', JSON.stringify(stored))
  const { showBack, consumeTabBarEntry } = useTabBarBack(cart)
  consumeTabBarEntry()
  expect(showBack.value).toBe(arrow)
  // The entry is gone even where it was refused, so it can't bring up an arrow later.
  expect([...storage.content]).toEqual([['last_tab_bar_path', cart]])
})

test('the arrow opens the page that was replaced, in a new app if need be', async () => {
  storage.setItem('tab_bar_entry', JSON.stringify(entry))
  const { consumeTabBarEntry, handleTabBarBack } = useTabBarBack(cart)
  consumeTabBarEntry()
  replace.mockRejectedValueOnce(new Error('redirectTo:fail'))
  await handleTabBarBack()
  expect(relaunch).toHaveBeenCalledWith({ url: '/pages/order/list' })
})

test('a page that may go back does so without a switch', async () => {
  const { showBack, consumeTabBarEntry, handleTabBarBack } = useTabBarBack(cart, true)
  consumeTabBarEntry()
  await handleTabBarBack()
  expect([showBack.value, back.mock.calls.length]).toEqual([true, 1])
})
