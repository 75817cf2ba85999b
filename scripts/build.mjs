import { ensureInstalled, root } from './install.mjs'

/** Makes the app package: dist/. Tests and benchmarks call it too, and theirs must be the app that ships. */
export async function buildApp() {
  const { build } = await import('vite')
  const caller = process.env.NODE_ENV
  process.env.NODE_ENV = 'production'
  try {
    await build({ configFile: `${root}vite.config.ts`, logLevel: 'warn' })
  } finally {
    if (caller === undefined) delete process.env.NODE_ENV
    else process.env.NODE_ENV = caller
  }
}

if (process.argv[1] === new URL(import.meta.url).pathname) {
  ensureInstalled()
  await buildApp()
  console.log(`The app package is in ${root}dist/`)
}
