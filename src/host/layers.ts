import { coverScreen } from './screen'

/** Whatever lies over the pages and takes the system back press before them: modals, sheets, previews, choosers. */
const layers: { close(): void }[] = []

/** `close` answers a back press and may decline by doing nothing; the result takes the layer off the list. */
export function openLayer(close: () => void): () => void {
  const layer = { close }
  const uncover = coverScreen()
  layers.push(layer)
  return () => {
    uncover()
    const index = layers.indexOf(layer)
    if (index >= 0) layers.splice(index, 1)
  }
}

/** The page stack asks here first; true: a layer took the press. */
export function pressLayerBack(): boolean {
  const top = layers[layers.length - 1]
  top?.close()
  return top !== undefined
}

let pageCover: (covered: boolean) => void = () => {}

/** The page stack names what hides its top page and shows it again. */
export function setPageCover(fn: (covered: boolean) => void): void {
  pageCover = fn
}

/** For a layer that counts as a page: the page below hides now, and shows again when the result is called. */
export function coverPage(): () => void {
  pageCover(true)
  return () => pageCover(false)
}
