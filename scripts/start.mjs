/*
 * Serves the shop on this machine together with its sandbox. Both ports are checked first, then
 * the packages, and unless `--dev` is given the app is built into its own folder before the server
 * starts. The builder and Vite are imported dynamically, because a static import would be resolved
 * before `ensureInstalled()` has run.
 */
import { ensureInstalled, root } from './install.mjs'

const sources = process.argv.includes('--dev')
const port = readPort('PORT', 4000)
const sandboxPort = readPort('SANDBOX_PORT', 4100)
const folder = `${root}.cache/start` // tests that run meanwhile build their own

ensureInstalled()

try {
  if (!sources) {
    console.log('Building the app ...')
    const { buildApp } = await import('./build.mjs')
    await buildApp({ folder })
  }
  const { runnerImport } = await import('vite')
  const { module } = await runnerImport(`${root}sandbox/serve.ts`)
  const served = await module.serveAll({ port, sandboxPort, folder: sources ? undefined : folder })
  console.log(`
  酥禾仓      ${served.url}
  Demo login  13800138000, code 123456
  Sandbox     ${served.controls}  (plays merchants, the network and the clock)

  Ctrl-C ends both.
`)
  for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, () => process.exit(0)) // all is in memory
} catch (error) {
  if (error?.code === 'ERR_MODULE_NOT_FOUND' || error?.code === 'MODULE_NOT_FOUND') {
    console.error(`A package is missing: delete node_modules and start again.\n${error.message}`)
  } else {
    console.error(error?.stack ?? error) // without the whole file that a syntax error brings along
  }
  process.exit(1)
}

function readPort(name, otherwise) {
  // An unset variable takes the default. Text such as "40a" becomes NaN, and 0 or 70000 lies
  // outside the range, so these end the process.
  const port = Number(process.env[name] || otherwise)
  if (Number.isInteger(port) && port > 0 && port < 65_536) return port
  console.error(`${name} is no port number: ${process.env[name]}`)
  process.exit(1)
}
