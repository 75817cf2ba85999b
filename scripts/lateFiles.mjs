import { relative } from 'node:path'
import { fileURLToPath } from 'node:url'

const src = fileURLToPath(new URL('../src', import.meta.url))

/** They ask again for a file that a bad line has lost. */
const patient = ['fetchQuietly', 'fetchForTap', 'fetchedLater']

/** What a page is made of: `host/stack/pageFiles.ts` asks again for all of it together. */
const pages = ['config/pages.ts', 'host/stack/content.ts']
/** Only phones load these, and there they lie in the package. */
const plugins = /^(@capacitor(-community)?\/|capacitor-)/

/** An ESLint rule: nothing is imported late with a single try. */
export const lateFilesRule = {
  meta: { type: 'problem', schema: [] },
  create: (context) => ({
    ImportExpression(node) {
      if (pages.includes(relative(src, context.filename)) || plugins.test(node.source.value)) return
      const { parent } = node
      const call = parent.type === 'ArrowFunctionExpression' && parent.parent
      if (call.type === 'CallExpression' && patient.includes(call.callee.name)) return
      context.report({ node, message: `A bad line may lose it: pass the import to ${patient.join(', ')}.` })
    },
  }),
}
