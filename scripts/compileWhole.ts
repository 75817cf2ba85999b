import type { Plugin } from 'vite'

/**
 * A page runs most of its script as soon as it has it. Engines that know this sign compile the script whole while it
 * loads; else the page stops for every function that it calls for the first time, a fifth of its start on a cheap phone.
 */
export const compileWhole: Plugin = {
  name: 'compile-whole',
  apply: 'build',
  enforce: 'post',
  generateBundle: {
    order: 'post', // only a file's first line counts
    handler(_, bundle) {
      for (const chunk of Object.values(bundle)) {
        if (chunk.type === 'chunk') chunk.code = `//# allFunctionsCalledOnLoad\n${chunk.code}`
      }
    },
  },
}
