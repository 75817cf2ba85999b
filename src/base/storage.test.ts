/*
 * Checks the storage helpers on replaced hosts: texts and values go through an in-memory store and
 * back, and then reads, writes and removals all throw. Each test leaves its restore function in
 * `undo`, which runs after it.
 */
import { afterEach, expect, it, test } from 'vitest'
import { memoryStorage, replaceHost } from '@/host/testing'
import { readStorage, removeStorage, writeStorage } from './storage'

let undo = () => {}
afterEach(() => undo())

// The text '12' is stored just as the number 12 would be, so it comes back as a number. An empty
// text gives the default fallback, null.
test.each<[written: unknown, read: unknown]>([
  ['eyJh.eyJl.c2ln', 'eyJh.eyJl.c2ln'],
  ['true', true],
  [{ ids: ['1', 2] }, { ids: ['1', 2] }],
  [0, 0],
  ['', null],
  ['12', 12],
  ['1957386421957386421', '1957386421957386421'], // a number would come back as …6500, another record
  ['9007199254740991', 9007199254740991],
  ['9007199254740992', '9007199254740992'],
])('%j comes back as %j', (written, read) => {
  undo = replaceHost({ storage: memoryStorage() })
  writeStorage('key', written)
  expect(readStorage('key')).toEqual(read)
})

it('logs a failing storage and goes on', () => {
  const lines: string[] = []
  const broken = () => {
    throw new Error('blocked')
  }
  undo = replaceHost({
    storage: { getItem: broken, setItem: broken, removeItem: broken },
    log: { log: (_level, text) => void lines.push(text) },
  })
  expect(readStorage('a', 'fallback')).toBe('fallback')
  writeStorage('b', 1)
  removeStorage('c')
  expect(lines).toEqual(['[storage] 读取 a 失败:', '[storage] 写入 b 失败:', '[storage] 移除 c 失败:'])
})
