/*
 * Runs the document and runtime context validators on small handmade inputs and compares the
 * outcome with short verdict strings. The builders at the top give valid blocks, and a case
 * overrides just the part that it is about. The verdict helper turns a return or a thrown error
 * into one string, so a table row can state code and path together. Document rows run in publish
 * mode, and once more in draft mode when they give a third column. Separate tests look at the
 * returned values and at the wording of messages.
 */
import { expect, test } from 'vitest'
import { DRAFT_CONTEXT, PUBLISH_CONTEXT } from './checks'
import { validateDecorationConfig } from './config'
import type { DecorationValidationError } from './errors'
import { validateRuntimeContext } from './runtimeContext'

const none = { type: 'none' }
/**
 * Blocks not named here get version 1. These numbers must agree with the table in components.ts,
 * or the blocks fail with COMPONENT_VERSION before their property is read.
 */
const versions: Record<string, number> = { Video: 3, MagicCube: 3 }
/**
 * The id defaults to the type, so two blocks of one type on a page collide unless a case gives one
 * of them another id. The INSTANCE_ID_DUPLICATE row relies on this.
 */
const block = (type: string, property: object, instanceId = type) => ({
  instanceId,
  type,
  componentVersion: versions[type] ?? 1,
  property,
})
const title = (property: object = {}) => block('TextTitle', { style: 'plain', text: '面粉', link: none, ...property })
const linked = (link: unknown) => title({ link })
const poster = (image: string) => block('SinglePoster', { image, link: none, displayMode: 'natural' })
const list = (property: object) => block('ProductList', { spuIds: ['1'], layout: 'threeColumn', ...property })
/**
 * One cell by default. cell(0, 1, 1, 2) starts in column 1 and spans two columns, so it ends past
 * the edge of a grid with two columns.
 */
const cell = (row: number, column: number, rowSpan = 1, columnSpan = 1, more = {}) => ({
  row,
  column,
  rowSpan,
  columnSpan,
  image: 'a.png',
  link: none,
  ...more,
})
/**
 * The preset row2 is a grid of 1x2, so cells at (0, 0) and (0, 1) fill it. Overrides come last and
 * can also set a key to undefined.
 */
const cube = (property: object) => block('MagicCube', { mode: 'preset', preset: 'row2', ...property })
/**
 * The blank picture is deliberate input: each page that passes also shows that a header needs no
 * picture.
 */
const header = (more = {}) => ({
  instanceId: 'store-header',
  type: 'StoreHeader',
  componentVersion: 1,
  property: { backgroundImage: ' ' },
  ...more,
})
const page = (...components: unknown[]) => ({ schemaVersion: 3, storeHeader: header(), components })
const waterfall = block('ProductWaterfall', {})
/**
 * Without a colour the spread adds nothing, so the key is absent and not merely undefined.
 */
const spacer = (height: unknown, backgroundColor?: string) =>
  block('Spacer', { height, ...(backgroundColor && { backgroundColor }) })

/**
 * Publish mode, the stricter one, unless a case asks for a draft.
 */
const read = (value: unknown, context = PUBLISH_CONTEXT) => validateDecorationConfig(value, 'config', context)
/** "CODE path", after "config.components[0].property" or "config" */
function verdict(validate: () => unknown): string {
  try {
    validate()
    return 'passes'
  } catch (failure) {
    // UnsupportedSchemaVersionError has no path, hence the default; the trim below then removes
    // the space left after the code. An unrelated exception would have no code and give
    // "undefined", which matches no row.
    const { code, path = '' } = failure as DecorationValidationError
    // The longer prefix must go first. config.components[0].property.items becomes ~.items, while
    // a path in the second block merely loses "config" and reads .components[1].property.height.
    return `${code} ${path.replace('config.components[0].property', '~').replace('config', '')}`.trim()
  }
}

