/*
 * Keeps the reactive state that the controls draw, and turns taps and drags into seeks, actions
 * and visibility. The video element stays the source of truth: refresh copies from it, so it has
 * to run after whatever changes the video. At most one hide timer is pending, because hide and
 * hideSoon cancel the old one first and show goes through hideSoon.
 */
import { shallowReactive } from 'vue'
import { after, now, timeSince } from '@/host/clock'
import type { RenderEnv } from '@/host/render'
import { touchPoint } from '@/host/system'
import type { RenderVideoOptions } from '../protocol'
import { finite } from './element'

const HIDE_DELAY = 3000
const TAP_AFTER_DRAG = 400
const FULLSCREEN_BOTTOM = 32

export interface ControlActions {
  /** px from the lower edge to the buttons */
  bottom: number
  isPlaying(): boolean
  togglePlayback(): void
  toggleMuted(): void
  toggleFullscreen(): void
}

export type VideoControlsModel = ReturnType<typeof createControlsModel>

export function createControlsModel(
  env: RenderEnv,
  host: HTMLElement,
  video: HTMLVideoElement,
  actions: ControlActions,
) {
  const state = shallowReactive({
    options: undefined as RenderVideoOptions | undefined,
    isEnabled: false,
    isVisible: true,
    isDragging: false,
    isPlaying: false,
    isMuted: true,
    position: 0,
    duration: 0,
    /** px from the host's edges to the picture's, and from there up to the buttons */
    side: 0,
    below: 0,
    bottom: actions.bottom,
  })
  let cancelHide: (() => void) | undefined
  let dragEndedAt = 0

  function hide(): void {
    cancelHide?.()
    state.isVisible = false
  }

  /** They leave only a video that plays. */
  function hideSoon(): void {
    cancelHide?.()
    // Without a timer the controls stay until the next call, so a pause or a held finger keeps
    // them on screen.
    cancelHide = state.isEnabled && actions.isPlaying() && !state.isDragging ? after(HIDE_DELAY, hide) : undefined
  }

  function show(): void {
    state.isVisible = true
    hideSoon()
  }

  function refresh(): void {
    state.isPlaying = actions.isPlaying()
    state.isMuted = video.muted
    state.position = finite(video.currentTime)
    state.duration = finite(video.duration)
  }

  function update(options: RenderVideoOptions, before: RenderVideoOptions | undefined): void {
    const wasEnabled = state.isEnabled
    state.options = options
    state.isEnabled = options.controls && options.active
    refresh()
    const isOtherStage = before !== undefined && options.fullscreen !== before.fullscreen
    // a player that comes back goes on by itself, or waits for its play button
    const isBack = before?.active === false && options.active
    // The order matters: a change to or from full screen hides them even if the same update
    // enables them or brings a new source.
    if (isOtherStage || (isBack && state.isPlaying)) hide()
    else if (!wasEnabled || options.src !== before?.src) show()
    else hideSoon()
  }

  /** In full screen the controls keep to the picture, which rarely has the screen's proportions. */
  function placeAlongPicture(): void {
    const { videoWidth, videoHeight } = video
    const { width, height } = env.box(host)
    const isFullscreen = state.options?.fullscreen === true
    // A 1600 x 900 video in a 400 x 800 host gets the scale min(0.25, 0.89) = 0.25, so its picture
    // is 400 x 225: side is 0 and below is (800 - 225) / 2 = 287.5.
    const scale = isFullscreen && videoWidth && videoHeight ? Math.min(width / videoWidth, height / videoHeight) : 0
    state.side = scale ? (width - videoWidth * scale) / 2 : 0
    state.below = scale ? (height - videoHeight * scale) / 2 : 0
    state.bottom = isFullscreen ? FULLSCREEN_BOTTOM : actions.bottom
  }

  function seekTo(event: Event): void {
    const bar = env.box(event.currentTarget as Element)
    const point = touchPoint(event)
    // A duration of 0 means that the length is not known yet, as finite turns NaN into 0.
    if (!point || !state.duration || !bar.width) return
    // At 150 px along a 300 px bar, a video of 60 s goes to 30 s; a finger beyond either end gives
    // 0 or the full duration.
    video.currentTime = state.duration * Math.min(1, Math.max(0, (point.x - bar.left) / bar.width))
    refresh()
  }

  function endDrag(): void {
    state.isDragging = false
    show()
  }

  return {
    state,
    hide,
    hideSoon,
    show,
    refresh,
    update,
    placeAlongPicture,
    toggle(): void {
      if (state.isVisible) hide()
      else show()
    },
    pressPlay(): void {
      actions.togglePlayback()
      show()
    },
    pressMute(): void {
      actions.toggleMuted()
      show()
    },
    pressFullscreen(): void {
      hide()
      actions.toggleFullscreen()
    },
    tapProgress(event: Event): void {
      if (timeSince(dragEndedAt) < TAP_AFTER_DRAG) return // engines deliver a tap after a drag
      seekTo(event)
      show()
    },
    startDrag(event: Event): void {
      state.isDragging = true
      // isDragging is already set here, so show starts no hide timer under the finger.
      show()
      seekTo(event)
    },
    drag(event: Event): void {
      if (state.isDragging) seekTo(event)
    },
    finishDrag(event: Event): void {
      if (!state.isDragging) return
      seekTo(event)
      // Starts the span in which tapProgress ignores taps: one after 399 ms is dropped, one after
      // 400 ms counts.
      dragEndedAt = now()
      endDrag()
    },
    cancelDrag: endDrag,
  }
}
