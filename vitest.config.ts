import { playwright } from '@vitest/browser-playwright'
import { defineConfig, mergeConfig } from 'vitest/config'
import { fileURLToPath } from 'node:url'
import { findChromium, findOldChromium } from './scripts/chromium.mjs'
import { ownSandbox, sandboxPlugin } from './sandbox/vitePlugin.ts'
import viteConfig from './vite.config.ts'

const root = fileURLToPath(new URL('.', import.meta.url))

const roads = {
  environment: 'node' as const,
  setupFiles: 'tests/roads/fixedDay.ts',
  globalSetup: 'tests/roads/build.ts',
  maxWorkers: 4, // each has a browser and a sandbox of its own
  testTimeout: 60_000,
  hookTimeout: 120_000,
}
const oldChromium = findOldChromium()

/**
 * unit: everything that needs no browser. browser: components and the host, in Chromium.
 * roads: whole roads of a buyer through the built app, against the sandbox. old-roads: some of them in an older
 * Chromium, where the machine has one.
 */
export default mergeConfig(
  viteConfig,
  defineConfig({
    root,
    test: {
      // Pinia takes a plain process for a server; here it is a phone with one buyer.
      // A test that starts the app anew registers its native plugins again.
      onConsoleLog: (text) => !/PINIA_R1004|Cannot register plugins twice/.test(text),
      setupFiles: ['scripts/patientTests.ts'],
      testTimeout: 20_000,
      hookTimeout: 60_000, // the first one of a file waits for its modules, on a busy machine for long
      expect: { poll: { timeout: 10_000 } },
      projects: [
        {
          extends: true,
          test: {
            name: 'unit',
            environment: 'node',
            setupFiles: ['scripts/fixedDay.ts', 'scripts/upToDate.ts'],
            include: ['{src,sandbox,scripts}/**/*.test.ts'],
            exclude: ['**/*.browser.test.ts', '**/node_modules/**'],
          },
        },
        {
          extends: true,
          plugins: [sandboxPlugin(ownSandbox())],
          test: {
            name: 'browser',
            include: ['{src,sandbox}/**/*.browser.test.ts'],
            browser: {
              enabled: true,
              headless: true,
              screenshotFailures: false,
              provider: playwright({ launchOptions: { executablePath: findChromium() } }),
              instances: [{ browser: 'chromium', viewport: { width: 375, height: 812 } }],
            },
          },
        },
        {
          extends: true,
          test: { ...roads, name: 'roads', include: ['tests/roads/**/*.test.ts'] },
        },
        ...(oldChromium
          ? [
              {
                extends: true as const,
                test: {
                  ...roads,
                  name: 'old-roads',
                  include: ['tests/roads/{late-files,orders}.test.ts'],
                  env: { CHROMIUM_PATH: oldChromium },
                },
              },
            ]
          : []),
      ],
    },
  }),
)
