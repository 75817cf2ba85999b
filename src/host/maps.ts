import type { Position } from './gcj02'

/** The centres of the maps on the app's pages, by the id of the `MapView`. */
const centres = new Map<string, () => Position>()

export function registerMap(id: string, centre: () => Position): () => void {
  centres.set(id, centre)
  return () => {
    if (centres.get(id) === centre) centres.delete(id)
  }
}

export const centreOf = (id: string): Position | undefined => centres.get(id)?.()
