/*
 * Tests the media preview with a fake host: loading and retrying a temporary link, an invalid
 * source, full screen, and the ways to leave. Each test calls open(), which swaps the host, hands
 * the query to the page's load handler and catches the back handler for pressBack.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { uploadApi } from '@/base/media/upload'
import { replaceHost } from '@/host/testing'
import { useMediaPreview } from './useMediaPreview'

const link = vi.spyOn(uploadApi, 'createBuyerTemporaryImageUrl')
const pause = vi.fn()
const back = vi.fn(async () => {})
let pressBack: () => boolean | void
/**
 * Does nothing until open() replaces it, so the clean-up can run even if a test fails earlier.
 */
let undo = () => {}
beforeEach(() => void vi.clearAllMocks())
afterEach(() => undo())

function open(query: Record<string, string>) {
  undo = replaceHost({
    log: { log() {} },
    pages: {
      back,
      // Runs the handler at once, so the query has been read by the time open() returns.
      onPageLoad: (fn) => fn(query),
      onPageShow() {},
      onPageHide() {},
      onPageUnload() {},
      onSystemBack: (fn) => (pressBack = fn),
    },
  })
  return useMediaPreview(ref({ pause }))
}

test('a private object shows with its temporary link, and retrying asks for a new one', async () => {
  // The answers are used up in order: the first load fails and the retry gets the link.
  link.mockRejectedValueOnce(new Error('offline')).mockResolvedValueOnce('https://oss.test/a.mp4?Signature=s')
  const preview = open({ kind: 'video', sourceType: 'oss', source: 'chat/a.mp4' })
  // Checked before anything is awaited, while the link is still on its way.
  expect(preview.status.value?.title).toBe('媒体加载中…')
  await vi.waitFor(() => expect(preview.status.value?.title).toBe('媒体加载失败'))
  preview.retry()
  await vi.waitFor(() => expect(preview.status.value).toBeUndefined())
  expect(preview.source.value?.url).toBe('https://oss.test/a.mp4?Signature=s')
})

test('an invalid source says so', () => {
  expect(open({ kind: 'video', sourceType: 'https', source: 'http://a.test' }).status.value?.title).toBe('媒体地址无效')
})

test('the full-screen button opens full screen and leaves it', () => {
  const { isFullscreen, followFullscreen } = open({
    kind: 'video',
    sourceType: 'https',
    source: 'https://a.test/a.mp4',
  })
  const states = [true, false].map((fullScreen) => {
    followFullscreen({ detail: { fullScreen } })
    return isFullscreen.value
  })
  expect(states).toEqual([true, false])
})

test('the back press leaves full screen first, and the page closes once', async () => {
  const preview = open({ kind: 'video', sourceType: 'https', source: 'https://a.test/a.mp4' })
  preview.isFullscreen.value = true
  // True means the press was used to leave full screen; the second finds it already left and
  // returns false, leaving the press to the system.
  expect([pressBack(), pressBack()]).toEqual([true, false])
  // The first leave() fails to go back and must not block later ones. The two at once then share a
  // single call, which makes two in all.
  back.mockRejectedValueOnce(new Error('first page'))
  await preview.leave()
  await Promise.all([preview.leave(), preview.leave()])
  expect(back).toHaveBeenCalledTimes(2)
})
