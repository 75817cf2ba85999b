import { Capacitor } from '@capacitor/core'
import { version } from '../../package.json'
import { onAppShow } from './appLife'
import { touchWithMouse } from './mouseTouch'
import { permissionStates, refreshPermissions, type PermissionStates } from './permissionStates'
import { phonePlugin } from './phonePlugin'
import { seam } from './seam'
import { hostSettings } from './settings'

export { measure, measureAll, scrollIntoView, touchCount, touchPoint, type ElementBox } from './geometry'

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

const onPhone = Capacitor.isNativePlatform()

/** Pages lay themselves out below a status bar, so there always is one. */
const leastStatusBar = 20

function describe(width: number, height: number, phone: Edges): SystemInfo {
  const osName = (onPhone ? Capacitor.getPlatform() : hostSettings().osName) === 'ios' ? 'ios' : 'android'
  const insets = { ...phone, top: phone.top || leastStatusBar }
  return {
    runtime: 'app',
    osName,
    platform: osName,
    windowWidth: width,
    windowHeight: height,
    statusBarHeight: insets.top,
    safeArea: { top: insets.top, right: width - insets.right, bottom: height - insets.bottom, left: insets.left },
    safeAreaInsets: insets,
  }
}

let info = describe(375, 812, { top: 0, right: 0, bottom: 0, left: 0 })
let installed = { name: version, code: version.split('.').reduce((code, part) => code * 100 + Number(part), 0) }

/** Only the engine's style sheets know the safe areas, so an element has to ask for them: one that is not laid out. */
function phoneInsets(): Edges {
  const probe = document.body.appendChild(document.createElement('div'))
  probe.style.display = 'none'
  const edges = ['top', 'right', 'bottom', 'left'] as const
  probe.style.padding = edges.map((edge) => `env(safe-area-inset-${edge}, 0px)`).join(' ')
  const { paddingTop, paddingRight, paddingBottom, paddingLeft } = getComputedStyle(probe)
  const insets = {
    top: parseFloat(paddingTop),
    right: parseFloat(paddingRight),
    bottom: parseFloat(paddingBottom),
    left: parseFloat(paddingLeft),
  }
  probe.remove()
  return insets
}

function readFrame(): void {
  info = describe(document.body.clientWidth, document.body.clientHeight, phoneInsets())
  const { style } = document.documentElement
  style.setProperty('--safe-top', `${info.safeAreaInsets.top}px`)
  style.setProperty('--safe-bottom', `${info.safeAreaInsets.bottom}px`)
}

export async function prepareSystem(): Promise<void> {
  readFrame()
  window.addEventListener('resize', readFrame)
  if (!onPhone) return touchWithMouse()
  onAppShow(() => void refreshPermissions()) // the buyer may come from the system's settings
  await refreshPermissions()
  const { App } = await import('@capacitor/app')
  const { version, build } = await App.getInfo()
  installed = { name: version, code: Number(build) || 0 }
}

export const systemInfo = seam('system.systemInfo', (): SystemInfo => info)

export const appVersion = seam('system.appVersion', (): { name: string; code: number } => installed)

export const menuButtonRect = seam('system.menuButtonRect', (): undefined => undefined)

export const authorisation = seam('system.authorisation', (): PermissionStates => permissionStates())

/** Missing in a browser. */
export const openAppSettings: (() => Promise<void>) | undefined = onPhone ? () => phonePlugin.openSettings() : undefined

export const rpxToPx = seam('system.rpxToPx', (n: number): number => (n * systemInfo().windowWidth) / 750)

/** "88rpx" → px text; a number counts as rpx. */
export const cssLength = seam('system.cssLength', (value: string | number): string =>
  typeof value === 'number'
    ? `${rpxToPx(value)}px`
    : value.replace(/(-?[\d.]+)rpx\b/g, (_, rpx: string) => `${rpxToPx(Number(rpx))}px`),
)
