/*
 * Draws the picture component in a browser, moves the clock on until a second link has been asked
 * for, and watches the DOM meanwhile for a state without an img.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { h } from 'vue'
import { drawn } from '@/host/testing'
import { connectSandbox } from '../../../../../sandbox/browser/testing'
import { answered, fakePage } from '../testing'
import ChatImage from './ChatImage.vue'

let asked = 0
let restore = () => {}
beforeEach(async () => {
  await connectSandbox()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // The number goes up with each request, so "link=2" in the src shows that a second link was
  // fetched and put to use.
  const link = () => `https://cdn.sandbox.test/picture/photo/cream/bread.svg?link=${++asked}`
  restore = fakePage({ httpFetch: async () => answered(JSON.stringify({ data: link() })) }).restore
})
afterEach(() => {
  restore()
  vi.useRealTimers()
})

test('a private picture stays in sight while its next link is on the way', async () => {
  const picture = { objectKey: 'a/b.png', name: '', mediaType: 'image/png', size: 1, width: 3, height: 4, preview: '' }
  const payload = { kind: 'oss-image', provider: 'ali-oss', ...picture } as const
  const { frame, remove } = drawn(() => h(ChatImage, { payload }))
  const shown = () => frame.querySelector('img')
  await vi.waitFor(() => expect(shown()?.naturalWidth).toBeGreaterThan(0))

  // Filled only when a change leaves the frame without an img. Watching starts after the first
  // load, as a missing img before it would count too.
  const gone: string[] = []
  const observer = new MutationObserver(() => shown() ?? gone.push(frame.innerText))
  observer.observe(frame, { childList: true, subtree: true })
  vi.advanceTimersByTime(270_000)
  await vi.waitFor(() => expect(shown()?.src).toContain('link=2'))
  expect(gone).toEqual([])
  observer.disconnect()
  remove()
})
