import { ensureInstalled, root } from './install.mjs'

/** Makes the app package: dist/. */
export async function buildApp() {
  const { build } = await import('vite')
  await build({ configFile: `${root}vite.config.ts`, logLevel: 'warn' })
}

if (process.argv[1] === new URL(import.meta.url).pathname) {
  ensureInstalled()
  await buildApp()
  console.log(`The app package is in ${root}dist/`)
}
