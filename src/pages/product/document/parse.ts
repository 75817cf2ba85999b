/*
 * Checks an unknown value against the contract's types and rebuilds it node by node, so that later
 * code can rely on the shapes without testing them. Control passes from the root through blocks to
 * inline nodes and marks, while the list parsers call one another for nesting. Each step hands
 * down the path of the value it reads, which ends up in the error. The first fault throws, so a
 * partly read document is never returned.
 */
import {
  ProductDetailContractError,
  UnsupportedProductDetailSchemaVersionError,
  type BlockNode,
  type DetailDocument,
  type ErrorCode,
  type HeadingNode,
  type ImageNode,
  type InlineNode,
  type ListItemNode,
  type ListNode,
  type ParagraphNode,
} from './contract'

type PlainRecord = Readonly<Record<string, unknown>>

/**
 * typeof gives "object" for null and for arrays as well, so both are ruled out separately.
 */
const isPlainRecord = (value: unknown): value is PlainRecord =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/**
 * Returning never lets callers use it in a ternary or a return without widening their result type.
 * The path goes in twice: as a field and at the head of the message.
 */
function throwDetailContractError(path: string, code: ErrorCode, fault: string): never {
  throw new ProductDetailContractError(path, code, `${path} ${fault}`)
}

/**
 * Looks at keys, not at values: { type: 'hardBreak', text: undefined } is rejected for its key
 * alone.
 */
function assertKnownKeys(path: string, record: PlainRecord, known: readonly string[]): void {
  const unknown = Object.keys(record).find((key) => !known.includes(key))
  if (unknown !== undefined) throwDetailContractError(path, 'UNKNOWN_PROPERTY', `存在未知属性键：${unknown}`)
}

const nodeAt = (value: unknown, path: string): PlainRecord =>
  isPlainRecord(value) ? value : throwDetailContractError(path, 'UNKNOWN_NODE', '必须是节点对象')

/**
 * Missing attrs arrive as undefined and throw, so a caller whose attrs are optional must test for
 * that first.
 */
function attrsAt(value: unknown, path: string, known: readonly string[], rule = ''): PlainRecord {
  if (!isPlainRecord(value)) return throwDetailContractError(path, 'INVALID_ATTR', `必须是对象${rule}`)
  assertKnownKeys(path, value, known)
  return value
}

const filledListAt = (value: unknown, path: string): unknown[] =>
  Array.isArray(value) && value.length
    ? value
    : throwDetailContractError(path, 'INVALID_CONTAINER', '必须存在且为非空数组')

/**
 * Gives {} rather than { textAlign: undefined }, so spreading the result adds no key. Null is not
 * undefined and throws.
 */
function readTextAlign({ textAlign }: PlainRecord, path: string): NonNullable<ParagraphNode['attrs']> {
  if (textAlign === undefined) return {}
  if (textAlign === 'left' || textAlign === 'center' || textAlign === 'right') return { textAlign }
  return throwDetailContractError(
    `${path}.textAlign`,
    'INVALID_ATTR',
    `非法：只允许 left / center / right，实际为 ${String(textAlign)}`,
  )
}

