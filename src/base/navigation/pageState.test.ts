/*
 * Checks what outlives a page: kept state with its reset, and the refresh gate, whose age moves
 * with the fake timers.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { resetPageStatePrefix, usePageState } from './pageState'
import { createPageRefreshGate, invalidatePageRefresh } from './refreshGate'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

it('outlives its page until it is reset', () => {
  const initial = { ids: ['1'] }
  const first = usePageState('user:test', initial)
  // The registry holds copies, so this push reaches neither the state nor the value that a reset
  // brings back.
  initial.ids.push('2')
  first.value = { ids: [] }
  expect(usePageState('user:test', { ids: ['9'] })).toBe(first)
  resetPageStatePrefix('user:')
  expect(first.value).toEqual({ ids: ['1'] })
  expect(usePageState('user:test', { ids: ['9'] }).value).toEqual({ ids: ['9'] })
})

it('reloads a page when its data is old or was changed elsewhere', () => {
  const gate = createPageRefreshGate('pages/cart/index', 1000)
  expect(gate.shouldRefreshPage()).toBe(true)
  gate.markPageRefreshed()
  vi.advanceTimersByTime(999)
  expect(gate.shouldRefreshPage()).toBe(false)
  // 999 + 1 is the interval itself, which already counts as old.
  vi.advanceTimersByTime(1)
  expect(gate.shouldRefreshPage()).toBe(true)
  gate.markPageRefreshed()
  // Both spellings must lead to one mark.
  invalidatePageRefresh('/pages/cart/index?from=home')
  expect(gate.shouldRefreshPage()).toBe(true)
})
