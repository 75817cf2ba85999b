/**
 * A phone's bridge stands before the app's first script, and says what it is. The library that speaks with its plugins
 * comes with whoever needs one: a browser never does at the start.
 */
interface Bridge {
  isNativePlatform?: () => boolean
  getPlatform?: () => string
}
const { Capacitor: bridge } = globalThis as { Capacitor?: Bridge }

export const onPhone = bridge?.isNativePlatform?.() === true

/** "android", "ios"; "web" in a browser. */
export const phoneSystem = (onPhone && bridge?.getPlatform?.()) || 'web'
