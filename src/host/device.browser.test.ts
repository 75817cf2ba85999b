/*
 * Runs the browser's side of the device functions on a real page: outside apps, new tabs, the
 * clipboard, the scanner and the keyboard. The listeners for hide and show are registered once and
 * write to one shared list, which is emptied before each test while the settings are put back.
 * What would leave the page or wait for a person is replaced by a spy, and restored after the
 * test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { onAppHide, onAppShow } from './appLife'
import { qrMatrix } from './canvas'
import { kelvWechatMiniapp, onKeyboardHeight, openUrl, scanQr, setClipboard } from './device'
import { followKeyboard } from './keyboard'
import { setHostSettings } from './settings'

const mapPicker = { amapScriptUrl: '', placeSearchUrl: '', reverseGeocodeUrl: '' }
const heard: string[] = []
onAppHide(() => heard.push('hide'))
onAppShow(() => heard.push('show'))

beforeEach(() => {
  heard.length = 0
  setHostSettings({ mapPicker, outsideApps: `${location.origin}/outside/` })
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

test('another app hides this one until its page says "close"', async () => {
  await openUrl('alipays://platformapi/startapp?appId=1&x=2')
  expect(heard).toEqual(['hide'])
  const frame = document.querySelector('iframe')
  expect(new URL(frame?.src ?? '').searchParams.get('url')).toBe('alipays://platformapi/startapp?appId=1&x=2')

  const say = (data: string, source: Window | null | undefined, origin = location.origin) =>
    window.dispatchEvent(new MessageEvent('message', { data, source, origin }))
  // Neither may bring the app back: the first comes from the wrong window, the second from the
  // right one but with a foreign origin.
  say('close', window)
  say('close', frame?.contentWindow, 'https://evil.test')
  expect(heard).toEqual(['hide'])
  say('close', frame?.contentWindow)
  // The answer settles through promises and the frame goes after the dialog's way out, so both
  // have to be waited for.
  await expect.poll(() => heard).toEqual(['hide', 'show'])
  await expect.poll(() => document.querySelector('iframe')).toBeNull()
})

test('a mini program opens the same way, and says so when it cannot', async () => {
  const launch = { appId: 'wx1', universalLink: '', userName: 'gh_1', path: 'pay?id=2', miniProgramType: 0 } as const
  const open = () =>
    new Promise((resolve) =>
      kelvWechatMiniapp.launchWechatMiniProgram({ ...launch, success: () => resolve('opened'), fail: resolve }),
    )
  // Success comes at the hand-over, while the page of the other app is still open.
  expect(await open()).toBe('opened')
  const query = new URL(document.querySelector('iframe')?.src ?? '').searchParams
  // Of the launch, these two fields alone reach the page.
  expect(Object.fromEntries(query)).toEqual({ userName: 'gh_1', path: 'pay?id=2' })
  document.querySelector<HTMLElement>('.return')?.click()
  await expect.poll(() => heard).toEqual(['hide', 'show'])

  // Without outsideApps there is nothing to open, and both ways fail with an empty text.
  setHostSettings({ mapPicker })
  expect(await open()).toEqual({ errMsg: '' })
  await expect(openUrl('alipays://platformapi/startapp')).rejects.toMatchObject({ errMsg: '' })
})

test('web pages open in a new tab, from this machine where it serves them', async () => {
  const opened = vi.spyOn(window, 'open').mockReturnValue(null)
  setHostSettings({ mapPicker, pageAddresses: { 'https://www.sandbox.test/': 'http://127.0.0.1:9/www/' } })
  await openUrl('https://www.sandbox.test/app.apk')
  expect(opened).toHaveBeenCalledWith('http://127.0.0.1:9/www/app.apk', '_blank', 'noopener,noreferrer')
  // A new tab doesn't count as leaving the app.
  expect(heard).toEqual([])
})

test('the clipboard and the chooser are asked for within the tap, as Safari wants it', () => {
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  // The cancel ends the scan at once, so no chooser stays open; its rejection is swallowed below.
  const open = vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (this: HTMLInputElement) {
    this.dispatchEvent(new Event('cancel'))
  })
  void setClipboard('ORDER1')
  scanQr().catch(() => {})
  // Nothing is awaited before these checks, so a call made even one microtask after the tap would
  // be missed here.
  expect(write).toHaveBeenCalledWith('ORDER1')
  expect(open).toHaveBeenCalledOnce()
})

test('a page that came over plain http copies too', async () => {
  // An object without "clipboard" sends copyInBrowser to the marked text field.
  vi.stubGlobal('navigator', {})
  let copied = ''
  vi.spyOn(document, 'execCommand').mockImplementation((command) => {
    // Read during the command, because the field is removed right after it.
    if (command === 'copy') copied = String(getSelection())
    return true
  })
  await setClipboard('第一行\n第二行')
  expect(copied).toBe('第一行\n第二行')
  expect(document.querySelector('textarea')).toBeNull()
})

/** What a camera may give of a QR code: small in the picture, turned, on a grey table. */
async function photoOf(text: string): Promise<File> {
  const photo = document.createElement('canvas')
  photo.width = 1200
  photo.height = 900
  const context = photo.getContext('2d')
  if (!context) throw new Error('no drawing context')
  context.fillStyle = '#b8aca0'
  context.fillRect(0, 0, photo.width, photo.height)
  if (text) {
    // Moved first, then turned, so the code turns about its own corner at 700, 300.
    context.translate(700, 300)
    context.rotate(0.3)
    context.fillStyle = '#f4f4f4'
    const matrix = qrMatrix(text)
    // A module is 8 px wide. The light plate starts 32 px before the code and is eight modules
    // wider, which leaves the quiet zone of four on each side that qrMatrix leaves out.
    context.fillRect(-32, -32, (matrix.length + 8) * 8, (matrix.length + 8) * 8)
    context.fillStyle = '#2a2a2a'
    // The extra half px laps over the neighbour, so that turning opens no light seams between dark
    // modules.
    matrix.forEach((row, y) => row.forEach((dark, x) => dark && context.fillRect(x * 8, y * 8, 8.5, 8.5)))
  }
  const blob = await new Promise<Blob | null>((resolve) => photo.toBlob(resolve, 'image/jpeg'))
  return new File([blob ?? ''], 'photo.jpg')
}

