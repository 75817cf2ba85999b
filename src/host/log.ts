import { seam } from './seam'

export type LogLevel = 'log' | 'info' | 'warn' | 'error'
type Log = (level: LogLevel, text: string, detail?: unknown) => void

/** of the call that is being written, with a blank after it */
let place = ''

const write: Log = seam('log.log', (level, text, detail) => {
  if (detail === undefined) console[level](place + text)
  else console[level](place + text, detail)
})

/** Texts are fixed by the callers. Never pass tokens, credentials or addresses with their query. */
export const log: Log = Object.assign(write, {
  /** The build puts it into every call: scripts/logPlaces.ts. */
  at:
    (called: string): Log =>
    (...line) => {
      place = `${called} `
      write(...line)
      place = ''
    },
})
