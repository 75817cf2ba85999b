import { encodeQR } from 'qr'
import { hostError, reasonOf } from './error'
import { localSrc } from './files'
import { addPng, type LocalPath } from './localFiles'
import { registry } from './registry'
import { seam } from './seam'

/** Units are px of the `CanvasView`. Nothing shows before `draw`. */
export interface HostCanvas {
  setFillStyle(color: string): void
  fillRect(x: number, y: number, width: number, height: number): void
  /** A remote image goes through `imageInfo` first, else the export is refused. */
  drawImage(src: LocalPath, x: number, y: number, width: number, height: number): void
  /** Replaces the old content; resolves when everything is drawn. */
  draw(): Promise<void>
  /** A PNG of the drawn content. */
  toTempFile(o: {
    x: number
    y: number
    width: number
    height: number
    destWidth: number
    destHeight: number
  }): Promise<LocalPath>
}

interface Picture {
  steps: ((context: CanvasRenderingContext2D) => void)[]
  images: HTMLImageElement[]
}
const emptyPicture = (): Picture => ({ steps: [], images: [] })

function paint(element: HTMLCanvasElement, picture: Picture, arrange: (context: CanvasRenderingContext2D) => void) {
  const context = element.getContext('2d')
  if (!context) throw new Error('no drawing context')
  arrange(context)
  for (const step of picture.steps) step(context)
}

export function createCanvas(element: HTMLCanvasElement, size: { width: number; height: number }): HostCanvas {
  let next = emptyPicture()
  let shown = emptyPicture()
  let drawings = Promise.resolve()

  async function show(picture: Picture): Promise<void> {
    await Promise.all(picture.images.map((image) => image.decode()))
    const density = window.devicePixelRatio
    element.width = Math.round(size.width * density) // this empties it too
    element.height = Math.round(size.height * density)
    paint(element, picture, (context) => context.scale(density, density))
    shown = picture
  }

  return {
    setFillStyle(color) {
      next.steps.push((context) => (context.fillStyle = color))
    },
    fillRect(...box) {
      next.steps.push((context) => context.fillRect(...box))
    },
    drawImage(src, ...box) {
      const image = new Image()
      image.src = localSrc(src)
      next.images.push(image)
      next.steps.push((context) => context.drawImage(image, ...box))
    },
    draw() {
      const picture = next
      next = emptyPicture()
      const drawn = drawings
        .then(() => show(picture))
        .catch((failure) => {
          throw hostError(`canvasDraw:fail ${reasonOf(failure)}`)
        })
      drawings = drawn.catch(() => {})
      return drawn
    },
    async toTempFile({ x, y, width, height, destWidth, destHeight }) {
      // drawn anew at the wanted size, so that it is as sharp on a phone with few pixels
      const copy = document.createElement('canvas')
      copy.width = destWidth
      copy.height = destHeight
      try {
        paint(copy, shown, (context) => {
          context.scale(destWidth / width, destHeight / height)
          context.translate(-x, -y)
        })
        return await addPng(copy, `${element.id}.png`)
      } catch (failure) {
        throw hostError(`canvasToTempFilePath:fail ${reasonOf(failure)}`)
      }
    },
  }
}

export const canvases = registry<HostCanvas>()

/** Of the `CanvasView` with this id; undefined until the element is rendered. */
export const canvas = seam('canvas.canvas', (id: string): HostCanvas | undefined => canvases.find(id))

/** The modules of a QR code, true for dark, without a quiet zone. Up to 30 % of it may be covered. */
export const qrMatrix = seam('canvas.qrMatrix', (text: string): boolean[][] =>
  // the encoder always draws a border
  encodeQR(text, 'raw', { ecc: 'high', border: 1 })
    .slice(1, -1)
    .map((row) => row.slice(1, -1)),
)
