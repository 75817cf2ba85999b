import vue from '@vitejs/plugin-vue'
import { fileURLToPath } from 'node:url'
import { defineConfig, type Plugin } from 'vite'
import { askAhead, noWayAhead } from './scripts/askAhead.ts'
import { compileWhole } from './scripts/compileWhole.ts'
import { contentPolicy } from './scripts/contentPolicy.ts'
import { embeddedPages } from './scripts/embeddedPages.ts'
import { filesAhead } from './scripts/filesAhead.ts'
import { inlineStyles } from './scripts/inlineStyles.ts'
import { logPlaces } from './scripts/logPlaces.ts'
import { sandboxPages } from './scripts/phone/sandbox/pages.ts'
import { rpx } from './scripts/rpx.ts'
import { wholeImports } from './scripts/wholeImports.ts'

const path = (relative: string) => fileURLToPath(new URL(relative, import.meta.url))

/** Else the store library brings its tools for developers into every release. */
const storesOnly: Plugin = {
  name: 'stores-only',
  apply: 'build',
  config: () => ({ resolve: { alias: { pinia: path('./node_modules/pinia/dist/pinia.esm-browser.prod.js') } } }),
}

export default defineConfig({
  root: path('./src'),
  envDir: path('.'),
  cacheDir: path('./node_modules/.vite'),
  publicDir: path('./src/public'), // browser tests have another root
  resolve: { alias: { '@': path('./src') } },
  plugins: [
    vue({ features: { optionsAPI: false } }),
    embeddedPages(),
    contentPolicy(),
    sandboxPages(),
    logPlaces,
    inlineStyles,
    // a phone has its files at hand, and knows its buyer
    process.env.FOR_PHONE ? noWayAhead : [askAhead(), filesAhead],
    compileWhole,
    storesOnly,
    wholeImports(),
  ],
  css: { postcss: { plugins: [rpx] } },
  build: {
    outDir: path('./dist'),
    emptyOutDir: true,
    target: ['chrome87', 'safari14'],
    assetsInlineLimit: 2048,
    rolldownOptions: {
      input: { index: path('./src/index.html') },
      output: {
        codeSplitting: {
          groups: [
            { name: 'start', tags: ['$initial'], priority: 1 },
            // the phone's place is wanted on the home page, and the rest is not
            { name: 'phone', test: /@capacitor[\\/]core/, priority: 1 },
            // some 25 KB in place of many small files; with more in it a page would wait for what it has no use for
            { name: 'shared', minShareCount: 20 },
          ],
        },
      },
    },
  },
})
