/*
 * Checks that a socket from `openSocket` that never connects still reports its end through
 * `onclose`, once, whoever ends it.
 */
import { expect, test, vi } from 'vitest'
import { openSocket } from './kit'

test('a socket that is refused, or closed while connecting, ends with one close event', async () => {
  expect(() => openSocket('https://im.sandbox.test/')).toThrow()
  const closed = vi.fn()
  for (const closeAtOnce of [false, true]) {
    const socket = openSocket('ws://127.0.0.1:9/')
    expect(() => socket.send(new Uint8Array())).toThrow()
    await new Promise<void>((resolve) => {
      socket.onclose = (event) => {
        closed(event.code)
        resolve()
      }
      if (closeAtOnce) socket.close()
    })
    // Closing again after the end must add no call to the two counted below.
    socket.close()
    expect(socket.readyState).toBe(3)
  }
  expect(closed.mock.calls).toEqual([[1006], [1006]])
})
