import { after } from './clock'

/** A bad line loses some files. Each try gets on with what the one before has brought. */
export const TRIES = 5

/**
 * For a file that comes by itself, after what the buyer waits for: it is asked for until it is there, each time after a
 * longer pause. With `tries` it may also fail.
 */
export async function fetchQuietly<T>(load: () => Promise<T>, tries = Infinity): Promise<T> {
  for (let pause = 500, tried = 1; ; pause *= 2, tried++) {
    try {
      return await load()
    } catch (failure) {
      if (tried >= tries) throw failure
      await new Promise<void>((resolve) => after(pause, resolve))
    }
  }
}
