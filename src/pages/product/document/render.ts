/*
 * Turns the block tree of a product's detail document into a flat list of pieces that the page
 * draws in order. `splitDetailSegments` walks the top blocks once: a video becomes a piece of its
 * own, and the blocks between two videos are joined into one html string. The renderers are plain
 * string builders without state. Lists call back into the block renderer, so blocks nest as deep
 * as the document does.
 */
import { buildCdnThumbnailUrl } from '@/base/media/cdn'
import type {
  BlockNode,
  DetailDocument,
  InlineNode,
  ListItemNode,
  ListNode,
  ParagraphNode,
  VideoNode,
} from './contract'
import { escapeHtml } from './entities'

/** What the page draws, from top to bottom: markup between the videos. */
export type ProductDetailSegment = { kind: 'html'; html: string } | { kind: 'video'; src: string }

/** Pictures of a description fill the page's width. */
export const sizedPicture = (address: string): string =>
  buildCdnThumbnailUrl(address.replace(/^https:/i, 'https:'), { width: 750, quality: 75 })

/**
 * Any mark gives bold, whichever kind it is. The text is escaped before the tag goes round it; the
 * other way round the tag would be escaped too.
 */
const renderInline = (node: InlineNode): string => {
  if (node.type === 'hardBreak') return '<br>'
  const text = escapeHtml(node.text)
  return node.marks?.length ? `<strong>${text}</strong>` : text
}

function renderTextBlockHtml(tag: string, { attrs, content = [] }: Pick<ParagraphNode, 'attrs' | 'content'>): string {
  const style = attrs?.textAlign ? ` style="text-align:${attrs.textAlign}"` : ''
  return `<${tag}${style}>${content.map(renderInline).join('')}</${tag}>`
}

const renderListItemsHtml = (items: ListItemNode[]): string =>
  items.map(({ content }) => `<li>${renderBlocksToHtml(content)}</li>`).join('')

function renderList({ type, content }: ListNode): string {
  const tag = type === 'bulletList' ? 'ul' : 'ol'
  return `<${tag}>${renderListItemsHtml(content)}</${tag}>`
}

/**
 * With videos taken out, only list nodes reach the default case of `renderBlock`, and the compiler
 * checks that at the call of `renderList`.
 */
type MarkupBlock = Exclude<BlockNode, VideoNode>

const renderBlocksToHtml = (blocks: MarkupBlock[]): string => blocks.map(renderBlock).join('')

function renderBlock(block: MarkupBlock): string {
  switch (block.type) {
    case 'paragraph':
      return renderTextBlockHtml('p', block)
    case 'heading':
      return renderTextBlockHtml(`h${block.attrs.level}`, block)
    case 'image': {
      // Whatever else the attrs hold is written as an attribute of the picture under its own name;
      // only the address is changed.
      const { src, ...words } = block.attrs
      const attrs = Object.entries({ src: sizedPicture(src), ...words })
      return `<img ${attrs.map(([name, value]) => `${name}="${escapeHtml(value)}"`).join(' ')}>`
    }
    default:
      return renderList(block)
  }
}

/** A document without blocks is one empty piece of markup. */
export function splitDetailSegments({ content }: DetailDocument): ProductDetailSegment[] {
  const segments: ProductDetailSegment[] = []
  for (const block of content.content) {
    // Paragraph, list, video, image give html, video, html. Two videos in a row have no empty
    // markup between them.
    const last = segments[segments.length - 1]
    if (block.type === 'video') segments.push({ kind: 'video', src: block.attrs.src })
    else if (last?.kind === 'html') last.html += renderBlock(block)
    else segments.push({ kind: 'html', html: renderBlock(block) })
  }
  return segments.length ? segments : [{ kind: 'html', html: '' }]
}
