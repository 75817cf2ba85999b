import type { Plugin, Rolldown } from 'vite'

/** Styles as part of a document. The link is never loaded: it tells the pages that come later that these are here. */
export const inlineStyle = (bundle: Rolldown.OutputBundle, file: string): string | undefined => {
  const styles = bundle[file]
  if (styles?.type !== 'asset') return undefined
  return `<style>${String(styles.source)}</style><link rel="stylesheet" href="/${file}" disabled>`
}

/** The first page's styles stand in the document itself: its scripts would wait for a file of them. */
export const inlineStyles: Plugin = {
  name: 'inline-styles',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler: (html, { path, bundle = {} }) =>
      path !== '/index.html'
        ? html
        : html.replace(
            /<link rel="stylesheet"[^>]* href="\/([^"]+)">/g,
            (link, file: string) => inlineStyle(bundle, file) ?? link,
          ),
  },
}
