/*
 * Creates one video on the first update and copies the options onto it at each later one. The
 * variable playing is shared by all modules made here, which is how starting one video pauses
 * another.
 */
import type { RenderEnv, RenderModule, RenderOwner } from '@/host/render'
import type { RenderVideoOptions } from '../protocol'
import { createVideoElement, fitOf, LOAD_FAILURE } from './element'

export type ContentVideoOptions = Pick<
  RenderVideoOptions,
  'src' | 'poster' | 'autoplay' | 'muted' | 'loop' | 'controls' | 'objectFit'
>

/** The video that was started last: two would talk at once. */
let playing: HTMLVideoElement | undefined

/** A video of the content library, with the engine's own controls. It rests while its page is covered. */
export function createContentModule(env: RenderEnv): RenderModule {
  let video: HTMLVideoElement | undefined
  const stopListening = env.on('visibility', () => {
    if (env.isHidden()) video?.pause()
  })

  function create(owner: RenderOwner, host: HTMLElement): HTMLVideoElement {
    const element = createVideoElement(env.document)
    element.style.background = '#111'
    element.addEventListener('error', () => owner.callMethod('handleRenderVideoError', LOAD_FAILURE))
    element.addEventListener('play', () => {
      // A video that is resumed is still the one remembered here, and must not pause itself.
      if (playing !== element) playing?.pause()
      playing = element
    })
    host.appendChild(element)
    return element
  }

  return {
    updateVideo(options: ContentVideoOptions, _before: unknown, owner: RenderOwner, host: HTMLElement) {
      video ??= create(owner, host)
      const { src, poster, autoplay, muted, loop, controls, objectFit } = options
      Object.assign(video, { poster, autoplay, muted, loop, controls })
      video.style.pointerEvents = controls ? 'auto' : 'none'
      video.style.objectFit = fitOf(objectFit, 'contain')
      // The attribute holds the address as it was given, while video.src would answer the resolved
      // one and make a relative address look new at each update, loading it again.
      if (src && src !== video.getAttribute('src')) {
        video.preload = 'metadata'
        video.src = src
      }
    },
    destroyed() {
      stopListening()
      // Lets go of the shared reference, but not when another video has started since.
      if (playing === video) playing = undefined
    },
  }
}
