/*
 * Runs the player in a real page against a stubbed engine: openPlayer replaces the element's
 * state, play, pause and load, so a test decides what the engine answers and when. The tests
 * scroll or cover the page, pass new options or fire events, then look at the element and at the
 * reports that the owner received. Timers are fake, so waits can be checked to the millisecond.
 * Many numbers repeat constants of playback and of the controls' model, and have to change with
 * them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import { fakeRenderEnv, replaceHost } from '@/host/testing'
import type { RenderVideoEvent, RenderVideoOptions } from '../protocol'
import { createPlayer } from './player'

/**
 * With requestedPlayback null, autoplay decides, so a player opened with these options starts as
 * soon as it is seen and rests as soon as it is not.
 */
const OPTIONS: RenderVideoOptions = {
  src: '/a.mp4?sign=1',
  poster: '',
  active: true,
  autoplay: true,
  muted: true,
  loop: false,
  controls: false,
  fullscreen: false,
  showCenterPlayButton: true,
  showPlayButton: true,
  showFullscreenButton: true,
  showProgress: true,
  showMuteButton: true,
  enableProgressGesture: true,
  nativeFullscreenOnTap: false,
  forwardFullscreenEvents: false,
  forwardRenderEvents: true,
  pauseWhenOutOfView: true,
  unloadWhenInactive: true,
  objectFit: 'cover',
  requestedPlayback: null,
}

/** A player on a page, and an engine that does what the test says. */
function openPlayer(given: Partial<RenderVideoOptions> = {}, variant = { showsFirstFrame: false, controlsBottom: 57 }) {
  const host = document.createElement('div')
  Object.assign(host.style, { position: 'relative', width: '300px', height: '400px' })
  document.body.append(host)
  // the address leads nowhere; only the failures that a test fires count
  host.addEventListener('error', (event) => event.isTrusted && event.stopImmediatePropagation(), true)
  const page = fakeRenderEnv()
  const reports: RenderVideoEvent[] = []
  let options = { ...OPTIONS, ...given }
  const owner = { callMethod: (_name: string, report: unknown) => void reports.push(report as RenderVideoEvent) }
  const player = createPlayer(page.env, variant, host)
  player.update(options, owner)
  const video = host.querySelector('video') as HTMLVideoElement
  // The getters below read this object, so a field that a test changes is what the player sees at
  // once, without an event.
  const engine = { paused: true, ended: false, readyState: 0, duration: 60, currentTime: 0, refuses: false }
  // A real element offers these as read-only, so they are redefined on this one instance.
  for (const name of ['paused', 'ended', 'readyState', 'duration'] as const) {
    Object.defineProperty(video, name, { get: () => engine[name] })
  }
  Object.defineProperty(video, 'currentTime', {
    get: () => engine.currentTime,
    set: (seconds: number) => (engine.currentTime = seconds),
  })
  const fire = (name: string) => video.dispatchEvent(new Event(name))
  // The playing event fires inside the call, before the promise settles, which lets tests look at
  // the result of a start without waiting.
  const play = vi.spyOn(video, 'play').mockImplementation(async () => {
    if (engine.refuses) throw new Error('refused')
    Object.assign(engine, { paused: false, ended: false, readyState: 4 })
    fire('playing')
  })
  vi.spyOn(video, 'load').mockImplementation(() => {})
  // Playback calls pause on nearly every change of state. As in a real engine, a video that
  // already rests fires no event for it.
  vi.spyOn(video, 'pause').mockImplementation(() => {
    if (engine.paused) return
    engine.paused = true
    fire('pause')
  })

  return {
    host,
    video,
    engine,
    play,
    reports,
    fire,
    player,
    coverPage: page.hide,
    /** px between the page's visible part and the player below it; 0: it is seen */
    scrollTo: (distance: number) => page.moveTo(distance ? 812 + distance : 0),
    set(next: Partial<RenderVideoOptions>) {
      // Changes add up: a later call keeps what an earlier one has set.
      options = { ...options, ...next }
      player.update(options, owner)
    },
    playToEnd() {
      // ended is set before the pause event fires, because the player's pause listener reads it to
      // tell the end from a pause that it should undo.
      Object.assign(engine, { paused: true, ended: true, currentTime: 60 })
      fire('pause')
      fire('ended')
    },
  }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  document.body.replaceChildren()
})

test('a video loads when it is seen and gives its source back some time after it is far away', () => {
  const { video, scrollTo, engine } = openPlayer()
  // At 200 px the player is within the 300 px margin but out of sight: near enough to keep a
  // source, not enough to load one.
  scrollTo(200)
  expect(video.hasAttribute('src')).toBe(false)
  scrollTo(0)
  expect(engine.paused).toBe(false)
  expect(video.style.opacity).toBe('1')
  scrollTo(200)
  expect(engine.paused).toBe(true)
  vi.advanceTimersByTime(60_000)
  expect(video.hasAttribute('src')).toBe(true)
  // Beyond the margin the 5000 ms start to run. Coming back to 200 px after 4999 ms stops them for
  // good, so the minute that follows changes nothing.
  scrollTo(400)
  vi.advanceTimersByTime(4999)
  scrollTo(200)
  vi.advanceTimersByTime(60_000)
  expect(video.hasAttribute('src')).toBe(true)
  // The wait starts from the beginning: the 4999 ms from before don't count.
  scrollTo(400)
  vi.advanceTimersByTime(5000)
  expect(video.hasAttribute('src')).toBe(false)
})

