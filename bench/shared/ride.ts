import type { Page } from 'playwright'

export interface Ride {
  framesPerSecond: number
  /** the most videos that played at once */
  playing: number
  /** how far from the screen a video was being loaded, in screens */
  farthest: number
}

/** Scrolls the page to its end at a brisk, steady pace and counts the frames on the way. */
export const ride = (page: Page): Promise<Ride> =>
  page.evaluate(async () => {
    const area = document.querySelector('.host-page__area')
    if (!area) throw new Error('no page')
    const PACE = 1.2 // px per ms
    const start = performance.now()
    let last = start
    let arrived = start
    let frames = 0
    let playing = 0
    let farthest = 0
    const look = () => {
      const videos = [...document.querySelectorAll('video')]
      playing = Math.max(playing, videos.filter((video) => !video.paused).length)
      for (const video of videos) {
        if (video.networkState !== HTMLMediaElement.NETWORK_LOADING) continue
        const { top, bottom } = video.getBoundingClientRect()
        farthest = Math.max(farthest, -bottom / innerHeight, (top - innerHeight) / innerHeight)
      }
    }
    await new Promise<void>((resolve) => {
      const step = (now: number) => {
        const end = area.scrollHeight - area.clientHeight
        if (area.scrollTop < end - 2) arrived = now
        area.scrollTop = Math.min(end, area.scrollTop + (now - last) * PACE)
        last = now
        if (frames++ % 30 === 0) look()
        if (now - arrived < 1000) requestAnimationFrame(step)
        else resolve() // nothing more comes
      }
      requestAnimationFrame(step)
    })
    return { framesPerSecond: (frames * 1000) / (last - start), playing, farthest }
  })
