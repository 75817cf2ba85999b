/** Between a `MapView` and the page in its frame that draws the map. */
export type MapNews = { map: 'ready' } | { map: 'begin' | 'end'; longitude: number; latitude: number }

export type MapCommand =
  | { map: 'move'; longitude: number; latitude: number; scale?: number }
  | { map: 'here'; longitude: number; latitude: number }
