import { log } from './log'

/** Runs a handler of the app. One that fails must not keep the others, or a navigation, from going on. */
export function callSafely<T>(handler: () => T): T | undefined {
  try {
    return handler()
  } catch (failure) {
    log('error', '[host] handler failed:', failure)
    return undefined
  }
}
