import { computed, shallowReactive, shallowRef } from 'vue'
import { version } from '../../package.json'
import { onAppShow } from './appLife'
import { fetchQuietly } from './fetchQuietly'
import { firstPicture } from './firstPicture'
import { frameSize } from './frameSize'
import type { Edges } from './geometry'
import { permissionStates, refreshPermissions, type PermissionStates } from './permissionStates'
import { onPhone, phoneSystem } from './phone'
import { seam } from './seam'
import { hostSettings } from './settings'

export {
  measure,
  measureAll,
  scrollIntoView,
  scrollPageTo,
  touchCount,
  touchPoint,
  type Edges,
  type ElementBox,
} from './geometry'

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

/** The same as the styles'. A phone tells its bar's room; where it tells 0, the web view itself begins below the bar. */
const leastStatusBar = onPhone ? 0 : 20

/** Only the engine's style sheets know the safe areas, so an element has to ask for them: one that is not laid out. */
function phoneInsets(): Edges {
  const probe = document.body.appendChild(document.createElement('div'))
  probe.style.display = 'none'
  const edges = ['top', 'right', 'bottom', 'left'] as const
  probe.style.padding = edges.map((edge) => `env(safe-area-inset-${edge}, 0px)`).join(' ')
  const { paddingTop, paddingRight, paddingBottom, paddingLeft } = getComputedStyle(probe)
  const insets = {
    top: Math.max(leastStatusBar, parseFloat(paddingTop)),
    right: parseFloat(paddingRight),
    bottom: parseFloat(paddingBottom),
    left: parseFloat(paddingLeft),
  }
  probe.remove()
  return insets
}

/** Each by itself: the keyboard changes only the height, and most of what is drawn asks for the width. */
const frame = shallowReactive({ width: 375, height: 812 })

/** Read when they are first asked for, and anew after a change: that works out the styles of the whole document. */
const insetsReader = shallowRef((): Edges => ({ top: leastStatusBar, right: 0, bottom: 0, left: 0 }))
const insets = computed(() => insetsReader.value())

const osName = () => ((onPhone ? phoneSystem : hostSettings().osName) === 'ios' ? 'ios' : 'android')

/** What a component works out from it follows the window: a folding phone opens, another one is turned. */
const info: SystemInfo = {
  runtime: 'app',
  get osName() {
    return osName()
  },
  get platform() {
    return osName()
  },
  get windowWidth() {
    return frame.width
  },
  get windowHeight() {
    return frame.height
  },
  get statusBarHeight() {
    return insets.value.top
  },
  get safeArea() {
    const { top, right, bottom, left } = insets.value
    return { top, right: frame.width - right, bottom: frame.height - bottom, left }
  },
  get safeAreaInsets() {
    return insets.value
  },
}

let installed = { name: version, code: version.split('.').reduce((code, part) => code * 100 + Number(part), 0) }

const readFrame = () => {
  Object.assign(frame, frameSize())
  insetsReader.value = () => phoneInsets()
}

export async function prepareSystem(): Promise<void> {
  readFrame()
  window.addEventListener('resize', readFrame)
  if (!onPhone) {
    void firstPicture().then(async () => (await fetchQuietly(() => import('./mouseTouch'))).touchWithMouse())
    return
  }
  document.documentElement.style.setProperty('--least-status-bar', `${leastStatusBar}px`)
  onAppShow(() => void refreshPermissions()) // the buyer may come from the system's settings
  await refreshPermissions()
  const { App } = await import('@capacitor/app')
  const { version, build } = await App.getInfo()
  installed = { name: version, code: Number(build) || 0 }
}

export const systemInfo = seam('system.systemInfo', (): SystemInfo => info)

export const appVersion = seam('system.appVersion', (): { name: string; code: number } => installed)

/** Some platforms lay a button of their own over the page's upper right corner; phones have none. */
export const menuButtonRect = seam(
  'system.menuButtonRect',
  (): Record<'top' | 'left' | 'right' | 'width' | 'height', number> | undefined => undefined,
)

export const authorisation = seam('system.authorisation', (): PermissionStates => permissionStates())

async function openSettings(): Promise<void> {
  const { AndroidSettings, IOSSettings, NativeSettings } = await import('capacitor-native-settings')
  await NativeSettings.open({ optionAndroid: AndroidSettings.ApplicationDetails, optionIOS: IOSSettings.App })
}

/** This app's page there. Missing in a browser. */
export const openAppSettings: (() => Promise<void>) | undefined = onPhone ? openSettings : undefined

export const rpxToPx = seam('system.rpxToPx', (n: number): number => (n * systemInfo().windowWidth) / 750)

/** "88rpx" → px text; a number counts as rpx. */
export const cssLength = seam('system.cssLength', (value: string | number): string =>
  typeof value === 'number'
    ? `${rpxToPx(value)}px`
    : value.replace(/(-?[\d.]+)rpx\b/g, (_, rpx: string) => `${rpxToPx(Number(rpx))}px`),
)
