import { fileURLToPath } from 'node:url'
import type { Plugin } from 'vite'

const HELPER = '\0vite/preload-helper.js'
const ours = fileURLToPath(new URL('../src/host/importWhole.ts', import.meta.url))

/** Puts the app's own `importWhole` where the build would write its helper around every `import()`. */
export function wholeImports(): Plugin {
  let isUsed = false
  return {
    name: 'whole-imports',
    apply: 'build',
    enforce: 'pre',
    config: () => ({
      build: {
        modulePreload: {
          polyfill: false,
          // a lone file would not be named
          resolveDependencies: (file, files, { hostType }) => (hostType === 'js' && !files.length ? [file] : files),
        },
      },
    }),
    load(id) {
      if (id !== HELPER) return undefined
      isUsed = true
      return `
        import { importWhole } from ${JSON.stringify(ours)}
        export const __vitePreload = importWhole
        export const __vitePreloadThunk = async (load, files) => (await importWhole(load, files))()`
    },
    buildEnd(failure) {
      if (!failure && !isUsed) this.error(`The build has another helper than ${HELPER}: lost scripts would never come.`)
    },
  }
}
