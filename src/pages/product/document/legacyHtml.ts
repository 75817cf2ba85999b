import { toHttps } from '@/base/media/cdn'
import { decodeEntities, escapeHtml } from './entities'
import { sizedPicture } from './render'

/** Descriptions from before the structured document are HTML from the merchants' editors, of which little is kept. */
const STRIPPED_HTML_TAGS =
  'script style iframe object embed form input button textarea select video audio canvas svg'.split(' ')
const ALLOWED_HTML_TAGS = 'p br strong b em i u s ul ol li blockquote h1 h2 h3 h4 h5 h6 img'.split(' ')

const text = 'font-size:12px;color:#666;line-height:1.7'
const list = `margin:8px 0;padding-left:20px;${text}`
const styles: Record<string, string> = {
  p: `margin:0 0 8px;${text}`,
  blockquote: 'margin:8px 0;padding-left:10px;border-left:3px solid #eee;color:#666',
  ul: list,
  ol: list,
  img: 'display:block;width:100%;height:auto;margin:0',
}

/** Stands for the "<" of a tag written here, until all others are escaped. */
const OWN = '\u0000'

function withoutHidden(html: string, names: readonly string[]): string {
  return names.reduce(
    (rest, name) => {
      const opening = `<${name}(?![\\w-])[^>]*>`
      return rest
        .replace(new RegExp(`${opening}[\\s\\S]*?</${name}\\s*>`, 'gi'), '')
        .replace(new RegExp(opening, 'gi'), '')
    },
    html.replace(/<!--[\s\S]*?-->/g, ''),
  )
}

function picture(attributes: string): string {
  const [, double, single, bare] = /(?:^|[\s/])src\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+))/i.exec(attributes) ?? []
  const address = toHttps(decodeEntities(double ?? single ?? bare ?? ''))
  if (!address || /^(data|javascript):/i.test(address)) return ''
  return `${OWN}img src="${escapeHtml(sizedPicture(address))}" style="${styles.img}" />`
}

function rewriteTag(_: string, slash: string, written: string, attributes: string): string {
  const name = written.toLowerCase()
  if (!ALLOWED_HTML_TAGS.includes(name)) return ''
  if (name === 'br') return slash ? '' : `${OWN}br />`
  if (name === 'img') return slash ? '' : picture(attributes)
  if (slash) return `${OWN}/${name}>`
  return styles[name] ? `${OWN}${name} style="${styles[name]}">` : `${OWN}${name}>`
}

/** "" when nothing visible is left. */
export function sanitizeProductDetailHtml(html: string | null | undefined): string {
  const marked = withoutHidden((html ?? '').replaceAll(OWN, '').trim(), STRIPPED_HTML_TAGS)
    .replace(/<(\/?)([a-z][\w-]*)([^>]*)>/gi, rewriteTag)
    // what is left of a tag inside a tag must not become one
    .replace(/<(?=[a-z/!?])/gi, '&lt;')
  const words = marked.replace(new RegExp(`${OWN}[^>]*>`, 'g'), '')
  const isVisible = marked.includes(`${OWN}img`) || decodeEntities(words).trim() !== ''
  return isVisible ? marked.replaceAll(OWN, '<') : ''
}

/** The bare words, for descriptions of which the cleaner leaves nothing. */
export function toPlainParagraphs(html: string | null | undefined): string[] {
  const lines = withoutHidden(html ?? '', ['script', 'style'])
    .replace(/<br\s*\/?>|<\/p\s*>/gi, '\n')
    .replace(/<[a-z/!?][^>]*>/gi, '')
  return decodeEntities(lines)
    .split(/[\r\n]+/)
    .map((line) => line.trim())
    .filter(Boolean)
}
