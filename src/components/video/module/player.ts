/*
 * Joins a video element, its playback and its controls, and is the one place that talks to the
 * component. Options come in through update and go to the look, to playback and to the controls,
 * in that order. Events of the element come back through playback's notices or the listeners here,
 * refresh the controls and leave through report. The latest options and owner are shared by all of
 * these, so a report is judged by the options of the moment it is sent.
 */
import { reasonOf } from '@/host/error'
import { log } from '@/host/log'
import type { RenderEnv, RenderOwner } from '@/host/render'
import type { RenderVideoEvent, RenderVideoOptions, VideoCommand } from '../protocol'
import { createControls } from './controls'
import { createVideoElement, finite, fitOf, LOAD_FAILURE } from './element'
import { createPlayback } from './playback'

export interface PlayerVariant {
  showsFirstFrame: boolean
  /** px from the lower edge to the control buttons */
  controlsBottom: number
}

/** What iPhones offer in place of the standard request. */
interface VendorVideo extends HTMLVideoElement {
  webkitEnterFullscreen?(): void
}

/** One video element inside `host` with its controls. It does what the component wishes and reports what happens. */
export function createPlayer(env: RenderEnv, variant: PlayerVariant, host: HTMLElement) {
  const video: VendorVideo = createVideoElement(env.document)
  let options: RenderVideoOptions | undefined
  let owner: RenderOwner | undefined
  let isNativeFullscreen = false

  function report(type: RenderVideoEvent['type'], detail: RenderVideoEvent['detail'] = {}, message = ''): void {
    // With forwardRenderEvents off, full screen changes can still pass by their own option, and
    // types that end in "request" pass whenever the app's controls are on, because the component
    // has to answer them.
    const isForwarded =
      options?.forwardRenderEvents ||
      (type === 'fullscreenchange' && options?.forwardFullscreenEvents) ||
      (type.endsWith('request') && options?.controls)
    if (!isForwarded || !options?.active) return
    try {
      owner?.callMethod('handleRenderVideoEvent', { type, message, detail } satisfies RenderVideoEvent)
    } catch {
      owner = undefined // until the next options
    }
  }

  // The notices use controls, which is created only after this. That works because they run from
  // events of the video, not while createPlayback sets itself up.
  const playback = createPlayback(env, host, video, variant.showsFirstFrame, {
    played() {
      controls.refresh()
      controls.hideSoon()
      report('play')
    },
    paused() {
      controls.refresh()
      controls.show()
      report('pause')
    },
    ended() {
      controls.refresh()
      controls.show()
      report('ended')
    },
  })

  const controls = createControls(env, host, video, {
    bottom: variant.controlsBottom,
    isPlaying: playback.isPlaying,
    togglePlayback() {
      const playing = !playback.isPlaying()
      // The wish is reported and carried out at once, without waiting for new options. Full screen
      // differs: it is only reported, and changes when the component sends options with fullscreen
      // set.
      report('playbackrequest', { playing })
      playback.request(playing)
    },
    toggleMuted() {
      video.muted = !video.muted
      report('mutedrequest', { muted: video.muted })
    },
    toggleFullscreen: () => report('fullscreenrequest', { fullScreen: !options?.fullscreen }),
  })

  /** Whatever of the look depends on options or on the engine's own full screen. */
  function present(): void {
    if (!options) return
    const { controls: hasControls, nativeFullscreenOnTap, requestedPlayback, fullscreen, objectFit } = options
    const isBlackStage = isNativeFullscreen || fullscreen
    // Without touches, host and video let them through to what lies beneath, so the click listener
    // below gets none of them.
    const takesTouches = hasControls || (nativeFullscreenOnTap && requestedPlayback === true)
    // Playback reads this flag too: while the engine's controls are on, it takes a pause as meant
    // and does not undo it.
    video.controls = isNativeFullscreen
    video.style.objectFit = isBlackStage ? 'contain' : fitOf(objectFit, 'cover')
    for (const { style } of [host, video]) {
      style.background = isBlackStage ? '#000' : 'transparent'
      style.pointerEvents = takesTouches ? 'auto' : 'none'
    }
    controls.measure()
  }

  async function openNativeFullscreen(): Promise<void> {
    // The flag is set by the full screen events and not here, so a request that fails leaves it as
    // it was.
    if (isNativeFullscreen) return
    try {
      if (video.requestFullscreen) await video.requestFullscreen()
      else if (video.webkitEnterFullscreen) video.webkitEnterFullscreen()
      else report('error', {}, '当前平台不支持视频全屏播放')
    } catch (failure) {
      report('error', {}, reasonOf(failure) || '视频全屏播放失败')
    }
  }

  // Entering is always reported. Leaving is reported only if the options don't ask for full screen
  // themselves.
  function nativeFullscreenChanged(state: boolean): void {
    isNativeFullscreen = state
    present()
    // the page's own full screen goes on when the engine's ends
    if (state || !options?.fullscreen) report('fullscreenchange', { fullScreen: state })
  }

  const listeners: Record<string, (event: Event) => void> = {
    loadedmetadata() {
      controls.refresh()
      controls.measure()
      const size = { width: video.videoWidth, height: video.videoHeight }
      // Spreading false adds nothing, so the size is left out for a variant without a first frame.
      report('loadedmetadata', { duration: finite(video.duration), ...(variant.showsFirstFrame && size) })
    },
    timeupdate() {
      controls.refresh()
      report('timeupdate', { currentTime: finite(video.currentTime), duration: finite(video.duration) })
    },
    volumechange: () => controls.refresh(),
    // Also fires on leaving, when the document's full screen element is no longer this video and
    // the state becomes false.
    fullscreenchange: () => nativeFullscreenChanged(env.document.fullscreenElement === video),
    webkitbeginfullscreen: () => nativeFullscreenChanged(true),
    webkitendfullscreen: () => nativeFullscreenChanged(false),
    error() {
      const { address } = playback.source
      if (!address || !options?.active) return
      const { error, readyState, networkState } = video
      // '/a.mp4?sign=1' is logged as '/a.mp4'.
      const [src] = address.split(/[?#]/) // a signed address is a key
      const { code = 0, message = '' } = error ?? {}
      log('warn', '[AppInlineVideo] WebView 视频请求失败:', { src, code, message, readyState, networkState })
      // Stays transparent until playback reveals it again, for instance when data arrives.
      video.style.opacity = '0'
      report('error', {}, message || LOAD_FAILURE)
    },
    click(event) {
      event.stopPropagation()
      if (options?.controls) controls.toggle()
      else void openNativeFullscreen()
    },
  }
  for (const [name, listener] of Object.entries(listeners)) video.addEventListener(name, listener)
  host.appendChild(video)

  return {
    update(next: RenderVideoOptions, nextOwner: RenderOwner): void {
      const before = options
      options = next
      owner = nextOwner
      // Set before playback.update, which may call play() right away and should start with the
      // right sound.
      video.muted = next.muted
      video.loop = next.loop
      present()
      playback.update(next)
      // Comes last: the controls compare with the options before and read from the video whether
      // it plays, which playback has just decided.
      controls.update(next, before)
    },
    execute(command: VideoCommand): void {
      switch (command.type) {
        case 'play':
        case 'pause':
          return playback.request(command.type === 'play')
        case 'seek':
          // The controls follow with the timeupdate event that a seek brings.
          video.currentTime = command.value
          return
        case 'fullscreen':
          return void openNativeFullscreen()
        case 'hide-controls':
          return controls.hide()
      }
    },
    destroy(): void {
      // With the owner gone first, the pause that stopping causes is no longer reported.
      owner = undefined
      playback.destroy()
      controls.destroy()
    },
  }
}
