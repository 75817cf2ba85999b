import type { Plugin } from 'vite'

/** The first page's styles stand in the document itself: its scripts would wait for a file of them. */
export const inlineStyles: Plugin = {
  name: 'inline-styles',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler: (html, { path, bundle = {} }) =>
      path !== '/index.html'
        ? html
        : html.replace(/<link rel="stylesheet"[^>]* href="\/([^"]+)">/g, (link, file: string) => {
            const styles = bundle[file]
            if (styles?.type !== 'asset') return link
            // the link is never loaded: it tells the pages that come later that they have these styles
            return `<style>${String(styles.source)}</style>${link.replace('>', ' disabled>')}`
          }),
  },
}
