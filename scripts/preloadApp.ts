import type { Plugin } from 'vite'

/** The app's code runs only once the host is ready, but the browser may fetch it meanwhile. */
export const preloadApp: Plugin = {
  name: 'preload-app',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler(html, { bundle = {} }) {
      const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
      const app = chunks.find((chunk) => chunk.facadeModuleId?.endsWith('/src/app.ts'))
      if (!app) return []
      const styles = [...(app.viteMetadata?.importedCss ?? [])]
      const links = [
        ...[app.fileName, ...app.imports].map((file) => ({ file, attrs: { rel: 'modulepreload', crossorigin: true } })),
        ...styles.map((file) => ({ file, attrs: { rel: 'stylesheet', crossorigin: true } })),
      ]
      return links
        .filter(({ file }) => !html.includes(file))
        .map(({ file, attrs }) => ({ tag: 'link', attrs: { ...attrs, href: `/${file}` }, injectTo: 'head' }))
    },
  },
}
