import { expect, test } from 'vitest'
import { h } from 'vue'
import { drawn } from '@/host/testing'
import type { DecorationRuntimeAdapters, ProductRow, ValidProductRow } from '../adapters'
import { validateDecorationConfig } from '../format/config'
import { DRAFT_CONTEXT } from '../format/checks'
import type { RuntimeContext } from '../format/runtimeContext'
import DecorationRenderer from '../renderer/DecorationRenderer.vue'

const link = { type: 'none' }
const picture = 'a.png'

const valid: ValidProductRow = {
  kind: 'valid',
  key: '1',
  spuId: '1',
  shopId: '7',
  name: '面粉',
  coverImage: '/static/decoration/product-invalid.svg',
  skuCount: 1,
}
const rows: ProductRow[] = [valid, { kind: 'invalid', key: '2' }]

const context: RuntimeContext = {
  shop: { shopId: '7', name: '麦田', logoUrl: '' },
  viewer: { mode: 'preview-anonymous' },
}
const adapters: DecorationRuntimeAdapters = {
  resolveMediaUrl: () => '/static/decoration/product-invalid.svg',
  fetchShopContext: async () => context.shop,
  fetchDecorationContent: async () => '',
  resolveProductDetails: async () => ({ products: rows }),
  fetchShopProductsPage: async ({ pageSize }) => ({ pageSize, size: 2, list: rows, nextCursor: null, hasMore: false }),
  openLink: async () => {},
}
const products = {
  rowOf: (id: string) => rows.find(({ key }) => key === id),
  hasFailed: { value: false },
  want: () => {},
  retry: async () => {},
  replaceContext: () => {},
  standInWith: () => {},
  all: () => new Map<string, ProductRow>(),
}

/** Every marked element of one block, such as "product-card key=1 kind=valid", as deep as it stands. */
async function markersOf(type: string, componentVersion: number, property: object): Promise<string[]> {
  const block = { instanceId: 'a', type, componentVersion, property }
  const header = { instanceId: 'store-header', type: 'StoreHeader', componentVersion: 1 }
  const document = {
    schemaVersion: 3,
    storeHeader: { ...header, property: { backgroundImage: '' } },
    components: [block],
  }
  const config = validateDecorationConfig(document, 'config', DRAFT_CONTEXT)
  const { frame, remove } = drawn(() =>
    h(DecorationRenderer, { config, products, adapters, runtimeContext: context, safeAreaTopPx: 0 }),
  )
  await expect.poll(() => frame.querySelector('[data-kind="loading"]')).toBeNull()
  const marked = [...frame.querySelectorAll<HTMLElement>('[data-testid], [data-column]')].map(({ dataset }) =>
    ['testid', 'state', 'mode', 'key', 'kind', 'column']
      .flatMap((name) => (dataset[name] ? [name === 'testid' ? dataset[name] : `${name}=${dataset[name]}`] : []))
      .join(' '),
  )
  remove()
  return marked
}

const cards = ['product-card key=1 kind=valid', 'product-card-invalid key=2 kind=invalid']
const region = { row: 0, column: 0, rowSpan: 1, columnSpan: 1, link }

test.each<[type: string, version: number, property: object, markers: string[]]>([
  ['CarouselPoster', 1, { items: [] }, ['carousel-poster state=empty', 'carousel-poster-empty']],
  [
    'CarouselPoster',
    1,
    { items: [{ image: picture, link }] },
    ['carousel-poster state=static', 'carousel-poster-static'],
  ],
  [
    'CarouselPoster',
    1,
    { items: [1, 2].map(() => ({ image: picture, link })) },
    [
      'carousel-poster state=swiper',
      'carousel-poster-swiper',
      'carousel-poster-indicator',
      'carousel-poster-dot',
      'carousel-poster-dot',
    ],
  ],
  [
    'SinglePoster',
    1,
    { image: picture, link, displayMode: 'natural' },
    ['single-poster mode=natural', 'single-poster-image'],
  ],
  [
    'SinglePoster',
    1,
    { image: '', link, displayMode: 'ratio3x4' },
    ['single-poster mode=ratio3x4', 'single-poster-empty'],
  ],
  [
    'MagicCube',
    3,
    {
      mode: 'preset',
      preset: 'row2',
      regions: [
        { ...region, image: picture },
        { ...region, column: 1, image: '' },
      ],
    },
    ['magic-cube-view', 'magic-cube-cell', 'magic-cube-image', 'magic-cube-cell', 'magic-cube-empty state=empty'],
  ],
  [
    'ProductList',
    1,
    { spuIds: ['1', '2'], layout: 'threeColumn', title: '热卖', subtitle: '本周' },
    ['product-block-title', 'product-block-title-main', 'product-block-title-sub', 'product-view', ...cards],
  ],
  ['ProductList', 1, { spuIds: [], layout: 'threeColumn' }, ['product-empty-slots']],
  [
    'ProductWaterfall',
    1,
    {},
    [
      'product-waterfall',
      'column=left',
      cards[0] ?? '',
      'column=right',
      cards[1] ?? '',
      'product-waterfall-status kind=end',
    ],
  ],
  [
    'TextTitle',
    1,
    { style: 'plain', text: '新品', link },
    ['text-title', 'text-title-plain-icon', 'text-title-plain-arrow'],
  ],
  ['TextTitle', 1, { style: 'coupon', text: '领券', link }, ['text-title', 'text-title-coupon-action']],
  [
    'TextTitle',
    1,
    { style: 'announcement', text: '满减', link },
    ['text-title', 'text-title-announcement-badge', 'text-title-announcement-action'],
  ],
  ['Spacer', 1, { height: 10 }, ['spacer-view']],
])('a %s (%i) with %j marks its parts', async (type, version, property, markers) => {
  expect(await markersOf(type, version, property)).toEqual(markers)
})