test('a covered page plays nothing and goes on when it is seen again', () => {
  const { scrollTo, coverPage, engine, video } = openPlayer()
  scrollTo(0)
  coverPage(true)
  expect(engine.paused).toBe(true)
  // The player is still in view here; the covered page alone is enough to have the source given
  // back.
  vi.advanceTimersByTime(5000)
  expect(video.hasAttribute('src')).toBe(false)
  coverPage(false)
  expect(engine.paused).toBe(false)
})

test('an engine that refuses to play is asked four more times', async () => {
  const { scrollTo, engine, play } = openPlayer()
  engine.refuses = true
  scrollTo(0)
  // The waits are 240 * retries + 120 ms, with 0 to 3 retries before them. Each is checked one
  // millisecond early and then on time.
  for (const [i, delay] of [120, 360, 600, 840].entries()) {
    await vi.advanceTimersByTimeAsync(delay - 1)
    expect(play).toHaveBeenCalledTimes(i + 1)
    await vi.advanceTimersByTimeAsync(1)
    expect(play).toHaveBeenCalledTimes(i + 2)
  }
  // The fifth refusal finds the four retries used up and sets no further timer.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(play).toHaveBeenCalledTimes(5)
})

test('a video that has ended stays at its end, whatever the page changes about it, and when it comes back into sight', async () => {
  const { scrollTo, coverPage, playToEnd, set, play, fire, engine, video } = openPlayer()
  scrollTo(0)
  await vi.advanceTimersByTimeAsync(0)
  playToEnd()
  scrollTo(200)
  scrollTo(0)
  coverPage(true)
  coverPage(false)
  // Coming back into sight reveals the last frame, since the engine still has one, but does not
  // start the video.
  expect(video.style.opacity).toBe('1')
  // Neither a new source nor a return to active is among these changes, and only those two clear
  // the finished state in an update.
  set({ fullscreen: true, controls: true })
  set({ muted: false, loop: true, requestedPlayback: true })
  fire('canplay')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(play).toHaveBeenCalledTimes(1)
  expect(engine.paused).toBe(true)
})

test('a video in full screen plays on, though the page that it has left no longer sees it', async () => {
  const { scrollTo, set, engine } = openPlayer({ pauseWhenOutOfView: false })
  scrollTo(0)
  await vi.advanceTimersByTimeAsync(0)
  // In full screen the player counts as near wherever its host lies. With pauseWhenOutOfView off,
  // nothing else is left to stop it.
  set({ fullscreen: true })
  scrollTo(5000)
  expect(engine.paused).toBe(false)
})

test.each<[string, (p: ReturnType<typeof openPlayer>) => void]>([
  ['a "play" command', (p) => p.player.execute({ type: 'play', id: 1 })],
  ['the play button', (p) => p.host.querySelector<HTMLElement>('[aria-label="播放"]')?.click()],
  ['a new source', (p) => p.set({ src: '/b.mp4' })],
])('%s starts an ended video again', async (_name, act) => {
  const player = openPlayer({ controls: true })
  player.scrollTo(0)
  // Lets the promise of play() settle: while an attempt is pending, playback starts no other.
  await vi.advanceTimersByTimeAsync(0)
  player.playToEnd()
  // Vue has to redraw first, so that the button carries the label of a paused video.
  await nextTick()
  act(player)
  expect(player.engine.paused).toBe(false)
})

test('a pause that nobody asked for is undone once', async () => {
  const { scrollTo, engine, fire, play } = openPlayer({ pauseWhenOutOfView: false })
  scrollTo(0)
  // From now on play() fires no playing event. That event would allow another resumption, and the
  // second pause would then be undone as well.
  play.mockImplementation(async () => {})
  for (let i = 0; i < 2; i++) {
    engine.paused = true
    fire('pause')
    await vi.advanceTimersByTimeAsync(0)
  }
  // One call comes from scrolling into view and one from undoing the first pause.
  expect(play).toHaveBeenCalledTimes(2)
})

test.each<[Partial<RenderVideoOptions>, string[]]>([
  [{ forwardRenderEvents: true }, ['play', 'fullscreenchange', 'error']],
  [{ forwardRenderEvents: false }, []],
  [{ forwardRenderEvents: false, forwardFullscreenEvents: true }, ['fullscreenchange']],
  [{ forwardRenderEvents: true, active: false }, []],
])('with %o the page hears %o', (options, expected) => {
  const undo = replaceHost({ log: { log() {} } })
  const { scrollTo, fire, reports } = openPlayer(options)
  scrollTo(0)
  // This event alone sets the state to full screen, with no real full screen needed, unlike the
  // standard one, for which the listener asks the document.
  fire('webkitbeginfullscreen')
  fire('error')
  expect(reports.map(({ type }) => type)).toEqual(expected)
  undo()
})

