import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { build, type InlineConfig, type Plugin, type Rolldown } from 'vite'
import { compileWhole } from './compileWhole.ts'
import { contentPolicy, withMapPolicy } from './contentPolicy.ts'
import { logPlaces } from './logPlaces.ts'
import { sandboxPages } from './phone/sandbox/pages.ts'
import { rpx } from './rpx.ts'
import { wholeImports } from './wholeImports.ts'

const src = fileURLToPath(new URL('../src/', import.meta.url))
const target = ['chrome87', 'safari14']

async function buildApart(mode: string, options: InlineConfig['build'], plugins: Plugin[] = []) {
  const result = await build({
    mode,
    configFile: false,
    root: src,
    envDir: fileURLToPath(new URL('..', import.meta.url)),
    logLevel: 'error',
    plugins: [logPlaces, ...plugins],
    resolve: { alias: { '@': src.slice(0, -1) } },
    css: { postcss: { plugins: [rpx] } },
    build: { write: false, target, copyPublicDir: false, ...options },
  })
  return [result].flat().flatMap((part) => ('output' in part ? part.output : []))
}

/** What comes late is only fetched: as a script that got lost, many engines would never ask for it again. */
function waysToAsk(part: Rolldown.OutputChunk | Rolldown.OutputAsset): string[] {
  if (part.type === 'chunk') return [part.isEntry ? 'rel="modulepreload"' : 'rel="preload" as="fetch"']
  return part.fileName.endsWith('.css') ? ['rel="preload" as="style"'] : []
}

/** The page's own files load beside the host's bridge, which must run before them and would hold them up. */
const filesFirst: Plugin = {
  name: 'files-first',
  transformIndexHtml: {
    order: 'post',
    handler(html, { bundle = {} }) {
      const files = Object.values(bundle).flatMap((part) =>
        waysToAsk(part).map((way) => `<link ${way} crossorigin href="/${part.fileName}">`),
      )
      return html.replace('<script src=', `${files.join('\n    ')}\n    <script src=`)
    },
  },
}

/** One classic script, with everything it imports. */
async function bundle(mode: string, entry: string): Promise<string> {
  const chunks = await buildApart(mode, { rollupOptions: { input: entry, output: { format: 'iife' } } })
  const script = chunks.find((part) => part.type === 'chunk')
  if (!script || chunks.length > 1) throw new Error(`${entry} has to become one script: import styles with "?inline"`)
  return script.code
}

/** What would end the script element, or hide its end, is the same in JavaScript's strings with its "<" escaped. */
const asElement = (code: string) => `<script>${code.replace(/<(?=\/script|!--)/gi, '\\x3C')}</script>`

/**
 * The pages that the app shows in frames: `src/hybrid/html/<name>/index.html`. One that loads a module script is an
 * application of its own: it shares no file with the app, so that neither makes the other's start larger. It finds the
 * host's bridge at "/hybrid/html/js/host-bridge.js". Any other runs in a sandboxed frame without an origin, where an
 * iPhone takes no file of the package for the page's own: its scripts go into the document. Each page gets its content
 * policy.
 */
export function embeddedPages(): Plugin {
  const bridge = { path: 'hybrid/html/js/host-bridge.js', entry: `${src}host/frame/inside.ts` }
  const modules: Record<string, string> = {}
  const documents = new Map<string, string>()

  const pages = `${src}hybrid/html/`
  for (const name of existsSync(pages) ? readdirSync(pages) : []) {
    const file = `${pages}${name}/index.html`
    if (!existsSync(file)) continue
    if (/<script[^>]+type="module"/.test(readFileSync(file, 'utf8'))) modules[name] = file
    else documents.set(`hybrid/html/${name}/index.html`, file)
  }

  let mode = ''
  const built = new Map<string, Promise<string>>()
  function bundled(entry: string) {
    const code = built.get(entry) ?? bundle(mode, entry)
    built.set(entry, code)
    code.catch(() => built.delete(entry))
    return code
  }

  async function buildDocument(file: string) {
    const [start = '', ...parts] = readFileSync(file, 'utf8').split(/<script src="([^"]+)"><\/script>/)
    let html = start
    for (const [at, part] of parts.entries()) {
      html += at % 2 ? part : asElement(await bundled(resolve(dirname(file), part)))
    }
    return withMapPolicy(html, mode)
  }

  return {
    name: 'embedded-pages',
    configResolved(config) {
      mode = config.mode
    },
    configureServer(server) {
      server.watcher.on('all', () => built.clear())
      server.middlewares.use((request, response, next) => {
        const path = (request.url ?? '').slice(1).replace(/\?.*/, '').replace(/\/$/, '/index.html')
        const document = documents.get(path)
        if (!document && path !== bridge.path) {
          // the server would answer with the app itself
          const isMissing =
            path.startsWith('hybrid/') && !statSync(src + decodeURI(path), { throwIfNoEntry: false })?.isFile()
          return isMissing ? response.writeHead(404).end() : next()
        }
        response.setHeader('Content-Type', document ? 'text/html; charset=utf-8' : 'text/javascript; charset=utf-8')
        response.setHeader('Cache-Control', 'no-store')
        const text = document ? buildDocument(document) : bundled(bridge.entry)
        text.then((code) => response.end(code), next)
      })
    },

    async generateBundle() {
      this.emitFile({ type: 'asset', fileName: bridge.path, source: await bundled(bridge.entry) })
      for (const [fileName, file] of documents) {
        this.emitFile({ type: 'asset', fileName, source: await buildDocument(file) })
      }
      for (const [name, input] of Object.entries(modules)) {
        const options = {
          assetsDir: `hybrid/html/${name}`,
          assetsInlineLimit: 2048,
          cssCodeSplit: false, // what comes late would ask for its styles only then
          rollupOptions: { input },
        }
        const parts = await buildApart(
          mode,
          options,
          [
            vue({ features: { optionsAPI: false } }),
            contentPolicy(),
            sandboxPages(),
            compileWhole,
            filesFirst,
            wholeImports(),
          ].flat(),
        )
        for (const part of parts) {
          const source = part.type === 'chunk' ? part.code : part.source
          this.emitFile({ type: 'asset', fileName: part.fileName, source })
        }
      }
    },
  }
}