// The columns are the value, the verdict on publishing and, if given, the verdict for a draft. The
// __proto__ row goes through JSON.parse because that creates an own key of this name, where an
// object literal would set the prototype. Rows with several faults pin down the order of checks:
// empty regions are reported before the unknown mode "x". The left1Right2 row passes with two
// full-width strips, since a preset fixes the size of the grid and not the arrangement.
test.each<[value: unknown, publish: string, draft?: string]>([
  // the document
  [null, 'TYPE_OBJECT'],
  [{ schemaVersion: 4 }, 'UNSUPPORTED_SCHEMA_VERSION'],
  [{ ...page(), schemaVersion: '3' }, 'SCHEMA_VERSION .schemaVersion'],
  [{ schemaVersion: 3, components: [] }, 'REQUIRED_KEY .storeHeader'],
  [{ ...page(), x: 1 }, 'UNEXPECTED_KEY'],
  [JSON.parse(JSON.stringify(page()).replace('{', '{"__proto__":{"x":1},')), 'UNEXPECTED_KEY'],
  [page(spacer(1), block('Spacer', { height: 0 })), 'RANGE_INTEGER .components[1].property.height'],
  [page(title(), spacer(1), title()), 'INSTANCE_ID_DUPLICATE .components'],
  [page(waterfall), 'passes'],
  [page(waterfall, spacer(1)), 'WATERFALL_POSITION .components'],
  [page(waterfall, { ...waterfall, instanceId: 'b' }), 'WATERFALL_COUNT .components'],
  [page(block('Spacer', { height: 1 }, 'store-header')), 'INSTANCE_ID_RESERVED .components[0].instanceId'],
  [page(block('Html', {})), 'ENUM .components[0].type'],
  [page({ ...title(), componentVersion: '1' }), 'COMPONENT_VERSION .components[0].componentVersion'],
  [{ ...page(), storeHeader: header({ instanceId: 'a', type: 'b' }) }, 'STORE_HEADER_ID .storeHeader.instanceId'],
  [{ ...page(), storeHeader: header({ property: {} }) }, 'REQUIRED_KEY .storeHeader.property.backgroundImage'],

  // links
  [page(linked({ type: 'none', url: 'x' })), 'UNEXPECTED_KEY ~.link'],
  [page(linked({ type: 'external', url: 'https://www.a-1.test:8080/x?y=1#z' })), 'passes'],
  ...[
    'http://a.test',
    'HTTPS://a.test',
    'https://local',
    'https://a.test@b.test/',
    'https://a.test/ x',
    'javascript:1',
  ].map((url): [unknown, string] => [page(linked({ type: 'external', url })), 'EXTERNAL_URL ~.link']),
  [page(linked({ type: 'internal', target: 'home', params: {} })), 'INTERNAL_TARGET ~.link'],
  [page(linked({ type: 'internal', target: 'shopCategory', params: 'x' })), 'TYPE_OBJECT ~.link.params'],
  [page(linked({ type: 'app' })), 'LINK_TYPE ~.link'],

  // media: what is shown is trimmed first
  ...['https://evil.test/a.png', ' https://evil.test/a.png', '\n//evil.test/a.png', 'javascript:1', 'DATA:x'].map(
    (image): [unknown, string, string] => [page(poster(image)), 'MEDIA_PATH ~.image', 'MEDIA_PATH ~.image'],
  ),
  [page(poster('/static/a.png')), 'passes'],
  [page(poster(' ')), 'EMPTY_STRING ~.image', 'passes'],

  // the blocks' own rules
  [page(title({ text: ' ' })), 'EMPTY_STRING ~.text', 'passes'],
  [page(block('CarouselPoster', { items: [] })), 'ITEMS_EMPTY ~.items', 'passes'],
  [page(list({ spuIds: [] })), 'SPU_IDS_EMPTY ~.spuIds', 'passes'],
  [page(list({ spuIds: ['1', ''] })), 'EMPTY_STRING ~.spuIds[1]', 'EMPTY_STRING ~.spuIds[1]'],
  [page(list({ spuIds: [1] })), 'TYPE_STRING ~.spuIds[0]'],
  [page(list({ title: 5 })), 'TYPE_STRING ~.title'],
  [page(spacer(12.5)), 'RANGE_INTEGER ~.height'],
  [page(spacer('12')), 'TYPE_NUMBER ~.height'],
  [page(spacer(200, '#fff0')), 'HEX_COLOR ~.backgroundColor'],
  [page(cube({ regions: [cell(0, 0), cell(0, 1)] })), 'passes'],
  [page(cube({ regions: [cell(0, 0)] })), 'REGION_COVERAGE ~'],
  [page(cube({ regions: [cell(0, 0), cell(0, 0)] })), 'REGION_OVERLAP ~.regions[1]'],
  [page(cube({ regions: [cell(0, 0), cell(0, 1, 1, 2)] })), 'REGION_BOUNDS ~.regions[1]'],
  [page(cube({ regions: [], mode: 'x' })), 'REGIONS_EMPTY ~.regions', 'REGIONS_EMPTY ~.regions'],
  [page(cube({ preset: undefined, regions: [cell(0, 0)] })), 'TYPE_STRING ~.preset'],
  [page(cube({ preset: 'left1Right2', regions: [cell(0, 0, 1, 2), cell(1, 0, 1, 2)] })), 'passes'],
  [page(block('MagicCube', { mode: 'custom', density: 6, regions: [cell(0, 0, 6, 6)] })), 'passes'],
  [page(block('MagicCube', { mode: 'custom', density: 8, regions: [cell(0, 0, 8, 8)] })), 'DENSITY ~'],
  [page(cube({ mode: 'custom', density: 4, regions: [cell(0, 0, 4, 4)] })), 'UNEXPECTED_KEY ~'],
])('%j', (value, publish, draft) => {
  expect(verdict(() => read(value))).toBe(publish)
  // A row without a third column makes no statement about drafts.
  if (draft) expect(verdict(() => read(value, DRAFT_CONTEXT))).toBe(draft)
})

