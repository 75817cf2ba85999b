import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, reactive } from 'vue'
import { useInlineVideo, type InlineVideoSettings } from './useInlineVideo'

const settings = reactive({} as InlineVideoSettings)
const emit = vi.fn()
let player: ReturnType<typeof useInlineVideo>

beforeEach(() => {
  Object.assign(settings, { src: 'a.mp4', active: true, autoplay: true, muted: true, fullscreen: false })
  emit.mockClear()
  player = effectScope().run(() => useInlineVideo(settings, emit)) as typeof player
})

const report = (type: Parameters<typeof player.handleRenderVideoEvent>[0]['type'], detail = {}, message = '') =>
  player.handleRenderVideoEvent({ type, detail, message })

test('a wish to play or rest is forgotten when the player comes back', async () => {
  expect(player.options.value.requestedPlayback).toBeNull()
  player.operations.pause()
  expect(player.options.value.requestedPlayback).toBe(false)
  settings.active = false
  await nextTick()
  player.operations.play()
  expect(player.options.value.requestedPlayback).toBe(false)
  settings.active = true
  await nextTick()
  expect(player.options.value.requestedPlayback).toBeNull()
})

test('commands are numbered, and only a real position is sought', () => {
  for (const seconds of [-1, NaN, Infinity]) player.operations.seek(seconds)
  expect(player.command.value).toBeUndefined()
  player.operations.seek(0)
  expect(player.command.value).toEqual({ type: 'seek', value: 0, id: 1 })
  player.operations.requestFullscreen()
  expect(player.command.value).toEqual({ type: 'fullscreen', id: 2 })
  expect(emit.mock.calls).toEqual([['fullscreenrequest', { detail: { fullScreen: true } }]])
})

test('what the buyer does with the controls becomes the state, not an event', async () => {
  report('playbackrequest', { playing: false })
  report('mutedrequest', { muted: false })
  expect(player.options.value).toMatchObject({ requestedPlayback: false, muted: false })
  expect(emit).not.toHaveBeenCalled()
})

test('reports become events', () => {
  report('error')
  report('loadedmetadata', { duration: 3 })
  settings.fullscreen = true
  report('fullscreenchange', { fullScreen: false })
  report('fullscreenchange', { fullScreen: true })
  expect(emit.mock.calls).toEqual([
    ['error', '视频加载失败'],
    ['loadedmetadata', { detail: { duration: 3 } }],
    ['fullscreenchange', { detail: { fullScreen: true } }],
  ])
})
