import { createServer as createProbe, type AddressInfo } from 'node:net'
import { fileURLToPath } from 'node:url'
import { createServer, preview, type Plugin } from 'vite'
import { testedApp } from '../scripts/build.mjs'
import { startSandbox } from './server'
import { ownSandbox, sandboxPlugin } from './vitePlugin'

export { startSandbox }

const root = fileURLToPath(new URL('..', import.meta.url))
const host = '127.0.0.1'

function loseOnce(files: Pick<RegExp, 'test'>): Plugin {
  const asked = new Set<string>()
  return {
    name: 'lose-once',
    configurePreviewServer({ middlewares }) {
      middlewares.use(({ url = '' }, answer, next) => {
        if (!files.test(url) || asked.has(url)) return next()
        asked.add(url)
        answer.writeHead(503).end()
      })
    },
  }
}

interface Serving {
  sandbox: { port: number }
  port?: number
  folder?: string
  /** files that get lost at their first request */
  lost?: Pick<RegExp, 'test'>
  /** a script that runs in the page before the app */
  before?: string
}

/** Serves the app as it ships (`buildApp` made it) against this sandbox; by itself on a free port. */
export async function serveApp({ sandbox, port = 0, folder = testedApp, lost, before }: Serving) {
  const server = await preview({
    configFile: false,
    root,
    logLevel: 'warn',
    build: { outDir: folder },
    preview: { host, port, cors: false }, // its answers would differ by who asks, and be asked for twice
    plugins: [lost && loseOnce(lost), sandboxPlugin(() => Promise.resolve(sandbox), before)],
  })
  const address = server.httpServer.address() as AddressInfo
  return { url: `http://${host}:${address.port}/`, close: () => server.close() }
}

/** The same from the sources: what changes shows at once. */
async function serveSources({ sandboxPort, port }: { sandboxPort: number; port: number }) {
  const sandbox = ownSandbox({ port: sandboxPort, latency: true })
  const server = await createServer({
    configFile: `${root}vite.config.ts`,
    server: { host, port },
    plugins: [sandboxPlugin(sandbox)],
  })
  await server.listen()
  await sandbox(server)
  return server.resolvedUrls?.local[0] ?? ''
}

/** The port, or the next one that nothing listens on. */
async function freePort(port: number): Promise<number> {
  const probe = createProbe()
  const free = await new Promise((done) => {
    probe.once('error', () => done(false))
    probe.listen(port, host, () => probe.close(() => done(true)))
  })
  return free ? port : freePort(port + 1)
}

/**
 * What `npm start` shows: the platform and the app beside it, on the wished ports or the next free ones. Without a
 * folder of the built app it is served from the sources.
 */
export async function serveAll(o: { port: number; sandboxPort: number; folder?: string }) {
  const sandboxPort = await freePort(o.sandboxPort)
  const port = await freePort(o.port)
  const controls = `http://${host}:${sandboxPort}/`
  if (!o.folder) return { controls, url: await serveSources({ sandboxPort, port }) }
  const sandbox = await startSandbox({ port: sandboxPort, latency: true })
  return { controls, url: (await serveApp({ sandbox, port, folder: o.folder })).url }
}
