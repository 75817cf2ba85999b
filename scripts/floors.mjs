import { dirname, relative, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'

const src = fileURLToPath(new URL('../src', import.meta.url))

/** The floors of the app, lowest first: a module imports only from its own floor and those below. */
const floors = ['config', 'host', 'base', 'analytics', 'components', 'shared', 'store-decoration', 'pages']
/** These put the floors together, so they stand on top, as everything outside the floors does. */
const roof = ['config/pages', 'config/pageFiles', 'config/routes']

/** The chat page is an application of its own, with floors of its own. */
const chat = 'hybrid/html/chat/'
const chatFloors = ['pelko-client', 'base', 'messages', 'launch', 'server', 'media', 'gateway', 'store', 'views']

function floorOf(path, all) {
  const floor = all.indexOf(path.split('/')[0])
  return floor < 0 || roof.includes(path.replace(/\.ts$/, '')) ? all.length : floor
}
const areaOf = (path) => /^pages\/([^/]+)\//.exec(path)?.[1]

/** What speaks against one module importing the other, both named below src/; undefined when nothing does. */
export function objectionTo(from, to) {
  const [own, other] = [areaOf(from), areaOf(to)]
  if (own && other && own !== other)
    return `${own} knows nothing of ${other}'s room. What both need moves to src/shared/.`
  const isInChat = from.startsWith(chat) && to.startsWith(chat)
  const [house, all] = isInChat ? [chat, chatFloors] : ['', floors]
  const [user, used] = [from.slice(house.length), to.slice(house.length)]
  if (floorOf(used, all) > floorOf(user, all)) return `src/${house}${user.split('/')[0]}/ knows nothing above it.`
  return undefined
}

/** An ESLint rule: it follows "@/…" and relative names alike. */
export const floorsRule = {
  meta: { type: 'problem', schema: [] },
  create(context) {
    const from = relative(src, context.filename)
    const check = ({ source }) => {
      const name = source?.value
      if (typeof name !== 'string' || !/^(@\/|\.)/.test(name) || name.endsWith('.css')) return
      const to = name.startsWith('@/') ? name.slice(2) : relative(src, resolve(dirname(context.filename), name))
      const message = to.startsWith('..') ? undefined : objectionTo(from, to)
      if (message) context.report({ node: source, message })
    }
    return {
      ImportDeclaration: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
      ImportExpression: check,
    }
  },
}