test('keeps texts as they are, trims headings and drops blank ones', () => {
  // Both blocks get text with spaces around it: the title block keeps them, the list heading loses
  // them, and the blank subtitle disappears.
  const { components, storeHeader } = read(page(title({ text: ' 面粉 ' }), list({ title: ' 热卖 ', subtitle: ' ' })))
  expect(components.map(({ property }) => property)).toEqual([
    { style: 'plain', text: ' 面粉 ', link: none },
    { spuIds: ['1'], layout: 'threeColumn', title: '热卖' },
  ])
  expect(storeHeader.property).toEqual({ backgroundImage: '' })
})

test('messages name the path and the rule', () => {
  // A string given to toThrow has to occur somewhere in the message, so the second case below can
  // leave out the path at the front.
  expect(() => read(page(title({ style: 'bold' })))).toThrow(
    'config.components[0].property.style must be one of: plain, coupon, announcement',
  )
  expect(() => read(page(cube({ regions: [cell(0, 0)] })))).toThrow('regions must fully cover the 1x2 grid')
})

/**
 * The smallest valid shop; the spaces around the logo let the last test see that they are trimmed.
 */
const shop = { shopId: '1', name: '麦田', logoUrl: ' a.png ' }
const anonymous = { mode: 'buyer-anonymous' }
// The columns are fields added to the shop, the whole viewer and the verdict. These paths stay in
// full, since the helper shortens only those that contain "config". An unknown key such as fans is
// refused even when its value is undefined.
test.each<[shop: object, viewer: object, verdict: string]>([
  [{}, anonymous, 'passes'],
  [{ followerCount: -1 }, anonymous, 'RANGE_INTEGER runtimeContext.shop.followerCount'],
  [{ status: 1.5 }, anonymous, 'TYPE_INTEGER runtimeContext.shop.status'],
  [{ fans: undefined }, anonymous, 'UNEXPECTED_KEY runtimeContext.shop'],
  [{}, { mode: 'preview-anonymous', region: {} }, 'UNEXPECTED_KEY runtimeContext.viewer'],
  [{}, { mode: 'buyer-authenticated', userType: 3 }, 'ENUM runtimeContext.viewer.userType'],
  [
    {},
    { ...anonymous, region: { province: '浙江省', city: '', district: '' } },
    'EMPTY_STRING runtimeContext.viewer.region.city',
  ],
])('a context of %j and %j', (more, viewer, expected) => {
  expect(verdict(() => validateRuntimeContext({ shop: { ...shop, ...more }, viewer }))).toBe(expected)
})

test('a context leaves out what has no value', () => {
  const context = validateRuntimeContext({ shop: { ...shop, rating: undefined }, viewer: anonymous })
  // Object.keys would also list a key whose value is undefined, so this proves that rating is gone
  // from the result.
  expect(Object.keys(context.shop)).toEqual(['shopId', 'name', 'logoUrl'])
  expect(context.shop.logoUrl).toBe('a.png')
})
