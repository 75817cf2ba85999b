import { seam } from './seam'

export type LogLevel = 'log' | 'info' | 'warn' | 'error'

/** Texts are fixed by the callers. Never pass tokens, credentials or addresses with their query. */
export const log = seam('log.log', (level: LogLevel, text: string, detail?: unknown): void => {
  if (detail === undefined) console[level](text)
  else console[level](text, detail)
})
