/** A video element that fills its host, plays in place and offers nothing of the engine's own around the picture. */
export function createVideoElement(document: Document): HTMLVideoElement {
  const video = document.createElement('video')
  video.playsInline = true
  video.defaultMuted = video.muted = true
  video.preload = 'none'
  video.disablePictureInPicture = true
  video.setAttribute('controlsList', 'nodownload noplaybackrate noremoteplayback')
  Object.assign(video.style, { position: 'absolute', top: '0', left: '0', width: '100%', height: '100%', zIndex: '1' })
  return video
}

const fits = ['contain', 'fill', 'cover'] as const
type Fit = (typeof fits)[number]

export function fitOf(objectFit: string, fallback: Fit): Fit {
  return fits.find((fit) => fit === objectFit) ?? fallback
}

export const LOAD_FAILURE = '视频加载失败'

/** Engines answer NaN or Infinity for what they don't know. */
export const finite = (seconds: number): number => (Number.isFinite(seconds) ? seconds : 0)
