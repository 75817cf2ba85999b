/*
 * Turns a run of dice into the JSON text of a shop page and says whether that page still keeps the
 * rules. A document that keeps them is built first; about half the time it goes out as it is,
 * otherwise one entry from two tables spoils it. One table changes the document before it is
 * serialised, the other changes the finished text. Chance comes only from the dice passed in, so
 * the same seed and ids give the same text while the order of draws stays the same.
 */
import type { Dice } from './dice'

/**
 * Shops' pages as no editor would write them. Half still keep every rule, in huge, odd or half-finished ways; the others
 * break exactly one.
 */
export interface BentDecoration {
  text: string
  /** what became of it, for the reader of a failure */
  bend: string
  isValid: boolean
}

const SCRIPT = 'window.hacked = true'
const MARKUP = `<img src=x onerror="${SCRIPT}"><script>${SCRIPT}</script>{{ ${SCRIPT} }}`
const EVIL = 'evil.example.com'

const texts = [
  '面粉',
  MARKUP,
  '无空格的长文字'.repeat(3000),
  'A'.repeat(20_000),
  `\u202e反向 \u0000\u2028 ${'👩‍🍳'.repeat(200)}`,
  '__proto__',
  '${alert(1)} %s {0}',
]
/**
 * Used both as product ids and as the beginning of instance ids, so they have to stay within the
 * rules.
 */
const oddIds = ['__proto__', 'constructor', '"]><b', ' 空 格 ', 'x'.repeat(5000), '0', '#', '%E0%A4%A']
const links = [
  { type: 'none' },
  { type: 'external', url: `https://www.sandbox.test/${'a'.repeat(2000)}?x=<script>` },
  { type: 'internal', target: 'productDetail', params: { spuId: MARKUP } },
  { type: 'internal', target: 'shopCategory', params: { categoryId: '../../x?y=1&id=2' } },
]
/**
 * None of these names a host, unlike the pictures in the breakers; that keeps a document using
 * them valid.
 */
const media = [
  '',
  ' ',
  'picture/banner/honey/bread.svg',
  '/static/none.png',
  '../../../x',
  `"><script>${SCRIPT}</script>`,
]
/**
 * A type that is not listed here gets version 1 in validDocument.
 */
const versions: Record<string, number> = { Video: 3, MagicCube: 3 }

type Json = Record<string, unknown>
const many = <T>(count: number, make: (i: number) => T): T[] => Array.from({ length: count }, (_, i) => make(i))

function block(spuIds: string[], { pick, upTo, chance }: Dice): { type: string; property: Json } {
  const link = () => pick(links)
  // One list in ten has 500 to 3500 entries, the others 0 to 7, so empty lists occur too.
  const length = () => (chance(0.1) ? 500 + upTo(3000) : upTo(7))
  // Spreading false adds nothing: a title that is not drawn is a missing key, not an empty one.
  const heading = () => ({ ...(chance(0.5) && { title: pick(texts) }), ...(chance(0.3) && { subtitle: pick(texts) }) })
  // Drawn for every block, even one that has no use for it; moving this line changes what a seed
  // produces.
  const displayMode = pick(['ratio16x9', 'ratio3x4', 'natural'])
  const type = pick(['TextTitle', 'CarouselPoster', 'SinglePoster', 'ProductList', 'Video', 'MagicCube', 'Spacer'])
  switch (type) {
    case 'TextTitle':
      return {
        type,
        property: { style: pick(['plain', 'coupon', 'announcement']), text: pick([...texts, '']), link: link() },
      }
    case 'CarouselPoster':
      return { type, property: { items: many(length(), () => ({ image: pick(media), link: link() })) } }
    case 'SinglePoster':
      return { type, property: { image: pick(media), link: link(), displayMode } }
    case 'ProductList':
      return {
        type,
        property: {
          spuIds: many(length(), () => pick([...spuIds, ...oddIds])),
          layout: pick(['threeColumn', 'singleColumn']),
          ...heading(),
        },
      }
    case 'Video':
      return { type, property: { source: pick([...media, 'video/bread.webm']), displayMode } }
    case 'MagicCube': {
      const density = 4 + upTo(3)
      // Numbers the cells row by row. With density 4, cell 7 lands in row 1, column 3, and density
      // * density cells of span 1 fill the square without gap or overlap.
      const cell = (i: number) => ({
        row: Math.floor(i / density),
        column: i % density,
        rowSpan: 1,
        columnSpan: 1,
        image: pick(media),
        link: link(),
      })
      return { type, property: { mode: 'custom', density, regions: many(density * density, cell) } }
    }
    // Writes the type out because pick may, by its signature, return undefined, and that ends up
    // here as well.
    default:
      return {
        type: 'Spacer',
        property: {
          height: 1 + upTo(199),
          ...(chance(0.5) && { backgroundColor: pick(['#fff', '#12345600', '#ABCDEF']) }),
        },
      }
  }
}

