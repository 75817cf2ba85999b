import { createHash } from 'node:crypto'
import { fileURLToPath } from 'node:url'
import type { Plugin, Rolldown } from 'vite'
import { addInlineScript } from './contentPolicy.ts'
import { inlineStyle } from './inlineStyles.ts'

const rooms = fileURLToPath(new URL('../src/pages/', import.meta.url))

/** bytes; a smaller file costs a round trip rather than room on the line */
const LARGE = 8000

/**
 * Runs in the browser. Large files follow the first script, which has questions of its own to send, but not where the
 * document has asked what the page shows. `importWhole` takes the answers: a script that got lost while the engine itself
 * asked for it, many would never ask for again.
 */
function askFor(start: string, small: string[], large: string[], styles: string) {
  const filesAhead = new Map<string, object>()
  const ask = (files: string[]) => {
    for (const file of files) {
      const stop = new AbortController()
      const answer = fetch(file, { signal: stop.signal }).catch(() => {})
      filesAhead.set(file, { answer, stop })
    }
  }
  Object.assign(globalThis, { filesAhead })
  ask(small)
  document.head.insertAdjacentHTML('beforeend', styles)
  const { askedAhead } = globalThis as { askedAhead?: Map<string, unknown> }
  if (askedAhead && askedAhead.size > 1) return ask(large) // the other one is for the pictures' hosts
  new PerformanceObserver((loaded, observer) => {
    if (!loaded.getEntries().some(({ name }) => name.endsWith(start))) return
    observer.disconnect()
    ask(large)
  }).observe({ type: 'resource', buffered: true })
}

/**
 * What a chunk can't run without, itself included, but for what is known. Its own styles come after those of what it is
 * made of, which they may change.
 */
function filesOf(bundle: Rolldown.OutputBundle, name: string, known = new Set<string>(), files = new Set<string>()) {
  if (files.has(name) || known.has(name)) return files
  files.add(name)
  const chunk = bundle[name]
  if (chunk?.type !== 'chunk') return files
  for (const one of [...chunk.imports, ...(chunk.viteMetadata?.importedCss ?? [])]) filesOf(bundle, one, known, files)
  return files
}

/** A small script for each page, at its address below the folder. */
function listFiles(bundle: Rolldown.OutputBundle) {
  const chunks = Object.values(bundle).filter((part) => part.type === 'chunk')
  const start = chunks.find(({ isEntry }) => isEntry)
  const opener = chunks.find(({ moduleIds }) => moduleIds.some((id) => id.endsWith('/src/config/pageFiles.ts')))
  const known = filesOf(bundle, start?.fileName ?? '')
  const scripts = chunks.flatMap(({ facadeModuleId, fileName }) => {
    const [, page] =
      /^(.+)\.vue$/.exec(facadeModuleId?.startsWith(rooms) ? facadeModuleId.slice(rooms.length) : '') ?? []
    if (!page || page.includes('/components/') || !opener) return []
    const files = [opener.fileName, ...filesOf(bundle, fileName, known)]
    const sizeOf = (file: string) => (bundle[file]?.type === 'chunk' ? bundle[file].code.length : 0)
    const small = files.filter((file) => sizeOf(file) > 0 && sizeOf(file) <= LARGE)
    const lists = [small, files.filter((file) => sizeOf(file) > LARGE)].map((list) => list.map((file) => `/${file}`))
    const styles = files.flatMap((file) => inlineStyle(bundle, file) ?? []).join('')
    return {
      page,
      source: `(${askFor.toString()})(${JSON.stringify([start?.fileName, ...lists, styles]).slice(1, -1)})`,
    }
  })
  const hash = createHash('sha256').update(JSON.stringify(scripts)).digest('hex').slice(0, 8)
  return { folder: `assets/ahead-${hash}/`, scripts }
}

/**
 * Who comes from a link gets the files of its page beside the first script, which would ask for them only once it runs.
 * The home page is in that script.
 */
export const filesAhead: Plugin = {
  name: 'files-ahead',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler(html, { path, bundle }) {
      if (path !== '/index.html' || !bundle) return html
      const { folder } = listFiles(bundle)
      const script = `(p=>p&&import("/${folder}"+p[1]+".js").catch(()=>{}))(/^\\/pages\\/(?!home\\/)([\\w/-]+)$/.exec(location.pathname))`
      return addInlineScript(html, '</head>', script)
    },
  },
  generateBundle: {
    order: 'post',
    handler(_, bundle) {
      const { folder, scripts } = listFiles(bundle)
      for (const { page, source } of scripts) this.emitFile({ type: 'asset', fileName: `${folder}${page}.js`, source })
    },
  },
}
