/*
 * Joins the controls' model to what it needs from the page: a layer to be drawn in, a frame to be
 * measured in and the resize event. Once drawn, the layer stays, and later updates reach it
 * through the model's reactive state.
 */
import { h, render } from 'vue'
import type { RenderEnv } from '@/host/render'
import type { RenderVideoOptions } from '../protocol'
import { createControlsModel, type ControlActions } from './controlsModel'
import VideoControls from './VideoControls.vue'

/** The app's own controls over a video. They are drawn from the first options that ask for them. */
export function createControls(env: RenderEnv, host: HTMLElement, video: HTMLVideoElement, actions: ControlActions) {
  const model = createControlsModel(env, host, video, actions)
  let layer: HTMLElement | undefined
  let frame: number | undefined

  function measure(): void {
    if (!layer) return
    if (!env.requestFrame) return model.placeAlongPicture()
    // Several calls before the next frame lead to one measurement, the last one asked for.
    if (frame !== undefined) env.cancelFrame?.(frame)
    frame = env.requestFrame(model.placeAlongPicture)
  }

  const stopResize = env.on('resize', measure)

  return {
    ...model,
    measure,
    update(options: RenderVideoOptions, before: RenderVideoOptions | undefined): void {
      model.update(options, before)
      if (layer || !model.state.isEnabled) return
      layer = env.document.createElement('div')
      render(h(VideoControls, { model }), layer)
      host.appendChild(layer)
      measure()
    },
    destroy(): void {
      // Called for its side effect too: it cancels the timer that would hide the controls later.
      model.hide()
      stopResize()
      if (frame !== undefined) env.cancelFrame?.(frame)
      if (layer) render(null, layer)
    },
  }
}
