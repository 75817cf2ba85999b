/*
 * Runs the content module on a real video element with a fake page around it. The first test
 * follows one element through a failed load, an update without a source and a covered page. The
 * second checks the rule that spans modules: of two videos, only the one started last goes on.
 */
import { expect, test, vi } from 'vitest'
import { fakeRenderEnv } from '@/host/testing'
import { createContentModule, type ContentVideoOptions } from './content'

const OPTIONS: ContentVideoOptions = {
  src: 'data:video/webm,broken',
  poster: '',
  autoplay: false,
  muted: false,
  loop: false,
  controls: true,
  objectFit: 'contain',
}

test('a library video tells of its failure, keeps its source when the next one is missing, and rests on a covered page', async () => {
  const page = fakeRenderEnv()
  const host = document.createElement('div')
  const owner = { callMethod: vi.fn() }
  const { updateVideo } = createContentModule(page.env)
  const update = (options: ContentVideoOptions) => (updateVideo as CallableFunction)(options, undefined, owner, host)

  update(OPTIONS)
  await vi.waitFor(() => expect(owner.callMethod).toHaveBeenCalledWith('handleRenderVideoError', '视频加载失败'))
  // An empty source must not clear the element: the old address stays while the other options are
  // still applied.
  update({ ...OPTIONS, src: '' })
  const video = host.querySelector('video') as HTMLVideoElement
  expect(video.getAttribute('src')).toBe(OPTIONS.src)

  const pause = vi.spyOn(video, 'pause')
  page.hide(true)
  expect(pause).toHaveBeenCalledOnce()
})

test('a library video that is started lets the one before rest', () => {
  // Two separate modules, each with its own page, so the only thing they share is the variable at
  // the top of content.ts.
  const [first, second] = [0, 1].map(() => {
    const host = document.createElement('div')
    const { updateVideo } = createContentModule(fakeRenderEnv().env)
    ;(updateVideo as CallableFunction)(OPTIONS, undefined, { callMethod: vi.fn() }, host)
    const video = host.querySelector('video') as HTMLVideoElement
    return { video, pause: vi.spyOn(video, 'pause') }
  })
  first?.video.dispatchEvent(new Event('play'))
  second?.video.dispatchEvent(new Event('play'))
  // Starting the second pauses the first once; the second is never told to pause.
  expect([first?.pause.mock.calls.length, second?.pause.mock.calls.length]).toEqual([1, 0])
})
