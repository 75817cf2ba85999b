import vue from '@vitejs/plugin-vue'
import { build, preview } from 'vite'
import { sandboxPlugin } from '../../sandbox/vitePlugin'
import { rpx } from '../../scripts/rpx'

const root = `${process.cwd()}/`

/** Builds the page in `bench/<name>/` as the app is built, and serves it with the sandbox behind it. */
export async function servePage(name: string, sandbox: { port: number }) {
  const outDir = `${root}node_modules/.cache/bench-${name}`
  const config = {
    configFile: false,
    root: `${root}bench/${name}`,
    envDir: root,
    publicDir: `${root}src/public`,
    logLevel: 'warn',
    build: { outDir, emptyOutDir: true },
  } as const
  await build({
    ...config,
    resolve: { alias: { '@': `${root}src` } },
    plugins: [vue({ features: { optionsAPI: false } })],
    css: { postcss: { plugins: [rpx] } },
  })
  const server = await preview({
    ...config,
    preview: { host: '127.0.0.1', port: 0 },
    plugins: [sandboxPlugin(() => Promise.resolve(sandbox))],
  })
  return { url: server.resolvedUrls?.local[0] ?? '', close: () => server.close() }
}
