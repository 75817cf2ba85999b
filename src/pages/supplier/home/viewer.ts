/*
 * Describes the buyer to the decoration. The region comes from the address and goes to everybody;
 * a logged-in buyer adds a user type and the id of a saved address. Unusable coordinates or an
 * unknown user type throw, which the home page turns into its error.
 */
import { toProductRegion } from '@/base/place/region'
import { toTrimmedId } from '@/base/values'
import type { Address } from '@/shared/address/address'
import type { Viewer, ViewerRegion } from '@/store-decoration/format/runtimeContext'

/** Decorations count buyers the other way round: 1 personal, 2 enterprise. */
export function toViewerUserType(userType: unknown): 1 | 2 {
  if (userType === 2) return 1
  if (userType === 1) return 2
  throw new Error('买家用户类型无效')
}

function toCoordinate(value: unknown): number | undefined {
  // Sorted out before `Number`, which would turn null into 0, a valid coordinate.
  if (value === undefined || value === null || value === '') return undefined
  const number = Number(value)
  if (!Number.isFinite(number)) throw new Error('买家地址经纬度无效')
  return number
}

function toViewerRegion(address: Address | null): ViewerRegion | undefined {
  const lng = toCoordinate(address?.lng)
  const lat = toCoordinate(address?.lat)
  const region = toProductRegion(address)
  // Coordinates go along only with a region. Comparing with undefined keeps a 0.
  return region && { ...region, ...(lng !== undefined && { lng }), ...(lat !== undefined && { lat }) }
}

/** Who looks at a shop, and from where. */
export function buildViewer({
  isLoggedIn,
  userType,
  address,
}: {
  isLoggedIn: boolean
  userType: unknown
  address: Address | null
}): Viewer {
  const region = toViewerRegion(address)
  const place = region && { region }
  // Returns before the user type is checked, so a visitor without one does not throw.
  if (!isLoggedIn) return { mode: 'buyer-anonymous', ...place }
  const addressId = toTrimmedId(address?.addressId)
  const isSaved = addressId !== '' && addressId !== '0' // "0" is where the phone is
  return {
    mode: 'buyer-authenticated',
    userType: toViewerUserType(userType),
    ...place,
    ...(isSaved && { addressId }),
  }
}
