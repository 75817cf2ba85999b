/*
 * Checks that a logged text begins with the place of its call; moving the calls within this file
 * changes the expected places.
 */
import { expect, test, vi } from 'vitest'
import { log } from './log'

test('a line says where it comes from', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  log('warn', '[request] 请求失败:', 'lost')
  log(
    'warn', // also when the call takes several lines
    '[request] 请求失败:',
  )
  expect(warn.mock.calls).toEqual([
    ['host/log.test.ts:6 [request] 请求失败:', 'lost'],
    ['host/log.test.ts:7 [request] 请求失败:'],
  ])
})
