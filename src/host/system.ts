import { seam } from './seam'

export type Edges = Record<'top' | 'right' | 'bottom' | 'left', number>
export interface SystemInfo {
  runtime: 'app'
  osName: 'android' | 'ios'
  platform: 'android' | 'ios'
  windowWidth: number
  windowHeight: number
  statusBarHeight: number
  /** `bottom` is the y of the lower edge */
  safeArea: Edges
  /** distances from the frame's edges */
  safeAreaInsets: Edges
}
export type Authorisation = 'authorized' | 'denied' | 'not determined'
export type ElementBox = { id: string } & Record<
  keyof Edges | 'width' | 'height' | 'scrollTop' | 'scrollLeft' | 'scrollHeight',
  number
>

export const systemInfo = seam('system.systemInfo', (): SystemInfo => ({
  runtime: 'app',
  osName: 'android',
  platform: 'android',
  windowWidth: 375,
  windowHeight: 812,
  statusBarHeight: 20,
  safeArea: { top: 20, right: 375, bottom: 812, left: 0 },
  safeAreaInsets: { top: 20, right: 0, bottom: 0, left: 0 },
}))
export const appVersion = seam('system.appVersion', (): { name: string; code: number } => ({
  name: '1.0.0',
  code: 10000,
}))
export const menuButtonRect = seam('system.menuButtonRect', (): undefined => undefined)
export const authorisation = seam(
  'system.authorisation',
  (): Record<'locationAuthorized' | 'cameraAuthorized' | 'albumAuthorized', Authorisation> => ({
    locationAuthorized: 'not determined',
    cameraAuthorized: 'not determined',
    albumAuthorized: 'authorized',
  }),
)
/** Missing in a browser. */
export const openAppSettings: (() => Promise<void>) | undefined = undefined
export const rpxToPx = seam('system.rpxToPx', (n: number): number => (n * systemInfo().windowWidth) / 750)
/** "88rpx" → px text; a number counts as rpx. */
export const cssLength = seam('system.cssLength', (value: string | number): string => {
  const rpx = typeof value === 'number' ? value : /^(-?[\d.]+)rpx$/.exec(value)?.[1]
  return rpx === undefined ? String(value) : `${rpxToPx(Number(rpx))}px`
})
export const measure = seam(
  'system.measure',
  async (_selector: string, _scope?: object): Promise<ElementBox | undefined> => undefined,
)
export const measureAll = seam('system.measureAll', async (_selector: string): Promise<ElementBox[]> => [])
export const scrollIntoView = seam(
  'system.scrollIntoView',
  (_selector: string, _o?: { animated?: boolean }): void => {},
)
export const touchPoint = seam('system.touchPoint', (_event: Event): { x: number; y: number } | undefined => undefined)
export const touchCount = seam('system.touchCount', (_event: Event): number => 0)
