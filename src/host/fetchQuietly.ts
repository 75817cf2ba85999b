import { after } from './clock'

/** for what somebody waits for, or has an answer without */
export const TRIES = 5

/**
 * For a file that comes after the start. A bad line loses some: it is asked for again before anybody hears, and each try
 * gets on with what the one before has brought. Without a limit of `tries` it comes in the end. `pause` in ms grows.
 */
export async function fetchQuietly<T>(load: () => Promise<T>, tries = Infinity, pause = 500): Promise<T> {
  for (let tried = 1; ; tried++, pause *= 2) {
    try {
      return await load()
    } catch (failure) {
      if (tried >= tries) throw failure
      await new Promise<void>((resolve) => after(pause, resolve))
    }
  }
}
