import { toHttps } from '@/base/media/toHttps'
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

interface Tag {
  /** in lower case */
  name: string
  isClosing: boolean
  attributes: string
}

/**
 * Writes each tag anew; comments go, and so do the elements named in `hidden` with what they hold. Whatever is left open
 * in the markup, it is read once: patterns would look from each opening to the end of the text.
 */
function rewriteTags(html: string, hidden: readonly string[], write: (tag: Tag) => string): string {
  const written: string[] = []
  const endings = new Map<string, RegExp | undefined>(
    ['!--', ...hidden].map((name) => [name, name === '!--' ? /-->/g : new RegExp(`</${name}\\s*>`, 'gi')]),
  )
  /** Behind the end of an element, undefined when it has none. */
  const endOf = (name: string, from: number): number | undefined => {
    const ending = endings.get(name)
    if (!ending) return undefined
    ending.lastIndex = from
    if (ending.test(html)) return ending.lastIndex
    endings.set(name, undefined) // nor has any that follows
    return undefined
  }

  const opening = /<(?:(!--)|(\/?)([a-z][\w-]*))/gi
  let done = 0
  for (let found = opening.exec(html); found; found = opening.exec(html)) {
    const [start, comment, slash, letters = ''] = found
    const name = letters.toLowerCase()
    let end: number | undefined
    let text = ''
    if (comment) {
      end = endOf(comment, opening.lastIndex)
    } else {
      const bracket = html.indexOf('>', opening.lastIndex)
      if (bracket < 0) break
      end = bracket + 1
      if (!slash && hidden.includes(name)) end = endOf(name, end) ?? end
      else text = write({ name, isClosing: slash === '/', attributes: html.slice(found.index + start.length, bracket) })
    }
    if (end === undefined) continue
    written.push(html.slice(done, found.index), text)
    done = opening.lastIndex = end
  }
  return written.join('') + html.slice(done)
}

function picture(attributes: string): string {
  const [, double, single, bare] = /(?:^|[\s/])src\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'>]+))/i.exec(attributes) ?? []
  const address = toHttps(decodeEntities(double ?? single ?? bare ?? ''))
  if (!address || /^(data|javascript):/i.test(address)) return ''
  return `${OWN}img src="${escapeHtml(sizedPicture(address))}" style="${styles.img}" />`
}

function cleanTag({ name, isClosing, attributes }: Tag): string {
  if (!ALLOWED_HTML_TAGS.includes(name)) return ''
  if (name === 'br') return isClosing ? '' : `${OWN}br />`
  if (name === 'img') return isClosing ? '' : picture(attributes)
  if (isClosing) return `${OWN}/${name}>`
  return styles[name] ? `${OWN}${name} style="${styles[name]}">` : `${OWN}${name}>`
}

/** "" when nothing visible is left. */
export function sanitizeProductDetailHtml(html: string | null | undefined): string {
  const marked = rewriteTags((html ?? '').replaceAll(OWN, '').trim(), STRIPPED_HTML_TAGS, cleanTag)
    // what is left of a tag inside a tag must not become one
    .replace(/<(?=[a-z/!?])/gi, '&lt;')
  const words = marked.replace(new RegExp(`${OWN}[^>]*>`, 'g'), '')
  const isVisible = marked.includes(`${OWN}img`) || decodeEntities(words).trim() !== ''
  return isVisible ? marked.replaceAll(OWN, '<') : ''
}

/** The bare words, for descriptions of which the cleaner leaves nothing. */
export function toPlainParagraphs(html: string | null | undefined): string[] {
  const lines = rewriteTags(html ?? '', ['script', 'style'], ({ name, isClosing }) =>
    name === 'br' || (name === 'p' && isClosing) ? '\n' : '',
  ).replace(/<[a-z/!?][^<>]*>/gi, '')
  return decodeEntities(lines)
    .split(/[\r\n]+/)
    .map((line) => line.trim())
    .filter(Boolean)
}
