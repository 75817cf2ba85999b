/*
 * Draws the preview with one generated picture in a real browser and checks where it stands, what
 * a tap does and what a failed load shows. `open` returns only after the picture has loaded or
 * failed, so the tests can measure at once. The undo function of the last drawing is kept for
 * `afterEach`, which clears the page even after a failed test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { h } from 'vue'
import { drawn } from '@/host/testing'
import '@/styles/tokens.css'
import ImagePreview from './ImagePreview.vue'

let remove = () => {}
afterEach(() => remove())

const picture = (width: number, height: number) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"/>`)}`

async function open(url: string) {
  const events = { onLoad: vi.fn(), onError: vi.fn(), onClose: vi.fn() }
  const { frame, remove: undo } = drawn(() => h(ImagePreview, { visible: true, urls: [url], ...events }))
  remove = undo
  // Exactly one of the two events must have come: a picture that both loads and fails would not
  // pass.
  await vi.waitFor(() => expect(events.onLoad.mock.calls.length + events.onError.mock.calls.length).toBe(1))
  return { ...events, image: frame.querySelector('img') as HTMLElement, frame }
}

test('a picture stands in the middle, and only a tap beside it closes', async () => {
  const { image, onClose } = await open(picture(200, 100))
  const box = image.getBoundingClientRect()
  expect(box.height).toBeCloseTo(box.width / 2, 0)
  expect(box.top + box.height / 2).toBeCloseTo(innerHeight / 2, 0)
  image.click()
  expect(onClose).not.toHaveBeenCalled()
  image.parentElement?.click()
  expect(onClose).toHaveBeenCalledOnce()
})

test('a picture taller than the screen starts at its top', async () => {
  const { image } = await open(picture(100, 1000))
  expect(image.getBoundingClientRect().top).toBe(0)
})

test('a picture that does not load says so', async () => {
  const { onError, frame } = await open('data:image/png,broken')
  expect(onError).toHaveBeenCalledOnce()
  expect(frame.innerText).toContain('图片加载失败')
})