test('a QR code is read from a photo', async () => {
  // One entry for each scan: a photo with a code, one without, and a chooser closed with no file.
  const choices = [[await photoOf('https://x.test/?inviteCode=团队A1')], [await photoOf('')], []]
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (this: HTMLInputElement) {
    const files = choices.shift() ?? []
    // A script can't assign a plain array to an input's files, so a property of its own hides the
    // built-in one.
    Object.defineProperty(this, 'files', { value: files })
    this.dispatchEvent(new Event(files.length ? 'change' : 'cancel'))
  })
  expect(await scanQr()).toEqual({ text: 'https://x.test/?inviteCode=团队A1' })
  expect(await scanQr()).toEqual({ text: '' })
  await expect(scanQr()).rejects.toMatchObject({ errMsg: 'scanCode:fail cancel' })
})

test('the keyboard tells its height, whether it covers the window or makes it smaller', () => {
  const view = window.visualViewport
  if (!view) throw new Error('no visual viewport')
  const whole = window.innerHeight
  const field = document.body.appendChild(document.createElement('input'))
  const heights: number[] = []
  followKeyboard()
  const stop = onKeyboardHeight(({ height }) => heights.push(height))
  vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: true } as MediaQueryList)
  const resize = (inner: number, visible: number) => {
    vi.spyOn(window, 'innerHeight', 'get').mockReturnValue(inner)
    vi.spyOn(view, 'height', 'get').mockReturnValue(visible)
    view.dispatchEvent(new Event('resize'))
  }

  field.focus()
  // The window keeps its height and only the visible part shrinks: the difference is 300.
  resize(whole, whole - 300)
  resize(whole, whole)
  // Here both shrink alike, so their difference is 0 and the 280 has to come from the window's
  // earlier height.
  resize(whole - 280, whole - 280)
  resize(whole, whole)
  // Without a field in focus the same sizes mean no keyboard, and the list gets no further
  // entries.
  field.remove()
  resize(whole - 280, whole - 280) // a smaller window
  resize(whole, whole)
  stop()
  expect(heights).toEqual([300, 0, 280, 0])
})
