import { createHash } from 'node:crypto'
import { readFileSync, statSync } from 'node:fs'
import { request, type IncomingMessage, type ServerResponse } from 'node:http'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Connect, Plugin, ViteDevServer } from 'vite'
import type { Sandbox, startSandbox as StartSandbox } from './server'

const folder = fileURLToPath(new URL('.', import.meta.url))
const browserFile = (name: string) => readFileSync(`${folder}browser/${name}`, 'utf8')

/** Another content has another address: what was fetched is never asked for again. */
const hasHash = (path: string) => /^\/(assets|hybrid\/html\/chat)\/.+\.(js|css)$/.test(path)

/** Holds the app's own scripts back until the service worker has the page; the browser may load them meanwhile. */
function throughWorker(html: string, port: number, before: string): string {
  const entries: string[] = []
  const without = html.replace(/<script type="module"[^>]* src="([^"]+)"[^>]*><\/script>/g, (tag, src: string) => {
    if (src.startsWith('/@')) return tag // the dev server's own
    entries.push(src)
    return `<link rel="modulepreload" crossorigin href="${src}">`
  })
  let ahead = ''
  const later = without.replace(/<script id="ask-ahead">(.*?)<\/script>/s, (_, script: string) => {
    ahead = script // the platform is not there yet
    return ''
  })
  const sandbox = `http://127.0.0.1:${port}`
  const script = `${before}\n${browserFile('page.mjs')}\nstartApp(${JSON.stringify({ sandbox, entries, ahead })})`
  const hash = createHash('sha256').update(script).digest('base64')
  return later
    .replace("script-src 'self'", `script-src 'self' 'sha256-${hash}'`)
    .replace("frame-src 'self'", `frame-src 'self' ${sandbox}`) // pages of the web and other apps live there
    .replace('</body>', () => `<script type="module">${script}</script></body>`)
}

const passOn =
  (sandbox: () => Promise<{ port: number }>): Connect.NextHandleFunction =>
  (from, to, next) => {
    if (!from.url?.startsWith('/__sandbox/')) return next()
    if (from.url === '/__sandbox/worker.js') {
      to.setHeader('content-type', 'text/javascript')
      to.setHeader('service-worker-allowed', '/')
      to.end(browserFile('worker.js'))
      return
    }
    sandbox().then(({ port }) => forward(port, from.url?.slice('/__sandbox'.length) ?? '', from, to), next)
  }

function forward(port: number, path: string, from: IncomingMessage, to: ServerResponse) {
  const { method, headers } = from
  const there = request({ host: '127.0.0.1', port, path, method, headers }, (answer) => {
    to.writeHead(answer.statusCode ?? 500, answer.headers)
    answer.pipe(to)
    answer.on('error', () => to.destroy())
  })
  there.on('error', () => (to.headersSent ? to.destroy() : to.writeHead(502, { 'x-sandbox-drop': '1' }).end()))
  to.on('close', () => there.destroy())
  from.pipe(there)
}

/**
 * Lets a Vite server serve the app together with the platform: its https hosts answer from the sandbox. Only servers
 * use it, so that nothing of it is in a built app. The script `before` runs in the page before the app does.
 */
export function sandboxPlugin(find: (server?: ViteDevServer) => Promise<{ port: number }>, before = ''): Plugin {
  let sandbox = () => find()
  return {
    name: 'sandbox',
    apply: 'serve',
    configureServer(server) {
      sandbox = () => find(server)
      server.middlewares.use(passOn(sandbox))
    },
    transformIndexHtml: {
      order: 'post',
      handler: async (html, { path }) =>
        path === '/index.html' ? throughWorker(html, (await sandbox()).port, before) : html,
    },
    configurePreviewServer({ config, middlewares }) {
      const file = (path: string) => join(config.build.outDir, path)
      const isFile = (path: string) => statSync(file(path), { throwIfNoEntry: false })?.isFile()
      middlewares.use(passOn(sandbox))
      middlewares.use((from, to, next) => {
        const { pathname } = new URL(from.url ?? '/', 'http://app')
        // a frame is never given the app in place of a missing page
        if (pathname.startsWith('/hybrid/') && !isFile(decodeURI(pathname.replace(/\/$/, '/index.html')))) {
          return to.writeHead(404).end()
        }
        if (hasHash(pathname) && isFile(pathname)) to.setHeader('cache-control', 'max-age=31536000, immutable')
        const wantsPage = from.method === 'GET' && from.headers.accept?.includes('text/html')
        if (!wantsPage || (pathname !== '/index.html' && isFile(decodeURI(pathname)))) return next()
        sandbox().then(({ port }) => {
          to.setHeader('content-type', 'text/html')
          to.setHeader('cache-control', 'no-cache')
          to.end(throughWorker(readFileSync(file('index.html'), 'utf8'), port, before))
        }, next)
      })
    },
  }
}

/** A syntax error brings the whole file along: the line would be out of sight. */
const reason = (error: unknown) => (error instanceof Error ? error.stack : error)

/**
 * A sandbox inside a development server: it starts when it is first asked for and ends with the server. A change of its
 * code starts it anew, with the seed data.
 */
export function ownSandbox(o: Parameters<typeof StartSandbox>[0] = {}) {
  let running: Promise<Sandbox> | undefined

  const load = (server: ViteDevServer) =>
    server.ssrLoadModule(`${folder}server.ts`) as Promise<{ startSandbox: typeof StartSandbox }>

  async function startAnew(server: ViteDevServer, before?: Promise<Sandbox>): Promise<Sandbox> {
    const old = await before?.catch(() => undefined)
    server.moduleGraph.invalidateAll()
    let code: Awaited<ReturnType<typeof load>>
    try {
      code = await load(server)
    } catch (error) {
      if (!old) throw error
      console.error('[sandbox] stays as it was:', reason(error))
      return old
    }
    await old?.close()
    return code.startSandbox(o)
  }

  return (server?: ViteDevServer): Promise<Sandbox> => {
    if (running) return running
    if (!server) throw new Error('Only a development server has a sandbox of its own.')
    let soon: NodeJS.Timeout
    server.watcher.add(folder).on('all', (_, file) => {
      if (!file.startsWith(folder) || file.endsWith('.test.ts')) return
      clearTimeout(soon)
      soon = setTimeout(() => {
        running = startAnew(server, running)
        running.catch((error: unknown) => console.error('[sandbox] waits for its next change:', reason(error)))
      }, 100)
    })
    server.httpServer?.once('close', () => void running?.then((sandbox) => sandbox.close()).catch(() => {}))
    return (running = startAnew(server))
  }
}