test('the decoration player shows its first frame without playing, and keeps it while away', async () => {
  const player = openPlayer({ autoplay: false }, { showsFirstFrame: true, controlsBottom: 8 })
  const { scrollTo, video, fire, engine, reports } = player
  scrollTo(0)
  expect(video.getAttribute('src')).toBe(OPTIONS.src)
  // Metadata only, no picture yet: below HAVE_CURRENT_DATA the player has to play for a moment to
  // get its first frame.
  engine.readyState = 1
  fire('loadedmetadata')
  await vi.advanceTimersByTimeAsync(0)
  expect(engine).toMatchObject({ paused: true, currentTime: 0 })
  expect(video.style.opacity).toBe('1')
  // The short play and pause behind the first frame must not reach the page. The size is reported
  // for this variant only.
  expect(reports).toEqual([{ type: 'loadedmetadata', message: '', detail: { duration: 60, width: 0, height: 0 } }])
  scrollTo(4000)
  vi.advanceTimersByTime(60_000)
  expect(video.hasAttribute('src')).toBe(true)
})

test('the play button plays a video whose first frame is still on its way', async () => {
  const { host, scrollTo, fire, engine, play, reports, video } = openPlayer(
    { autoplay: false, controls: true, muted: false },
    { showsFirstFrame: true, controlsBottom: 8 },
  )
  let arrive = () => {}
  // The promise stays open, so the click below comes while the first frame is being fetched.
  play.mockImplementation(() => {
    engine.paused = false
    return new Promise((resolve) => (arrive = resolve))
  })
  scrollTo(0)
  fire('loadedmetadata')
  await nextTick()
  host.querySelector<HTMLElement>('[aria-label="播放"]')?.click()
  // During that time the player does not count as playing, so the button asks for playing and not
  // for a pause.
  expect(reports[reports.length - 1]?.detail).toEqual({ playing: true })
  arrive()
  await vi.advanceTimersByTimeAsync(0)
  // The end of the priming must neither pause the video that is now wanted nor leave it muted.
  expect([engine.paused, video.muted]).toEqual([false, false])
})

test('the controls leave a playing video alone and return with a tap or a pause', async () => {
  const { host, scrollTo, video, engine, reports } = openPlayer({ controls: true, forwardRenderEvents: false })
  const isShown = async () => {
    await nextTick()
    return !host.querySelector('.controls')?.classList.contains('hidden')
  }
  scrollTo(0)
  // The 3000 ms run from the playing event that scrollTo has caused.
  vi.advanceTimersByTime(2999)
  expect(await isShown()).toBe(true)
  vi.advanceTimersByTime(1)
  expect(await isShown()).toBe(false)
  video.click()
  expect(await isShown()).toBe(true)
  host.querySelector<HTMLElement>('[aria-label="暂停"]')?.click()
  expect(engine.paused).toBe(true)
  // A paused video sets no hide timer, so the controls stay however long it takes.
  vi.advanceTimersByTime(60_000)
  expect(await isShown()).toBe(true)
  host.querySelector<HTMLElement>('[aria-label="全屏播放"]')?.click()
  expect(await isShown()).toBe(false)
  // Requests from the controls are forwarded even with forwardRenderEvents off; play and pause
  // themselves are not.
  expect(reports.map(({ type, detail }) => [type, detail])).toEqual([
    ['playbackrequest', { playing: false }],
    ['fullscreenrequest', { fullScreen: true }],
  ])
})

test('a finger on the progress bar moves the picture, and the tap after it does not', async () => {
  const { host, scrollTo, fire, engine } = openPlayer({ controls: true })
  scrollTo(0)
  fire('loadedmetadata')
  await nextTick()
  const bar = host.querySelector('[role="slider"]') as HTMLElement
  const at = (type: string, x: number) => {
    const touch = new Touch({ identifier: 1, target: bar, clientX: bar.getBoundingClientRect().left + x, clientY: 1 })
    bar.dispatchEvent(new TouchEvent(type, { changedTouches: [touch], cancelable: true }))
    return engine.currentTime
  }
  // The bar is measured as 375 px wide, so 125 px is a third of 60 s and 250 px two thirds. 500 px
  // lies past its end and is held at 60.
  expect([at('touchstart', 125), at('touchmove', 250), at('touchend', 500)]).toEqual([20, 40, 60])
  const tap = () => bar.dispatchEvent(new MouseEvent('click', { clientX: bar.getBoundingClientRect().left }))
  // One millisecond short of the 400 ms in which a tap after a drag is ignored.
  vi.advanceTimersByTime(399)
  tap()
  expect(engine.currentTime).toBe(60)
  vi.advanceTimersByTime(1)
  tap()
  expect(engine.currentTime).toBe(0)
})
