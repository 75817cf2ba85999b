/*
 * Composes the decorated home page of a seed shop as a plain object: a header with a background,
 * then an ordered list of components. Small builders make loose blocks, and decoration() turns
 * them into components by adding ids and default versions. decorationOf picks the blocks by the
 * shop's label and fills their links and lists with the product and category ids it is given.
 * Nothing is fetched or checked here, so a shop with few products gets shorter lists.
 */
import { picture, type Shape, type Tone } from '../kit'

/**
 * One shared object stands for "leads nowhere" in many blocks, so changing it in one page would
 * change it in the others.
 */
const none = { type: 'none' }
/**
 * The default turns a missing id into an empty string, so a shop with two products can still build
 * the page whose third link has no product.
 */
const toProduct = (spuId = '') => ({ type: 'internal', target: 'productDetail', params: { spuId } })
/**
 * Icons come as one string and are split at single spaces. The text, with its '|' between two
 * phrases, goes to picture() unchanged.
 */
const image = (shape: Shape, tone: Tone, icons: string, text?: string) =>
  picture({ shape, tone, icons: icons.split(' '), text })

/**
 * A component before it has a place on the page; decoration() gives it the instanceId.
 */
interface Block {
  type: string
  property: object
  /**
   * Left out, it becomes 1. The MagicCube and Video blocks ask for 3.
   */
  componentVersion?: number
}
/**
 * The id counts places on the page, not blocks of a type: the second TextTitle of 'full' is
 * TextTitle-3, because a carousel stands between the two. That keeps ids unique, but moving a
 * block changes the ids after it. The header stands apart from the components and has a fixed id.
 */
const decoration = (background: string, blocks: Block[], schemaVersion = 3) => ({
  schemaVersion,
  storeHeader: {
    instanceId: 'store-header',
    type: 'StoreHeader',
    componentVersion: 1,
    property: { backgroundImage: background },
  },
  components: blocks.map(({ type, property, componentVersion = 1 }, i) => ({
    instanceId: `${type}-${i + 1}`,
    type,
    componentVersion,
    property,
  })),
})

const title = (text: string, style = 'plain', link: object = none): Block => ({
  type: 'TextTitle',
  property: { style, text, link },
})
const poster = (source: string, link: object = none, displayMode = 'natural'): Block => ({
  type: 'SinglePoster',
  property: { image: source, link, displayMode },
})
/**
 * Without a heading the title key is left out altogether, since spreading undefined adds nothing.
 */
const products = (spuIds: string[], layout: 'threeColumn' | 'singleColumn', heading?: string): Block => ({
  type: 'ProductList',
  property: { spuIds, layout, ...(heading && { title: heading }) },
})
/**
 * Shared by several pages; decoration() builds a new component around it but keeps the same
 * property object.
 */
const waterfall: Block = { type: 'ProductWaterfall', property: { title: '全部商品', subtitle: '好原料，稳出品' } }

/** The page that a shop of the seed data has published. */
export function decorationOf(label: string, spuIds: string[], categoryId: string): object {
  // These are undefined when the shop has fewer than three products, which toProduct accepts.
  const [first, second, third] = spuIds
  const toCategory = { type: 'internal', target: 'shopCategory', params: { categoryId } }
  switch (label) {
    case 'full':
      // The two product lists take ids 0 to 5 and 6 to 8, so no product stands in both, and with
      // six products or fewer the second list is empty. The regions of the cube fill a grid of two
      // by two: the left one spans both rows, and the other two share the right column.
      return decoration(image('banner', 'honey', 'bread sheaf-of-rice'), [
        title('满300减20，冷链商品江浙沪次日达', 'announcement', toCategory),
        {
          type: 'CarouselPoster',
          property: {
            items: [
              {
                image: image('banner', 'wheat', 'bread butter egg', '吐司季|一袋好粉，三天柔软'),
                link: toProduct(first),
              },
              { image: image('banner', 'sky', 'soft-ice-cream strawberry', '奶油专场|整箱更划算'), link: toCategory },
              {
                image: image('banner', 'sage', 'open-book croissant', '烘焙日历|本周上新建议'),
                link: { type: 'external', url: 'https://www.sandbox.test/calendar' },
              },
            ],
          },
        },
        title('进店领券 先领后买', 'coupon', toProduct(first)),
        products(spuIds.slice(0, 6), 'threeColumn', '掌柜推荐'),
        {
          type: 'MagicCube',
          componentVersion: 3,
          property: {
            mode: 'preset',
            preset: 'left1Right2',
            regions: [
              {
                row: 0,
                column: 0,
                rowSpan: 2,
                columnSpan: 1,
                image: image('tall', 'peach', 'croissant butter', '可颂专区|酥到掉渣'),
                link: toCategory,
              },
              {
                row: 0,
                column: 1,
                rowSpan: 1,
                columnSpan: 1,
                image: image('cell', 'rose', 'shortcake strawberry', '蛋糕|细腻免筛'),
                link: toProduct(third),
              },
              {
                row: 1,
                column: 1,
                rowSpan: 1,
                columnSpan: 1,
                image: image('cell', 'mint', 'wrapped-gift', '包装|到店即用'),
                link: none,
              },
            ],
          },
        },
        { type: 'Video', componentVersion: 3, property: { source: 'video/cake.webm', displayMode: 'ratio16x9' } },
        { type: 'Spacer', property: { height: 12, backgroundColor: '#f7f7f7' } },
        poster(
          image('poster', 'lilac', 'moon-cake honey-pot', '中秋备货|馅料模具，一次配齐'),
          toProduct(second),
          'ratio3x4',
        ),
        products(spuIds.slice(6, 9), 'singleColumn', '新品尝鲜'),
        waterfall,
      ])
    case 'draft':
      return decoration('', [
        title('比利时风味，门店价'),
        poster(''),
        products(spuIds.slice(0, 3), 'threeColumn', '巧克力精选'),
        waterfall,
      ])
    case 'old':
      // The one page written with schemaVersion 2; the others take the default of 3.
      return decoration('', [title('老面坊')], 2)
    case 'broken':
      return decoration('', [
        title('牧场直供', 'plain', { type: 'external', url: 'http://www.sandbox.test/old-page' }),
        waterfall,
      ])
    default:
      // Serves the labels without a page of their own. Among them just 'service' has its own
      // announcement, and the rest share the one about moulds and packaging.
      return decoration(image('banner', 'peach', 'glowing-star'), [
        title(label === 'service' ? '开店省心，专业的人来做' : '模具包材，工厂直发', 'announcement'),
        products(spuIds.slice(0, 3), 'threeColumn', '热卖'),
        waterfall,
      ])
  }
}
