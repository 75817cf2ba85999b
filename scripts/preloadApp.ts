import type { Plugin } from 'vite'

/** What every start loads after the first script. */
const APP = /\/src\/app\.ts$/

/** The app's code runs only once the host is ready, but the browser may fetch it meanwhile. */
export const preloadApp: Plugin = {
  name: 'preload-app',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler(html, { bundle = {} }) {
      const parts = Object.values(bundle).filter(
        (file) => file.type === 'chunk' && APP.test(file.facadeModuleId ?? ''),
      ) as Extract<(typeof bundle)[string], { type: 'chunk' }>[]
      const scripts = parts.flatMap((part) => [part.fileName, ...part.imports])
      const styles = parts.flatMap((part) => [...(part.viteMetadata?.importedCss ?? [])])
      const link = (rel: string, files: string[]) =>
        [...new Set(files)]
          .filter((file) => !html.includes(file))
          .map((file) => ({
            tag: 'link',
            attrs: { rel, crossorigin: true, href: `/${file}` },
            injectTo: 'head' as const,
          }))
      return [...link('modulepreload', scripts), ...link('stylesheet', styles)]
    },
  },
}