/** https only, without blanks and without a login before the host. */
export const isAllowedHttpsUrl = (url: string): boolean =>
  /^https:\/\/[a-z\d._~-]+(:[^\s/?#:@]*)?([/?#]\S*)?$/i.test(url)

function parseMediaUrl(src: unknown, path: string): string {
  if (typeof src !== 'string' || !src) return throwDetailContractError(path, 'INVALID_URL', '必须是非空字符串')
  return isAllowedHttpsUrl(src)
    ? src
    : throwDetailContractError(path, 'INVALID_URL', `非法：必须是协议为 https 且无空白字符的合法 URL：${src}`)
}

function parseMark(mark: unknown, path: string): { type: 'bold' } {
  if (!isPlainRecord(mark)) return throwDetailContractError(path, 'UNKNOWN_MARK', '必须是标记对象')
  // The type is tested before the keys, so { type: 'link', attrs: {} } is reported as an unknown
  // mark and not as an unknown property.
  if (mark.type !== 'bold')
    throwDetailContractError(path, 'UNKNOWN_MARK', `存在未知标记类型：${String(mark.type)}（只允许 bold）`)
  assertKnownKeys(path, mark, ['type'])
  return { type: 'bold' }
}

function parseInlineNode(value: unknown, path: string): InlineNode {
  const node = nodeAt(value, path)
  if (node.type === 'hardBreak') {
    assertKnownKeys(path, node, ['type'])
    return { type: 'hardBreak' }
  }
  if (node.type !== 'text') {
    throwDetailContractError(
      path,
      'UNKNOWN_NODE',
      `存在未知节点类型：${String(node.type)}（行内只允许 text / hardBreak）`,
    )
  }
  assertKnownKeys(path, node, ['type', 'text', 'marks'])
  const { text, marks } = node
  if (typeof text !== 'string') return throwDetailContractError(`${path}.text`, 'INVALID_TEXT', '必须是字符串')
  // Absent marks leave no key in the copy, while an empty array stays an empty array.
  if (marks === undefined) return { type: 'text', text }
  if (!Array.isArray(marks)) return throwDetailContractError(`${path}.marks`, 'INVALID_MARK', '必须是数组')
  return { type: 'text', text, marks: marks.map((mark, i) => parseMark(mark, `${path}.marks[${i}]`)) }
}

/**
 * An empty array passes here, unlike in lists and list items, so a paragraph may hold nothing.
 */
function parseBlockList(value: unknown, path: string): InlineNode[] {
  if (!Array.isArray(value)) return throwDetailContractError(path, 'INVALID_CONTAINER', '必须是数组')
  return value.map((node, i) => parseInlineNode(node, `${path}[${i}]`))
}

const inlineContent = ({ content }: PlainRecord, path: string): { content?: InlineNode[] } =>
  content === undefined ? {} : { content: parseBlockList(content, `${path}.content`) }

function parseParagraphNode(node: PlainRecord, path: string): ParagraphNode {
  assertKnownKeys(path, node, ['type', 'attrs', 'content'])
  const at = `${path}.attrs`
  // Absent attrs stay absent, and empty ones stay an empty object: the outer spread decides on the
  // key, readTextAlign on what it holds.
  const attrs = node.attrs === undefined ? {} : { attrs: readTextAlign(attrsAt(node.attrs, at, ['textAlign']), at) }
  return { type: 'paragraph', ...attrs, ...inlineContent(node, path) }
}

function parseHeading(node: PlainRecord, path: string): HeadingNode {
  assertKnownKeys(path, node, ['type', 'attrs', 'content'])
  const at = `${path}.attrs`
  // Attrs can't be left out here as in a paragraph, because level has no default.
  const attrs = attrsAt(node.attrs, at, ['level', 'textAlign'], '且含 level')
  const { level } = attrs
  if (level !== 2 && level !== 3) {
    return throwDetailContractError(`${at}.level`, 'INVALID_ATTR', `非法：只允许 2 或 3，实际为 ${String(level)}`)
  }
  return { type: 'heading', attrs: { level, ...readTextAlign(attrs, at) }, ...inlineContent(node, path) }
}

/**
 * Closes the circle from list to item and back, which allows lists of any mixture inside an item.
 * The path grows by ".content[i]" at each level: a paragraph in the first item of the first block
 * is "content[0].content[0].content[0]".
 */
function parseListChild(value: unknown, path: string): ParagraphNode | ListNode {
  const node = nodeAt(value, path)
  if (node.type === 'paragraph') return parseParagraphNode(node, path)
  if (node.type === 'bulletList' || node.type === 'orderedList') return parseListNode(node, node.type, path)
  const rule = 'listItem 内只允许 paragraph / bulletList / orderedList'
  return throwDetailContractError(path, 'UNKNOWN_NODE', `存在不允许的子节点类型：${String(node.type)}（${rule}）`)
}

function parseListItem(value: unknown, path: string): ListItemNode {
  const item = nodeAt(value, path)
  if (item.type !== 'listItem') {
    throwDetailContractError(path, 'UNKNOWN_NODE', `存在未知节点类型：${String(item.type)}（列表内只允许 listItem）`)
  }
  assertKnownKeys(path, item, ['type', 'content'])
  const children = filledListAt(item.content, `${path}.content`)
  return { type: 'listItem', content: children.map((child, i) => parseListChild(child, `${path}.content[${i}]`)) }
}

function parseListNode(node: PlainRecord, type: ListNode['type'], path: string): ListNode {
  assertKnownKeys(path, node, ['type', 'content'])
  const items = filledListAt(node.content, `${path}.content`)
  return { type, content: items.map((item, i) => parseListItem(item, `${path}.content[${i}]`)) }
}

function parseImage(node: PlainRecord, path: string): ImageNode {
  assertKnownKeys(path, node, ['type', 'attrs'])
  const at = `${path}.attrs`
  // Takes src out because it is required and must be a URL; the optional texts remain for the
  // loop.
  const { src, ...words } = attrsAt(node.attrs, at, ['src', 'alt', 'title'])
  const attrs: ImageNode['attrs'] = { src: parseMediaUrl(src, `${at}.src`) }
  for (const name of ['alt', 'title'] as const) {
    const text = words[name]
    // An absent text leaves no key, whereas "" is copied as it is.
    if (text === undefined) continue
    attrs[name] =
      typeof text === 'string' ? text : throwDetailContractError(`${at}.${name}`, 'INVALID_ATTR', '必须是字符串')
  }
  return { type: 'image', attrs }
}

function parseBlockNode(value: unknown, path: string): BlockNode {
  const node = nodeAt(value, path)
  switch (node.type) {
    case 'paragraph':
      return parseParagraphNode(node, path)
    case 'heading':
      return parseHeading(node, path)
    case 'bulletList':
    case 'orderedList':
      return parseListNode(node, node.type, path)
    case 'image':
      return parseImage(node, path)
    case 'video': {
      assertKnownKeys(path, node, ['type', 'attrs'])
      const { src } = attrsAt(node.attrs, `${path}.attrs`, ['src'])
      return { type: 'video', attrs: { src: parseMediaUrl(src, `${path}.attrs.src`) } }
    }
    default:
      return throwDetailContractError(path, 'UNKNOWN_NODE', `存在未知节点类型：${String(node.type)}`)
  }
}

/** A copy that holds only what is known; the first fault throws. */
export function parseDetailDocument(document: unknown): DetailDocument {
  // Anything but an object, such as the document still as JSON text, is read as an empty root and
  // so fails on its version.
  const root = isPlainRecord(document) ? document : {}
  const { schemaVersion, content: doc, ...others } = root
  // Comes before the search for unknown keys, so a document of version 2 with new properties is
  // reported by its version. The comparison is strict: the string "1" fails too, and is logged as
  // NaN because it isn't a number.
  if (schemaVersion !== 1) {
    throw new UnsupportedProductDetailSchemaVersionError(typeof schemaVersion === 'number' ? schemaVersion : NaN)
  }
  // The body throws in its first round, so only the first unknown key is reported. The error is
  // built here since the wording doesn't begin with the path.
  for (const key of Object.keys(others)) {
    throw new ProductDetailContractError(key, 'UNKNOWN_PROPERTY', `文档根存在未知属性键：${key}`)
  }
  if (!isPlainRecord(doc)) return throwDetailContractError('content', 'INVALID_CONTAINER', '必须是 doc 节点对象')
  assertKnownKeys('content', doc, ['type', 'content'])
  if (doc.type !== 'doc')
    throwDetailContractError('content.type', 'INVALID_CONTAINER', `必须是 'doc'，实际为 ${String(doc.type)}`)
  // The array must exist but may be empty, so a document without blocks is valid.
  if (!Array.isArray(doc.content))
    return throwDetailContractError('content.content', 'INVALID_CONTAINER', '必须存在且为数组')
  const blocks = doc.content.map((block, i) => parseBlockNode(block, `content[${i}]`))
  return { schemaVersion, content: { type: 'doc', content: blocks } }
}
