import { whileDialog } from './appLife'
import { steadyNow } from './clock'

/** ms: a second tap within them belongs to the same wish, as the chooser is only just coming up. */
const DOUBLE_TAP = 500

let open: { since: number; cancel(): void } | undefined

/** Old browsers send nothing when a chooser is closed without a choice: the window's focus or a touch tells as much. */
const backOnPage = () =>
  new Promise<unknown>((resolve) => {
    for (const sign of ['focus', 'pointerdown']) window.addEventListener(sign, resolve, { once: true })
  })

/**
 * The browser's own choice of pictures, or its camera; nothing when the buyer cancels. Safari opens it only within the
 * tap: nothing may be loaded before.
 *
 * Where no event tells of a cancellation, the next chooser ends the former one when it ends itself. Nothing ends it
 * sooner: phones may still be preparing the photos when the buyer is back on the page, and taps a second time.
 */
export function openFileDialog(multiple: boolean, camera: boolean): Promise<File[]> {
  if (open && steadyNow() - open.since < DOUBLE_TAP) return Promise.resolve([])
  const former = open
  const input = document.createElement('input')
  Object.assign(input, { type: 'file', accept: 'image/*', multiple, hidden: true })
  if (camera) input.capture = 'environment'
  document.body.append(input) // some engines forget one that is not in the document
  const chosen = new Promise<File[]>((resolve) => {
    const end = (files: File[]) => {
      if (open === mine) open = undefined
      input.remove()
      resolve(files)
      former?.cancel()
    }
    const mine = (open = { since: steadyNow(), cancel: () => end([]) })
    input.onchange = () => end([...(input.files ?? [])])
    input.oncancel = mine.cancel
  })
  void whileDialog(() => Promise.race([chosen, backOnPage()]))
  input.click()
  return chosen
}
