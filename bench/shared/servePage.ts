import vue from '@vitejs/plugin-vue'
import { build, preview, type InlineConfig } from 'vite'
import { sandboxPlugin } from '../../sandbox/vitePlugin'
import { rpx } from '../../scripts/rpx'

const root = `${process.cwd()}/`

/** Builds the page in `bench/<name>/` as the app is built, and names its folder. */
export async function buildPage(name: string): Promise<string> {
  const outDir = `${root}node_modules/.cache/bench-${name}`
  await build({
    configFile: false,
    root: `${root}bench/${name}`,
    envDir: root,
    publicDir: `${root}src/public`,
    logLevel: 'warn',
    build: { outDir, emptyOutDir: true },
    resolve: { alias: { '@': `${root}src` } },
    plugins: [vue({ features: { optionsAPI: false } })],
    css: { postcss: { plugins: [rpx] } },
  })
  return outDir
}

async function serve(outDir: string, o: Pick<InlineConfig, 'preview' | 'plugins'>) {
  const server = await preview({
    configFile: false,
    root,
    logLevel: 'warn',
    build: { outDir },
    ...o,
    preview: { host: '127.0.0.1', port: 0, ...o.preview },
  })
  return { url: server.resolvedUrls?.local[0] ?? '', close: () => server.close() }
}

/** The page with the sandbox behind it. */
export const servePage = async (name: string, sandbox: { port: number }) =>
  serve(await buildPage(name), { plugins: [sandboxPlugin(() => Promise.resolve(sandbox))] })

/** A built page and nothing else, as a web server has it: the platform's hosts are elsewhere. */
export const serveFolder = (folder: string) =>
  serve(folder, { preview: { cors: false, headers: { 'cache-control': 'max-age=31536000, immutable' } } })
