/** The structured description of a product, schema version 1. Whatever it doesn't know makes the document invalid. */
export interface DetailDocument {
  schemaVersion: 1
  content: { type: 'doc'; content: BlockNode[] }
}
type TextAlign = 'left' | 'center' | 'right'

export interface TextNode {
  type: 'text'
  text: string
  marks?: { type: 'bold' }[]
}
export type InlineNode = TextNode | { type: 'hardBreak' }

export interface ParagraphNode {
  type: 'paragraph'
  attrs?: { textAlign?: TextAlign }
  content?: InlineNode[]
}
export interface HeadingNode {
  type: 'heading'
  attrs: { level: 2 | 3; textAlign?: TextAlign }
  content?: InlineNode[]
}
export interface ListNode {
  type: 'bulletList' | 'orderedList'
  content: ListItemNode[]
}
export interface ListItemNode {
  type: 'listItem'
  content: (ParagraphNode | ListNode)[]
}
export interface ImageNode {
  type: 'image'
  attrs: { src: string; alt?: string; title?: string }
}
export interface VideoNode {
  type: 'video'
  attrs: { src: string }
}
export type BlockNode = ParagraphNode | HeadingNode | ListNode | ImageNode | VideoNode

export type ErrorCode =
  | 'UNSUPPORTED_SCHEMA_VERSION'
  | 'UNKNOWN_PROPERTY'
  | 'INVALID_CONTAINER'
  | 'UNKNOWN_NODE'
  | 'UNKNOWN_MARK'
  | 'INVALID_TEXT'
  | 'INVALID_MARK'
  | 'INVALID_ATTR'
  | 'INVALID_URL'

/** For the developer who reads the log: the buyer only learns that the description can't be shown. */
export class ProductDetailContractError extends Error {
  override name = 'ProductDetailContractError'

  constructor(
    /** where in the document, such as "content[2].attrs.src" */
    readonly path: string,
    readonly code: ErrorCode,
    message: string,
  ) {
    super(message)
  }
}

export class UnsupportedProductDetailSchemaVersionError extends ProductDetailContractError {
  override name = 'UnsupportedProductDetailSchemaVersionError'

  constructor(readonly actual: number) {
    super('', 'UNSUPPORTED_SCHEMA_VERSION', `不支持的商品详情文档版本：${actual}，当前支持版本 1`)
  }
}
