/**
 * What a player's component and the module that drives its video element tell each other. The component sends its
 * whole wish at every change; the module reports what happened.
 */
export interface RenderVideoOptions {
  src: string
  poster: string
  /** false: paused, hidden and silent */
  active: boolean
  autoplay: boolean
  muted: boolean
  loop: boolean
  /** the app's own controls over the video */
  controls: boolean
  /** the page shows this player over the whole screen */
  fullscreen: boolean
  showCenterPlayButton: boolean
  showPlayButton: boolean
  showFullscreenButton: boolean
  showProgress: boolean
  showMuteButton: boolean
  enableProgressGesture: boolean
  /** without controls, a tap on a player that was asked to play opens the engine's own full screen */
  nativeFullscreenOnTap: boolean
  forwardFullscreenEvents: boolean
  forwardRenderEvents: boolean
  pauseWhenOutOfView: boolean
  /** gives the source back some seconds after the player went away */
  unloadWhenInactive: boolean
  /** "contain", "fill" or "cover" */
  objectFit: string
  /** null: `autoplay` decides */
  requestedPlayback: boolean | null
}

/** Applied once for each id. */
export type VideoCommand = { id: number } & (
  { type: 'play' | 'pause' | 'fullscreen' | 'hide-controls' } | { type: 'seek'; value: number }
)

export interface RenderVideoEventDetail {
  duration?: number
  currentTime?: number
  width?: number
  height?: number
  fullScreen?: boolean
  playing?: boolean
  muted?: boolean
}

export interface RenderVideoEvent {
  type:
    | 'play'
    | 'pause'
    | 'ended'
    | 'error'
    | 'loadedmetadata'
    | 'timeupdate'
    | 'fullscreenchange'
    | 'fullscreenrequest'
    | 'playbackrequest'
    | 'mutedrequest'
  /** of an error */
  message: string
  detail: RenderVideoEventDetail
}
