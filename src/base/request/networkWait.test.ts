/*
 * Checks that requests made before the first connection wait for it, whether the phone reports the
 * change or has to be asked. Both tests begin offline with two waiting calls and a fake clock.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'

beforeEach(() => {
  // The module remembers for good that it has seen a connection. Each test needs a fresh copy,
  // which is why the helper imports it, and the host it uses, only after this.
  vi.resetModules()
  vi.useFakeTimers()
})
afterEach(() => vi.useRealTimers())

/** A phone that starts offline; `type` is what it answers when asked. */
async function startOffline() {
  const { replaceHost } = await import('@/host/testing')
  const phone = { type: 'none', change: (_: { isConnected: boolean; networkType: string }) => {} }
  replaceHost({
    network: {
      networkType: async () => ({ networkType: phone.type }),
      onNetworkChange: (fn) => {
        phone.change = fn
        return () => {}
      },
    },
  })
  const { waitForNetwork } = await import('./networkWait')
  let released = 0
  void waitForNetwork().then(() => released++)
  void waitForNetwork().then(() => released++)
  // Time enough for several polls, which all answer "none" and must release nobody.
  await vi.advanceTimersByTimeAsync(5000)
  expect(released).toBe(0)
  return { phone, waitForNetwork, released: () => released }
}

it('releases every waiting request when the phone reports a connection, for good', async () => {
  const { phone, waitForNetwork, released } = await startOffline()
  phone.change({ isConnected: true, networkType: 'wifi' })
  await vi.advanceTimersByTimeAsync(0)
  expect(released()).toBe(2)
  phone.change({ isConnected: false, networkType: 'none' })
  // Offline again, yet this resolves at once. No timer may be left, or the polling would go on
  // after the release.
  await waitForNetwork()
  expect(vi.getTimerCount()).toBe(0)
})

it('finds the connection by asking when the phone reports nothing', async () => {
  const { phone, released } = await startOffline()
  phone.type = '4g'
  // One poll interval is enough, without any report from the phone.
  await vi.advanceTimersByTimeAsync(1000)
  expect(released()).toBe(2)
})
