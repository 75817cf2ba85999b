import { afterEach, expect, test, vi } from 'vitest'
import { onAppHide, reportVisible } from './appLife'
import { pressLayerBack } from './layers'
import { chooseImages, imageInfo, previewImage, scaleForUpload } from './media'

/** A photo too large to send: noise does not compress. */
async function photo(name: string, width: number, height: number, type = 'image/png'): Promise<File> {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')
  const pixels = new ImageData(width, height)
  // `getRandomValues` takes at most 65536 bytes a call. A photo of 2400 × 1200 has 11,520,000
  // bytes and needs 176 calls; `subarray` cuts the last piece to what is left.
  for (let at = 0; at < pixels.data.length; at += 65536) {
    crypto.getRandomValues(pixels.data.subarray(at, at + 65536))
  }
  context?.putImageData(pixels, 0, 0)
  return new File([await canvas.convertToBlob({ type, quality: 1 })], name, { type })
}

/** Stands in for the buyer before the browser's file dialog. */
function answerFileDialog(files: File[] | 'cancel') {
  // A `function`, since `this` must be the input that was clicked.
  return vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (this: HTMLInputElement) {
    // An input accepts only a `FileList`, and a `DataTransfer` can build one.
    const chosen = new DataTransfer()
    if (files !== 'cancel') files.forEach((file) => chosen.items.add(file))
    this.files = chosen.files
    // The event fires while `click()` is still running, so the code under test must listen before
    // it clicks.
    this.dispatchEvent(new Event(files === 'cancel' ? 'cancel' : 'change'))
  })
}

async function chooseForUpload(count: number) {
  const { files } = await chooseImages({ count })
  // All are handed over together; `scaleForUpload` itself puts them in a row.
  return Promise.all(files.map(scaleForUpload))
}

afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

test('no more images are chosen than asked for, and large ones are scaled down', async () => {
  const small = new File(['<svg xmlns="http://www.w3.org/2000/svg" width="30" height="20"/>'], 'b.svg', {
    type: 'image/svg+xml',
  })
  answerFileDialog([await photo('店面.png', 2400, 1200), small, small])
  const files = await chooseForUpload(2)
  // The photo was encoded anew and is now called .jpg, while the small drawing comes back with its
  // name and size untouched. The third file is dropped.
  expect(files).toMatchObject([{ name: '店面.jpg' }, { name: 'b.svg', size: small.size }])
  const [first, second] = await Promise.all(files.map(({ path }) => imageInfo(path)))
  // The longer side sets the factor: 1920 / 2400 = 0.8, and 1200 × 0.8 = 960.
  expect(first).toMatchObject({ width: 1920, height: 960 })
  expect(second).toMatchObject({ width: 30, height: 20 })
})

/** As a phone held upright saves it: the pixels lie on their side, and a mark says which way is up. */
async function upright(lying: File): Promise<File> {
  const quarterTurn = [0x01, 0x12, 0, 3, 0, 0, 0, 1, 0, 6, 0, 0]
  const mark = [...new TextEncoder().encode('Exif\0\0MM\0*'), 0, 0, 0, 8, 0, 1, ...quarterTurn, 0, 0, 0, 0]
  // The length of a JPEG segment counts its own two bytes: 32 bytes of mark give 34.
  const head = new Uint8Array([0xff, 0xd8, 0xff, 0xe1, 0, mark.length + 2, ...mark])
  // The photo's own first two bytes are cut off, because `head` already brings the start of the
  // file.
  return new File([head, lying.slice(2)], lying.name, { type: lying.type })
}

test('photos go up small and upright from old browsers too, and as they are where nothing can read them', async () => {
  // Without this function the photo has to be decoded in another way, which must respect the mark
  // too.
  vi.stubGlobal('createImageBitmap', undefined)
  const unreadable = new File([new Uint8Array(500_000)], 'b.heic', { type: 'image/heic' })
  answerFileDialog([await upright(await photo('a.jpeg', 2400, 1200, 'image/jpeg')), unreadable])
  const files = await chooseForUpload(2)
  // The 2400 × 1200 pixels stand upright as 1200 × 2400, and a factor of 0.8 makes 960 × 1920 of
  // them.
  expect(await imageInfo(files[0]?.path ?? '')).toMatchObject({ width: 960, height: 1920 })
  expect(files).toMatchObject([{ name: 'a.jpg' }, { name: 'b.heic', size: unreadable.size }])
})

