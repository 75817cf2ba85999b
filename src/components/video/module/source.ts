import { after } from '@/host/clock'

/**
 * The address on a video element. It is given only to a player that may play, and taken back some time after: a phone
 * has few decoders and little memory, and a long list has many videos.
 */
export function createSource(video: HTMLVideoElement) {
  let address = ''
  let cancelRelease: (() => void) | undefined

  function keep(): void {
    cancelRelease?.()
    cancelRelease = undefined
  }

  function release(): void {
    keep()
    if (!address) return
    address = ''
    video.pause()
    video.preload = 'none'
    video.removeAttribute('src')
    video.load() // only this drops what was loaded
    video.style.opacity = '0'
  }

  return {
    get address() {
      return address
    },
    /** true: the address is new on the element */
    attach(src: string): boolean {
      keep()
      if (address === src) return false
      address = src
      video.preload = 'auto'
      video.src = src
      return true
    },
    keep,
    release,
    releaseAfter(ms: number): void {
      if (address) cancelRelease ??= after(ms, release)
    },
  }
}
