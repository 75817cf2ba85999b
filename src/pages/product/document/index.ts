/*
 * Turns a structured description of unknown shape into segments for display, and is the entry
 * through which the cleaners for older HTML are reached too. Parsing comes before splitting, and a
 * throw from either ends as a logged error status.
 */
import { log } from '@/host/log'
import { parseDetailDocument } from './parse'
import { splitDetailSegments, type ProductDetailSegment } from './render'

export { sanitizeProductDetailHtml, toPlainParagraphs } from './legacyHtml'
export { isAllowedHttpsUrl } from './parse'
export type { ProductDetailSegment } from './render'

export type DetailDocumentResult = { status: 'document'; segments: ProductDetailSegment[] } | { status: 'error' }

export function resolveProductDetailDocument(document: unknown): DetailDocumentResult {
  try {
    return { status: 'document', segments: splitDetailSegments(parseDetailDocument(document)) }
  } catch (failure) {
    log('error', '[商品详情] 结构化文档解析失败:', failure)
    return { status: 'error' }
  }
}
