import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { build, type InlineConfig, type Plugin } from 'vite'
import { compileWhole } from './compileWhole.ts'
import { contentPolicy, withMapPolicy } from './contentPolicy.ts'
import { logPlaces } from './logPlaces.ts'
import { sandboxPages } from './phone/sandbox/pages.ts'
import { rpx } from './rpx.ts'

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

/** The page's own files load beside the host's bridge, which must run before them and would hold them up. */
const filesFirst: Plugin = {
  name: 'files-first',
  transformIndexHtml: {
    order: 'post',
    handler: (html) => {
      const files = [
        ...html.matchAll(
          /<script type="module" crossorigin src="([^"]+)"|<link rel="stylesheet" crossorigin href="([^"]+)"/g,
        ),
      ].map(([, script, styles]) =>
        script
          ? `<link rel="modulepreload" crossorigin href="${script}">`
          : `<link rel="preload" as="style" crossorigin href="${styles}">`,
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

/**
 * The pages that the app shows in frames: `src/hybrid/html/<name>/index.html`. One that loads a module script is an
 * application of its own: it shares no file with the app, so that neither makes the other's start larger. Any other
 * runs in a sandboxed frame, where modules and foreign style sheets don't load: its document goes into the package as it
 * is, and the `index.ts` beside it becomes the classic script `index.js`. All of them find the host's bridge at
 * "/hybrid/html/js/host-bridge.js", and each gets its content policy.
 */
export function embeddedPages(): Plugin {
  const modules: Record<string, string> = {}
  const documents = new Map<string, string>()
  const scripts = new Map([['hybrid/html/js/host-bridge.js', `${src}host/frame/inside.ts`]])

  const pages = `${src}hybrid/html/`
  for (const name of existsSync(pages) ? readdirSync(pages) : []) {
    const file = `${pages}${name}/index.html`
    if (!existsSync(file)) continue
    if (/<script[^>]+type="module"/.test(readFileSync(file, 'utf8'))) {
      modules[name] = file
    } else {
      documents.set(`hybrid/html/${name}/index.html`, file)
      scripts.set(`hybrid/html/${name}/index.js`, `${pages}${name}/index.ts`)
    }
  }

  let mode = ''
  const readDocument = (file: string) => withMapPolicy(readFileSync(file, 'utf8'), mode)

  return {
    name: 'embedded-pages',
    configResolved(config) {
      mode = config.mode
    },
    configureServer(server) {
      const built = new Map<string, Promise<string>>()
      server.watcher.on('all', () => built.clear())
      const bundled = (entry: string) => {
        const code = built.get(entry) ?? bundle(mode, entry)
        built.set(entry, code)
        code.catch(() => built.delete(entry))
        return code
      }
      server.middlewares.use((request, response, next) => {
        const path = (request.url ?? '').slice(1).replace(/\?.*/, '').replace(/\/$/, '/index.html')
        const [document, script] = [documents.get(path), scripts.get(path)]
        if (!document && !script) {
          // the server would answer with the app itself
          const isMissing =
            path.startsWith('hybrid/') && !statSync(src + decodeURI(path), { throwIfNoEntry: false })?.isFile()
          return isMissing ? response.writeHead(404).end() : next()
        }
        response.setHeader('Content-Type', document ? 'text/html; charset=utf-8' : 'text/javascript; charset=utf-8')
        response.setHeader('Cache-Control', 'no-store')
        if (document) response.end(readDocument(document))
        else if (script) bundled(script).then((code) => response.end(code), next)
      })
    },

    async generateBundle() {
      for (const [fileName, file] of documents) {
        this.emitFile({ type: 'asset', fileName, source: readDocument(file) })
      }
      for (const [fileName, entry] of scripts) {
        this.emitFile({ type: 'asset', fileName, source: await bundle(mode, entry) })
      }
      for (const [name, input] of Object.entries(modules)) {
        const options = { assetsDir: `hybrid/html/${name}`, assetsInlineLimit: 2048, rollupOptions: { input } }
        const parts = await buildApart(
          mode,
          options,
          [vue({ features: { optionsAPI: false } }), contentPolicy(), sandboxPages(), compileWhole, filesFirst].flat(),
        )
        for (const part of parts) {
          const source = part.type === 'chunk' ? part.code : part.source
          this.emitFile({ type: 'asset', fileName: part.fileName, source })
        }
      }
    },
  }
}
