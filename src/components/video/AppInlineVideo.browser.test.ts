/*
 * Mounts the component with data that is no video and waits until its error event brings a
 * non-empty message. By then the element must be transparent, so whatever lies beneath it shows
 * instead.
 */
import { expect, test, vi } from 'vitest'
import { h } from 'vue'
import { drawn, replaceHost } from '@/host/testing'
import AppInlineVideo from './AppInlineVideo.vue'

test('a video that the engine cannot play says so to its page', async () => {
  const undo = replaceHost({ log: { log() {} } })
  const onError = vi.fn()
  const { frame, remove } = drawn(() =>
    h('div', { style: 'position: relative; height: 200px' }, [
      h(AppInlineVideo, { src: 'data:video/webm,broken', poster: '', forwardRenderEvents: true, onError }),
    ]),
  )
  await vi.waitFor(() => expect(onError).toHaveBeenCalledWith(expect.stringMatching(/./)))
  expect(frame.querySelector('video')?.style.opacity).toBe('0')
  remove()
  undo()
})