/** Keeps every rule, the strict ones or those for a page that is still being built. */
function validDocument(spuIds: string[], luck: Dice) {
  const { pick, upTo, chance } = luck
  const components = many(chance(0.1) ? 200 + upTo(400) : 1 + upTo(9), (i) => {
    const { type, property } = block(spuIds, luck)
    // The index at the end keeps ids apart when the same odd id is drawn twice, as in "0-3" and
    // "0-8".
    const instanceId = `${chance(0.3) ? pick(oddIds) : type}-${i}`
    return { instanceId, type, componentVersion: versions[type] ?? 1, property }
  })
  const waterfall = { instanceId: 'all', type: 'ProductWaterfall', componentVersion: 1, property: {} }
  return {
    schemaVersion: 3,
    storeHeader: {
      instanceId: 'store-header',
      type: 'StoreHeader',
      componentVersion: 1,
      property: { backgroundImage: pick(media) },
    },
    components: chance(0.5) ? [...components, waterfall] : components,
  }
}
type Document = ReturnType<typeof validDocument>

/**
 * The given keys come last, so they replace the good ones and only they are wrong.
 */
const title = (more: Json) => ({
  instanceId: 'broken',
  type: 'TextTitle',
  componentVersion: 1,
  property: { style: 'plain', text: '面粉', link: { type: 'none' }, ...more },
})
const poster = (image: unknown) => ({
  instanceId: 'broken',
  type: 'SinglePoster',
  componentVersion: 1,
  property: { image, link: { type: 'none' }, displayMode: 'natural' },
})

/** Each makes a document that keeps the rules break one. */
const breakers: Record<string, (document: Document, luck: Dice) => unknown> = {
  'a key is missing': (document, { pick }) => {
    const broken: Json = { ...document }
    // Skips schemaVersion, the first key, so storeHeader or components goes. The copy above leaves
    // the caller's document whole.
    delete broken[pick(Object.keys(document).slice(1)) ?? '']
    return broken
  },
  'a key too many': (document) => ({ ...document, script: SCRIPT }),
  'a wrong type': ({ components, ...rest }, { pick }) => ({
    ...rest,
    components: [title({ text: pick([null, 5, ['面粉'], { toString: '面粉' }, true]) }), ...components],
  }),
  'a hostile link': ({ components, ...rest }, { pick }) => {
    const url = pick([
      `javascript:${SCRIPT}`,
      `http://${EVIL}`,
      `https://${EVIL}@x`,
      `//${EVIL}`,
      'data:text/html,x',
      'https://x',
    ])
    return { ...rest, components: [title({ link: { type: 'external', url } }), ...components] }
  },
  "somebody else's picture": ({ components, ...rest }, { pick }) => {
    // URL parsers drop leading blanks and ignore the case of the scheme, so all four lead to the
    // same host.
    const image = pick([`https://${EVIL}/a.png`, ` https://${EVIL}/a.png`, `\t//${EVIL}/a.png`, `HTTP://${EVIL}/a.png`])
    return { ...rest, components: [poster(image), ...components] }
  },
  'one id twice': ({ components, ...rest }) => ({ ...rest, components: [title({}), title({}), ...components] }),
  'an unknown block': ({ components, ...rest }) => ({
    ...rest,
    components: [{ ...title({}), type: 'Html' }, ...components],
  }),
  'another version': (document) => ({ ...document, schemaVersion: 99 }),
  'no list': (document) => ({ ...document, components: { length: 1e9 } }),
}

/**
 * The brackets balance, so the text remains well-formed JSON and only its depth is unusual. The
 * comma put after it relies on components having at least one entry.
 */
const deepNest = '['.repeat(50_000) + ']'.repeat(50_000)
const brokenTexts: Record<string, (text: string) => string> = {
  'cut off': (text) => text.slice(0, -1),
  'no document': () => '"3"',
  blank: () => '  ',
  markup: () => MARKUP,
  'nested without end': (text) => text.replace('"components":[', `"components":[${deepNest},`),
}

export function bendDecoration(spuIds: string[], luck: Dice): BentDecoration {
  const document = validDocument(spuIds, luck)
  if (luck.chance(0.5)) return { text: JSON.stringify(document), bend: 'odd', isValid: true }
  const name = luck.pick([...Object.keys(breakers), ...Object.keys(brokenTexts)]) ?? ''
  // A name from the text table finds nothing here, so the document stays valid until its text is
  // changed below.
  const broken = breakers[name]?.(document, luck) ?? document
  const text = JSON.stringify(broken)
  return { text: brokenTexts[name]?.(text) ?? text, bend: name, isValid: false }
}
