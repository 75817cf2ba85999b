/**
 * Translates between a few HTML entities and their characters: one map serves decoding, and its
 * reverse serves escaping.
 */
const characters = new Map([
  ['amp', '&'],
  ['lt', '<'],
  ['gt', '>'],
  ['quot', '"'],
  ['apos', "'"],
  ['#39', "'"],
  ['nbsp', '\u00a0'],
])
/**
 * Of two names for one character the later wins, so an apostrophe is written as &#39; and not as
 * &apos;.
 */
const names = new Map([...characters].map(([name, character]) => [character, name]))

export const escapeHtml = (text: string): string => text.replace(/[&<>"']/g, (character) => `&${names.get(character)};`)

/** The entities that merchants' editors write; any other stays as it came. */
export function decodeEntities(html: string): string {
  return html.replace(/&(?:#(\d{1,7})|#x([\da-f]{1,6})|(\w+));/gi, (entity, decimal, hex, name) => {
    if (name) return characters.get(name.toLowerCase()) ?? entity
    const code = hex ? parseInt(hex, 16) : Number(decimal)
    // String.fromCodePoint throws above 0x10ffff, so such numbers, like 0, stay as text.
    return code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : entity
  })
}
