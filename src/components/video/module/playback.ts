import { after } from '@/host/clock'
import type { RenderEnv } from '@/host/render'
import type { RenderVideoOptions } from '../protocol'
import { createSource } from './source'

/** ms until a source that is no longer needed is given back */
const AWAY_DELAY = 5000
const CHANGED_DELAY = 240
const MAX_RETRIES = 4

interface Notices {
  played(): void
  paused(): void
  ended(): void
}

/**
 * Decides from the component's wish, from where the player is and from whether its page shows, if the video plays,
 * rests or gives its source back.
 *
 * `showsFirstFrame`: loads as soon as it is seen, shows the first frame in place of a poster and keeps its source while
 * out of sight.
 */
export function createPlayback(
  env: RenderEnv,
  host: HTMLElement,
  video: HTMLVideoElement,
  showsFirstFrame: boolean,
  notices: Notices,
) {
  const source = createSource(video)
  let options: RenderVideoOptions | undefined
  let isVisible = !env.observe
  let isNear = !env.observe || showsFirstFrame

  let isWanted = false
  /** played to its end: there it stays, until the buyer or the page asks for it again */
  let isFinished = false
  /** plays for a moment, unheard, to draw its first frame */
  let isPriming = false
  let hasResumed = false
  let attempt: Promise<void> | undefined
  let retries = 0
  let cancelRetry: (() => void) | undefined

  const hide = () => void (video.style.opacity = '0')
  const reveal = () => void (video.style.opacity = '1')
  const hasFrame = () => video.readyState >= video.HAVE_CURRENT_DATA

  function clearRetry(): void {
    cancelRetry?.()
    cancelRetry = undefined
    retries = 0
  }

  /** Engines refuse to play for reasons that pass, such as a page that is just coming to the front. */
  function retryAfter(ms: number): void {
    if (cancelRetry || retries >= MAX_RETRIES) return
    retries++
    cancelRetry = after(ms, () => {
      cancelRetry = undefined
      sync()
    })
  }

  function start(): void {
    const mine = (attempt = video.play())
    mine.then(
      () => {
        if (attempt === mine) attempt = undefined
      },
      () => {
        if (attempt !== mine) return
        attempt = undefined
        if (hasFrame()) reveal()
        retryAfter(240 * retries + 120)
      },
    )
  }

  function stop(): void {
    attempt = undefined
    clearRetry()
    video.pause()
  }

  function sync(): void {
    if (!options) return
    const { active, src, pauseWhenOutOfView, unloadWhenInactive } = options
    const isHidden = env.isHidden()
    if (!active || !src || isHidden || !isNear || (pauseWhenOutOfView && !isVisible)) {
      stop()
      hide()
      const isAway = isHidden || !isNear
      if (isAway && unloadWhenInactive && !showsFirstFrame) source.releaseAfter(AWAY_DELAY)
      return
    }
    if (isWanted) isPriming = false // it just plays on
    const isNew = (isWanted || showsFirstFrame) && source.attach(src)
    if (isNew && !showsFirstFrame) hide()
    if (!isWanted) stop()
    if (!isWanted || isFinished) {
      if (hasFrame()) reveal()
    } else if (video.paused && !attempt) {
      start()
    }
  }

  /** Comes back into sight. */
  function resume(): void {
    retries = 0
    sync()
  }

  async function primeFirstFrame(): Promise<void> {
    if (isWanted || isPriming || hasFrame()) return reveal()
    isPriming = video.muted = true
    await video.play().catch(() => {})
    if (!isWanted) {
      if (video.paused) isPriming = false
      else video.pause() // its event ends the priming
      video.currentTime = 0
    }
    video.muted = options?.muted ?? true
    sync()
  }

  const listeners = {
    loadedmetadata() {
      if (showsFirstFrame) void primeFirstFrame()
    },
    loadeddata() {
      reveal()
      sync()
    },
    canplay: sync,
    playing() {
      if (isPriming) return
      isFinished = hasResumed = false
      clearRetry()
      reveal()
      notices.played()
    },
    pause() {
      if (isPriming) {
        isPriming = false
        return
      }
      notices.paused()
      // Engines pause a video that leaves the view, also one that is to go on. In the engine's own full screen, and at
      // the end, a pause is meant.
      const isMeant = !isWanted || video.ended || video.controls || options?.pauseWhenOutOfView
      if (isMeant || hasResumed) return
      hasResumed = true
      retryAfter(0)
    },
    ended() {
      isFinished = true
      notices.ended()
    },
  }
  for (const [name, listener] of Object.entries(listeners)) video.addEventListener(name, listener)

  function pageChanged(): void {
    if (env.isHidden()) sync()
    else resume()
  }

  const stops = [env.on('visibility', pageChanged), env.on('pageshow', pageChanged)]
  const watch = (margin: string | undefined, fn: (isSeen: boolean) => void) => {
    const stopWatching = env.observe?.(host, { thresholds: [0, 0.01], margin }, ({ isIntersecting, ratio }) =>
      fn(isIntersecting && ratio > 0),
    )
    if (stopWatching) stops.push(stopWatching)
  }
  watch(undefined, (isSeen) => {
    const isBack = isSeen && !isVisible
    isVisible = isSeen
    if (isBack) resume()
    else sync()
  })
  if (!showsFirstFrame) {
    watch('300px 0px', (isSeen) => {
      // a full screen is drawn outside of the page that the observer watches
      isNear = isSeen || options?.fullscreen === true
      if (isNear) source.keep()
      sync()
    })
  }

  return {
    source,
    isPlaying: () => !video.paused && !isPriming,
    update(next: RenderVideoOptions): void {
      const before = options
      options = next
      const isNewSource = next.src !== before?.src
      if (isNewSource) source.releaseAfter(CHANGED_DELAY) // unless the new one takes its place before
      if (isNewSource || (next.active && !before?.active)) isFinished = false
      isWanted = next.active && (next.requestedPlayback ?? next.autoplay)
      sync()
    },
    /** The buyer or the page asks, whatever happened before. */
    request(playing: boolean): void {
      isWanted = playing
      isFinished = false
      retries = 0
      sync()
    },
    destroy(): void {
      options = undefined
      stops.forEach((stopWatching) => stopWatching())
      stop()
      source.release()
    },
  }
}
