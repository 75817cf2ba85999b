import type { RenderEnv, RenderModule, RenderOwner } from '@/host/render'
import type { RenderVideoOptions } from '../protocol'
import { createVideoElement, fitOf, LOAD_FAILURE } from './element'

export type ContentVideoOptions = Pick<
  RenderVideoOptions,
  'src' | 'poster' | 'autoplay' | 'muted' | 'loop' | 'controls' | 'objectFit'
>

/** A video of the content library: the engine's own controls, and no thought of what else the page shows. */
export function createContentModule(env: RenderEnv): RenderModule {
  let video: HTMLVideoElement | undefined

  function create(owner: RenderOwner, host: HTMLElement): HTMLVideoElement {
    const element = createVideoElement(env.document)
    element.style.background = '#111'
    element.addEventListener('error', () => owner.callMethod('handleRenderVideoError', LOAD_FAILURE))
    host.appendChild(element)
    return element
  }

  return {
    updateVideo(options: ContentVideoOptions, _before: unknown, owner: RenderOwner, host: HTMLElement) {
      video ??= create(owner, host)
      const { src, poster, autoplay, muted, loop, controls, objectFit } = options
      Object.assign(video, { autoplay, muted, loop, controls })
      if (poster) video.poster = poster
      video.style.pointerEvents = controls ? 'auto' : 'none'
      video.style.objectFit = fitOf(objectFit, 'contain')
      if (src && src !== video.getAttribute('src')) {
        video.preload = 'metadata'
        video.src = src
      }
    },
  }
}
