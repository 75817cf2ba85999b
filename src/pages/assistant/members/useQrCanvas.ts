/*
 * Turns a text into a matrix of dark and light modules, keeps it, and paints it on a canvas, again
 * whenever the pixel size changes.
 */
import { nextTick, ref, shallowRef, watch } from 'vue'
import { canvas, qrMatrix } from '@/host/canvas'
import { rpxToPx } from '@/host/system'

/** Draws a QR code on the `CanvasView` with this id. */
export function useQrCanvas({
  canvasId,
  sizeRpx = 248,
  quietZoneModules = 4,
}: {
  canvasId: string
  sizeRpx?: number
  /** white modules that a reader needs on every side */
  quietZoneModules?: number
}) {
  const matrix = shallowRef<boolean[][]>([])
  const ready = ref(false)

  async function draw(): Promise<void> {
    const target = canvas(canvasId)
    if (!target || !matrix.value.length) return
    const width = rpxToPx(sizeRpx)
    // The quiet zone counts on both sides: 21 modules with 4 around make 29, so a width of 124
    // gives about 4.28 pixels each, drawn as squares of 5.
    const module = width / (matrix.value.length + 2 * quietZoneModules)
    const side = Math.ceil(module) // neighbours overlap, else hairlines show between them
    target.setFillStyle('#ffffff')
    target.fillRect(0, 0, width, width)
    target.setFillStyle('#1d2129')
    matrix.value.forEach((row, y) =>
      row.forEach((isDark, x) => {
        if (isDark) target.fillRect((x + quietZoneModules) * module, (y + quietZoneModules) * module, side, side)
      }),
    )
    await target.draw()
  }

  watch(() => rpxToPx(sizeRpx), draw, { flush: 'post' })

  async function generate(text: string): Promise<void> {
    const content = text.trim()
    matrix.value = content ? qrMatrix(content) : []
    ready.value = content !== ''
    // Lets Vue render what the new state changes before the canvas is looked up.
    await nextTick()
    await draw()
  }

  return { matrix, ready, generate, draw }
}
