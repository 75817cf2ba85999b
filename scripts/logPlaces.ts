import { relative } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Plugin } from 'vite'

const src = fileURLToPath(new URL('../src', import.meta.url))
const CALL = /(?<![\w.$])log(?=\(\s*'(?:log|info|warn|error)')/g

/**
 * Gives each log line the place of its call, "base/request/request.ts:95", which a packed script can't tell. No line
 * moves, so the source maps stay right.
 */
export const logPlaces: Plugin = {
  name: 'log-places',
  enforce: 'pre', // the lines as they were written
  transform: {
    filter: { id: /\/src\/[^?]+\.(ts|vue)$/, code: /import \{.*\blog\b.*\} from '.*\/log'/ },
    handler(code, id) {
      const file = relative(src, id).replaceAll('\\', '/')
      const lineAt = (offset: number) => code.slice(0, offset).split('\n').length
      return {
        code: code.replace(CALL, (call, offset: number) => `${call}.at('${file}:${lineAt(offset)}')`),
        map: null,
      }
    },
  },
}
