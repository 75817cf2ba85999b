/*
 * Draws on the canvas of a mounted CanvasView in a real browser and judges the result by single
 * pixels, of the export as well as of the element on the page. A view of 60 by 90 is mounted
 * before each test and removed after it.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { h } from 'vue'
import { canvas, qrMatrix } from './canvas'
import CanvasView from './elements/CanvasView.vue'
import { fileExists, localSrc, writePng } from './files'
import { imageInfo } from './media'
import { drawn } from './testing'

/**
 * A pixel can be read from a canvas only, so the picture is copied to one in its natural size.
 * Alpha is cut off: a transparent pixel reads as [0, 0, 0].
 */
const pixel = async (src: string, x: number, y: number) => {
  const image = new Image()
  image.src = src
  await image.decode()
  const copy = document.createElement('canvas')
  copy.width = image.naturalWidth
  copy.height = image.naturalHeight
  const context = copy.getContext('2d')
  context?.drawImage(image, 0, 0)
  return [...(context?.getImageData(x, y, 1, 1).data.slice(0, 3) ?? [])]
}
const red = [255, 0, 0]
const green = [0, 128, 0]

/** Of one colour. */
function dataUrl(color: string) {
  const plate = document.createElement('canvas')
  plate.width = plate.height = 8
  const context = plate.getContext('2d')
  if (context) context.fillStyle = color
  context?.fillRect(0, 0, 8, 8)
  return plate.toDataURL('image/png')
}

let remove = () => {}
beforeEach(() => ({ remove } = drawn(() => h(CanvasView, { id: 'poster', width: 60, height: 90 }))))
afterEach(() => remove())

test('a picture written from its data is drawn, shown and exported in the wanted size', async () => {
  const code = await writePng(dataUrl('green'), 'code-1.png')
  expect(code).toMatch(/\/code-1\.png$/)
  expect(await fileExists(code)).toBe(true)

  const poster = canvas('poster')
  poster?.setFillStyle('red')
  poster?.fillRect(0, 0, 60, 90)
  poster?.drawImage(code, 30, 0, 30, 30)
  await poster?.draw()
  const file = (await poster?.toTempFile({ x: 0, y: 0, width: 60, height: 90, destWidth: 120, destHeight: 180 })) ?? ''
  expect(await imageInfo(file)).toMatchObject({ width: 120, height: 180 })
  // The export doubles all lengths: the green picture starts at x 30, so at 60 in the file. 50 is
  // still red, 70 is green.
  expect([await pixel(localSrc(file), 50, 10), await pixel(localSrc(file), 70, 10)]).toEqual([red, green])
  const shown = document.querySelector<HTMLCanvasElement>('#poster')?.toDataURL() ?? ''
  expect(await pixel(shown, 10, 10)).toEqual(red)

  // a second drawing replaces the first, and one that fails leaves it
  poster?.drawImage('data:,nothing', 0, 0, 1, 1)
  // The failed picture went with its own drawing, so the steps that follow start from an empty
  // list.
  await expect(poster?.draw()).rejects.toMatchObject({ errMsg: expect.stringContaining('fail') })
  poster?.setFillStyle('green')
  poster?.fillRect(0, 0, 10, 10)
  await poster?.draw()
  const next = await poster?.toTempFile({ x: 0, y: 0, width: 60, height: 90, destWidth: 60, destHeight: 90 })
  // Only 10 by 10 px were filled this time. Black at 40, 40 means transparent: nothing of the red
  // is left.
  expect([await pixel(localSrc(next ?? ''), 5, 5), await pixel(localSrc(next ?? ''), 40, 40)]).toEqual([
    green,
    [0, 0, 0],
  ])

  // afterEach calls it once more, so a second call must do no harm.
  remove()
  expect(canvas('poster')).toBeUndefined()
  await expect(writePng('data:image/png;base64,AAAA', 'x.png')).rejects.toMatchObject({ errMsg: expect.any(String) })
})

test('a QR code has a finder in three corners and no border', () => {
  const matrix = qrMatrix('A1B2C3')
  const row = (y: number, x: number) => matrix[y]?.slice(x, x + 7)
  const edge = Array(7).fill(true)
  // A finder's outer edge is seven dark modules. With a border left, these outermost rows would be
  // light.
  expect([row(0, 0), row(0, matrix.length - 7), row(matrix.length - 1, 0)]).toEqual([edge, edge, edge])
  expect(row(matrix.length - 1, matrix.length - 7)).not.toEqual(edge)
})
