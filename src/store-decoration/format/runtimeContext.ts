/*
 * Checks the data about a shop and its viewer and returns a rebuilt copy. Both halves are compared
 * with fixed lists of keys, and optional fields without a value are left out of the result. For
 * the viewer the mode is read first, because each mode allows different keys. The shop is checked
 * before the viewer, so its errors come first when both are wrong.
 */
import {
  expectBoolean,
  expectEnum,
  expectFiniteNumber,
  expectInteger,
  expectKeys,
  expectNonEmptyString,
  expectNonNegativeInteger,
  expectObject,
  expectString,
  optionalField,
  withDefinedOptionals,
} from './checks'
import { failValidation } from './errors'

export interface RuntimeShop {
  shopId: string
  name: string
  /** "" without one */
  logoUrl: string
  supplierId?: string
  rating?: number
  followerCount?: number
  isFollowed?: boolean
  status?: number
}

export interface ViewerRegion {
  province: string
  city: string
  district: string
  /**
   * may be given without lat, and the other way round
   */
  lng?: number
  lat?: number
}

export const VIEWER_MODES = ['buyer-anonymous', 'buyer-authenticated', 'preview-anonymous'] as const
export type ViewerMode = (typeof VIEWER_MODES)[number]

/** Who looks at the page: products and their delivery depend on it. */
export type Viewer =
  | { mode: 'buyer-anonymous'; region?: ViewerRegion }
  | { mode: 'buyer-authenticated'; userType: 1 | 2; region?: ViewerRegion; addressId?: string }
  | { mode: 'preview-anonymous' }

/** The shop that a page is drawn for, and its viewer. */
export interface RuntimeContext {
  shop: RuntimeShop
  viewer: Viewer
}

/**
 * A preview viewer has no region field, so the mode must be checked before reading it. Buyers
 * without a region give undefined as well.
 */
export const viewerRegion = (viewer: Viewer): ViewerRegion | undefined =>
  viewer.mode === 'preview-anonymous' ? undefined : viewer.region

export function validateRuntimeContext(value: unknown, path = 'runtimeContext'): RuntimeContext {
  const { shop, viewer } = expectKeys(value, path, ['shop', 'viewer'])
  return {
    shop: validateRuntimeShop(shop, `${path}.shop`),
    viewer: validateRuntimeViewer(viewer, `${path}.viewer`),
  }
}

function validateRuntimeShop(value: unknown, path: string): RuntimeShop {
  // Has to name the same keys as the optionalField calls below. A key missing here is refused as
  // unexpected; one listed here but not read below would be dropped silently.
  const optional = ['supplierId', 'rating', 'followerCount', 'isFollowed', 'status']
  const shop = expectKeys(value, path, ['shopId', 'name', 'logoUrl'], optional)
  // A rating of undefined is accepted and its key omitted. The logo must be a string but may be
  // blank, unlike the id and the name.
  return withDefinedOptionals(
    {
      shopId: expectNonEmptyString(shop.shopId, `${path}.shopId`),
      name: expectNonEmptyString(shop.name, `${path}.name`),
      logoUrl: expectString(shop.logoUrl, `${path}.logoUrl`).trim(),
    },
    {
      supplierId: optionalField(shop, 'supplierId', path, expectNonEmptyString),
      rating: optionalField(shop, 'rating', path, expectFiniteNumber),
      followerCount: optionalField(shop, 'followerCount', path, expectNonNegativeInteger),
      isFollowed: optionalField(shop, 'isFollowed', path, expectBoolean),
      status: optionalField(shop, 'status', path, expectInteger),
    },
  )
}

function validateRuntimeViewer(value: unknown, path: string): Viewer {
  // Looks at the mode alone; the full key check follows in each branch, once it is clear which
  // keys belong there.
  const mode = expectEnum(expectObject(value, path).mode, `${path}.mode`, VIEWER_MODES)
  if (mode === 'preview-anonymous') {
    // Called for its check, not its result: a preview viewer that brings a region fails with
    // UNEXPECTED_KEY.
    expectKeys(value, path, ['mode'])
    return { mode }
  }
  if (mode === 'buyer-anonymous') {
    const viewer = expectKeys(value, path, ['mode'], ['region'])
    return withDefinedOptionals({ mode }, { region: optionalField(viewer, 'region', path, validateViewerRegion) })
  }
  // Only buyer-authenticated is left at this point, the one mode with a userType, which is
  // required, and an addressId.
  const viewer = expectKeys(value, path, ['mode', 'userType'], ['region', 'addressId'])
  return withDefinedOptionals(
    { mode, userType: expectViewerUserType(viewer.userType, `${path}.userType`) },
    {
      region: optionalField(viewer, 'region', path, validateViewerRegion),
      addressId: optionalField(viewer, 'addressId', path, expectNonEmptyString),
    },
  )
}

/**
 * Two stages give two kinds of error: a value that is no integer fails in expectInteger, while 3
 * is an integer outside the choice and fails with ENUM.
 */
function expectViewerUserType(value: unknown, path: string): 1 | 2 {
  const type = expectInteger(value, path)
  return type === 1 || type === 2 ? type : failValidation(path, 'ENUM', `${path} must be one of: 1, 2`)
}

/**
 * A region can be left out altogether but not given in part: an empty city fails at region.city
 * instead of being dropped.
 */
function validateViewerRegion(value: unknown, path: string): ViewerRegion {
  const region = expectKeys(value, path, ['province', 'city', 'district'], ['lng', 'lat'])
  return withDefinedOptionals(
    {
      province: expectNonEmptyString(region.province, `${path}.province`),
      city: expectNonEmptyString(region.city, `${path}.city`),
      district: expectNonEmptyString(region.district, `${path}.district`),
    },
    {
      lng: optionalField(region, 'lng', path, expectFiniteNumber),
      lat: optionalField(region, 'lat', path, expectFiniteNumber),
    },
  )
}
