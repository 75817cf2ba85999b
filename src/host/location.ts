import { hostError } from './error'
import { centreOf } from './maps'
import { seam } from './seam'

/** GCJ-02, as every position the app handles. */
export interface Position {
  longitude: number
  latitude: number
}
export interface ChosenPlace extends Position {
  name: string
  address: string
}

export const devicePosition = seam('location.devicePosition', async (): Promise<Position & { accuracy: number }> =>
  Promise.reject(hostError('getLocation:fail no location')),
)
export const chooseLocation = seam(
  'location.chooseLocation',
  async (_o: Partial<Position> & { keyword?: string }): Promise<ChosenPlace> =>
    Promise.reject(hostError('chooseLocation:fail cancel')),
)
/** Centre of the `MapView` with this id. */
export const mapCentre = seam('location.mapCentre', async (id: string): Promise<Position> => {
  const centre = centreOf(id)
  if (!centre) throw hostError('getCenterLocation:fail no map')
  return centre
})
