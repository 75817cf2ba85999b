import { computed, ref, shallowRef, watch } from 'vue'
import type { RenderVideoEvent, RenderVideoEventDetail, RenderVideoOptions, VideoCommand } from './protocol'

/** What the parent decides; the rest of the module's options is the player's own state. */
export type InlineVideoSettings = Omit<RenderVideoOptions, 'requestedPlayback'>

export interface InlineVideoEvents {
  tap: []
  play: []
  pause: []
  ended: []
  error: [message: string]
  loadedmetadata: [event: { detail: RenderVideoEventDetail }]
  timeupdate: [event: { detail: RenderVideoEventDetail }]
  fullscreenchange: [event: { detail: RenderVideoEventDetail }]
  /** the parent decides whether to follow */
  fullscreenrequest: [event: { detail: RenderVideoEventDetail }]
  fullscreenexit: []
}
type Emit = <E extends keyof InlineVideoEvents>(event: E, ...args: InlineVideoEvents[E]) => void
type WithoutId<C> = C extends unknown ? Omit<C, 'id'> : never

export function useInlineVideo(settings: Readonly<InlineVideoSettings>, emit: Emit) {
  /** null: nobody asked yet, `autoplay` decides */
  const requestedPlayback = ref<boolean | null>(null)
  const isMuted = ref(settings.muted)
  const command = shallowRef<VideoCommand>()

  const options = computed<RenderVideoOptions>(() => ({
    ...settings,
    muted: isMuted.value,
    requestedPlayback: settings.active && requestedPlayback.value,
  }))

  watch(
    () => settings.muted,
    (muted) => (isMuted.value = muted),
  )
  watch(
    () => settings.active,
    (active) => (requestedPlayback.value = active ? null : false),
  )

  function send(next: WithoutId<VideoCommand>): void {
    command.value = { ...next, id: (command.value?.id ?? 0) + 1 }
  }

  function handleRenderVideoEvent({ type, message, detail }: RenderVideoEvent): void {
    switch (type) {
      case 'play':
      case 'pause':
      case 'ended':
        return emit(type)
      case 'error':
        return emit('error', message || '视频加载失败')
      case 'playbackrequest':
        requestedPlayback.value = detail.playing === true
        return
      case 'mutedrequest':
        isMuted.value = detail.muted === true
        return
      case 'fullscreenchange':
        // the page's own full screen goes on when the engine's ends
        if (settings.fullscreen && detail.fullScreen === false) return
    }
    emit(type, { detail })
  }

  return {
    options,
    command,
    handleRenderVideoEvent,
    operations: {
      play() {
        requestedPlayback.value = true
        send({ type: 'play' })
      },
      pause() {
        requestedPlayback.value = false
        send({ type: 'pause' })
      },
      seek(seconds: number) {
        if (Number.isFinite(seconds) && seconds >= 0) send({ type: 'seek', value: seconds })
      },
      setMuted(muted: boolean) {
        isMuted.value = muted
      },
      hideControls: () => send({ type: 'hide-controls' }),
      requestFullscreen() {
        send({ type: 'fullscreen' })
        emit('fullscreenrequest', { detail: { fullScreen: true } })
      },
      exitFullscreen: () => emit('fullscreenexit'),
    },
  }
}
