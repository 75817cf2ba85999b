/*
 * Grows a list at both ends and compares the blocks by identity, so an equal copy would not count
 * as kept.
 */
import { expect, it } from 'vitest'
import type { ChatMessage } from '../messages/message'
import { messageBlocks } from './messageBlocks'

const messages = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, i) => ({ messageId: String(from + i) }) as ChatMessage)

it('leaves the stretches of a conversation alone that older and newer messages do not touch', () => {
  const cut = messageBlocks()
  const known = messages(100, 200)
  const before = cut(known)
  const all = [...messages(30, 100), ...known, ...messages(200, 210)]
  const after = cut(all)
  expect(after.flatMap((block) => block.messages)).toEqual(all)
  const kept = after.filter((block) => before.includes(block))
  // 100 to 199 give blocks of 40, 40 and 20. With 70 older and 10 newer messages the first two
  // stay, and the third grows to 30.
  expect([before.length, kept.length, new Set(after.map(({ key }) => key)).size]).toEqual([3, 2, after.length])
})
