/*
 * Gets positions from the host, refuses unusable ones and turns failures into a reason and a text
 * for the buyer. Both the phone's position and a chosen place pass `validateCoordinates` before a
 * caller sees them. `getCurrentPosition` also uses `mapLocationError` to decide whether a failure
 * is a refusal to remember, and that memory stops its next call before the host is asked.
 */
import { isPermissionDenied, markPermissionDenied } from '@/base/permission'
import { hostError, type HostError } from '@/host/error'
import * as host from '@/host/location'
import { isValidCoordinate } from './coordinates'

export type LocationPick = host.ChosenPlace

export interface LocationErrorInfo {
  reason: string
  message: string
  shouldGuideToSettings: boolean
}

/**
 * Takes numbers or their text. A missing value becomes NaN and throws; null becomes 0, so a pair
 * of nulls fails as (0, 0).
 */
export function validateCoordinates(longitude: unknown, latitude: unknown): host.Position {
  const [x, y] = [Number(longitude), Number(latitude)]
  if (!isValidCoordinate(x, y)) throw new Error('定位坐标无效')
  return { longitude: x, latitude: y }
}

/**
 * Also thrown by `getCurrentPosition` itself, so a remembered refusal maps to the same text as a
 * fresh one.
 */
const PERMISSION_DENIED = 1505004

/** The first row that fits by code or text wins. */
const failures: { codes: number[]; texts: string[]; reason: string; message: string; settings?: true }[] = [
  {
    codes: [1505604],
    texts: ['provider is not find', 'failed to get provider'],
    reason: 'provider-missing',
    message: '定位组件未安装完整，请更新或重新安装应用',
  },
  {
    codes: [1505003, 3301100],
    texts: ['system location permission', 'location service disabled', '3301100'],
    reason: 'service-disabled',
    message: '请开启系统定位服务后重试',
  },
  {
    codes: [1505800],
    texts: ['high-accuracy'],
    reason: 'precise-location-denied',
    message: '请在系统设置中允许使用精确位置后重试',
    settings: true,
  },
  {
    codes: [PERMISSION_DENIED, 201],
    texts: ['auth deny', 'authorize', 'permission denied'],
    reason: 'permission-denied',
    message: '请在系统设置中允许访问位置信息后重试',
    settings: true,
  },
  {
    codes: [1505601],
    texts: ['support wgs84 only'],
    reason: 'coordinate-type-unsupported',
    message: '当前系统暂不支持该定位方式，请升级应用后重试',
  },
  { codes: [1505600], texts: ['timeout'], reason: 'timeout', message: '定位超时，请移动到开阔位置后重试' },
  {
    codes: [],
    texts: ['location result is empty', 'no location'],
    reason: 'unknown',
    message: '系统暂未返回定位结果，请移动到开阔位置后重试',
  },
]

export function mapLocationError(failure: unknown): LocationErrorInfo {
  const { errCode, code, errMsg, message } = (failure ?? {}) as Partial<HostError>
  const number = Number(errCode ?? code)
  const text = String(errMsg ?? message ?? failure).toLowerCase()
  // Goes row by row, so a text in an earlier row beats a code in a later one: code 1505600 with
  // "auth deny" is a denied permission, not a timeout. The text was put in lower case, so the
  // texts in the table must be too. Without a code the number is NaN, which no row lists.
  const known = failures.find(({ codes, texts }) => codes.includes(number) || texts.some((part) => text.includes(part)))
  return {
    reason: known?.reason ?? 'unknown',
    message: known?.message ?? '无法获取位置，请稍后重试',
    shouldGuideToSettings: known?.settings ?? false,
  }
}

/** Asks the system nothing once the buyer has refused; a refusal is remembered. */
export async function getCurrentPosition(): Promise<host.Position & { accuracy?: number }> {
  if (isPermissionDenied('location')) {
    throw hostError('getLocation:fail permission denied', { errCode: PERMISSION_DENIED })
  }
  try {
    const { longitude, latitude, accuracy } = await host.devicePosition()
    // An accuracy of 0 is passed on as undefined. Bad coordinates throw inside the `try`, but fit
    // no row and so mark no refusal.
    return { ...validateCoordinates(longitude, latitude), accuracy: accuracy || undefined }
  } catch (failure) {
    // Covers a refused precise position as well, since its row also leads to the settings.
    if (mapLocationError(failure).shouldGuideToSettings) markPermissionDenied('location')
    throw failure
  }
}

/** The chooser is a map of the app's own: it works for a buyer who keeps the phone's position private. */
export async function chooseLocation(start: Partial<host.Position>): Promise<LocationPick> {
  const { name, address, longitude, latitude } = await host.chooseLocation(start)
  return { ...validateCoordinates(longitude, latitude), name, address }
}
