import type { Position } from './gcj02'
import { registry } from './registry'

/** The centres of the maps on the app's pages, by the id of the `MapView`. */
export const mapCentres = registry<() => Position>()