test('where a browser does not tell that its chooser was closed, the next tap opens it again', async () => {
  const silent = vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(() => {})
  // The clock is held still, so that the second call comes at the same moment as the first and
  // counts as a double tap.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(1000)
  const heard: boolean[] = []
  onAppHide(() => heard.push(false))
  const closed = chooseImages({ count: 1 })
  await expect(chooseImages({ count: 1 })).rejects.toMatchObject({ errMsg: 'chooseImage:fail cancel' }) // a double tap
  expect(silent).toHaveBeenCalledTimes(1)

  window.dispatchEvent(new Event('focus'))
  // Each try reports the app as hidden anew, because `focus` may need a moment to take effect.
  await expect.poll(() => (reportVisible(false), heard)).toEqual([false]) // the buyer leaves the app from there
  reportVisible(true)

  // Two seconds later a tap is a new wish: the silent choice is cancelled and the chooser opens
  // again.
  clock.mockReturnValue(3000)
  answerFileDialog([new File(['x'], 'a.png')])
  const again = chooseImages({ count: 1 })
  await expect(closed).rejects.toMatchObject({ errMsg: 'chooseImage:fail cancel' })
  expect((await again).files).toMatchObject([{ name: 'a.png' }])
})

test('photos that a phone was still preparing come too, though the buyer has opened the chooser again', async () => {
  // Keeps the inputs in the order of their clicks, so that the first can still be answered after
  // the second has opened.
  const inputs: HTMLInputElement[] = []
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (this: HTMLInputElement) {
    inputs.push(this)
  })
  const clock = vi.spyOn(performance, 'now').mockReturnValue(1000)
  const prepared = chooseImages({ count: 1 })
  clock.mockReturnValue(3000)
  const again = chooseImages({ count: 1 })
  const chosen = new DataTransfer()
  chosen.items.add(new File(['x'], 'a.png'))
  if (inputs[0]) inputs[0].files = chosen.files
  inputs[0]?.dispatchEvent(new Event('change'))
  expect((await prepared).files).toMatchObject([{ name: 'a.png' }])
  // Each input settles its own promise: cancelling the second leaves the first one's photo alone.
  inputs[1]?.dispatchEvent(new Event('cancel'))
  await expect(again).rejects.toMatchObject({ errMsg: 'chooseImage:fail cancel' })
})

test('a dialog closed without a choice says "cancel"', async () => {
  answerFileDialog('cancel')
  await expect(chooseImages({ count: 1 })).rejects.toMatchObject({ errMsg: 'chooseImage:fail cancel' })
  // The input must not stay behind in the document after the dialog has ended.
  expect(document.querySelector('input[type=file]')).toBeNull()
})

test('the preview opens at the tapped image, and closes with a tap, its "×" and the system back press', async () => {
  // Data addresses need no server, and three different colours make three different addresses for
  // `indexOf` to tell apart.
  const picture = (color: string) =>
    `data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="3" height="2"><rect width="9" height="9" fill="${color}"/></svg>`
  const urls = ['red', 'green', 'blue'].map(picture)
  const element = (selector: string) => document.querySelector<HTMLElement>(selector)
  const ways = [
    pressLayerBack,
    () => element('.preview img')?.click(),
    () => element('.preview [aria-label="关闭"]')?.click(),
  ]
  for (const leave of ways) {
    await previewImage({ urls, current: urls[1] })
    // The second address has index 1, shown as 2 of 3. The preview may be drawn after
    // `previewImage` resolves, hence the polling.
    await expect.poll(() => document.body.innerText).toContain('2/3')
    leave()
    await expect.poll(() => element('.preview')).toBeNull()
    // However it was closed, the preview must be off the list of layers, or the next back press
    // would be swallowed.
    expect(pressLayerBack()).toBe(false)
  }
})
