/*
 * Writes the detail text of a product in one of two forms: a tree of nodes in detailDocument or an
 * HTML string in detailContent. The small builders return single nodes, and document() wraps a
 * list of them into a versioned whole. The product's label chooses the case; a label without a
 * case, or none at all, gets a general text made from the product's name and brand.
 */
import { picture } from '../kit'
import type { ProductSeed } from './products'

/**
 * Without attrs the key is still there with the value undefined, and JSON.stringify drops it.
 */
const paragraph = (text: string, attrs?: object) => ({ type: 'paragraph', attrs, content: [{ type: 'text', text }] })
const heading = (text: string, level = 2) => ({ type: 'heading', attrs: { level }, content: [{ type: 'text', text }] })
/**
 * Each text is wrapped in a paragraph inside its listItem, so a list nests three levels deep
 * before the text node.
 */
const bullet = (type: 'bulletList' | 'orderedList', items: string[]) => ({
  type,
  content: items.map((text) => ({ type: 'listItem', content: [paragraph(text)] })),
})
/**
 * The key is a path without a leading slash, as the address already ends in one. An absent or
 * empty alt leaves the attribute out.
 */
const media = (type: 'image' | 'video', key: string, alt?: string) => ({
  type,
  attrs: { src: `https://cdn.sandbox.test/${key}`, ...(alt && { alt }) },
})
/**
 * The outer content is the root node and the inner one its list of blocks.
 */
const document = (content: object[]) => ({ schemaVersion: 1, content: { type: 'doc', content } })

/** What stands below "商品详情": a document, or the older HTML. */
export function description({ name, brand, icons, tone, label }: ProductSeed) {
  const large = (words: string) => picture({ shape: 'detail', icons, tone, text: words })
  // Built before the switch, so a picture is requested for each product, also for the labels that
  // don't use the opening.
  const opening = [media('image', large(name), name), heading('产品介绍')]
  const usage = [
    paragraph(`${brand}精选原料，批次稳定，适合烘焙门店日常出品。每批次附出厂检验报告，开箱即用。`),
    heading('使用建议', 3),
    bullet('bulletList', ['开封后请密封并按标注温度保存', '首次使用建议先小样测试，再调整配方用量']),
  ]
  switch (label) {
    // The null document leaves the HTML as the only text of this product.
    case 'html':
      return {
        detailDocument: null,
        detailContent: `<h3>来自北纬40°的草饲奶源</h3><p>82%乳脂，发酵12小时，<strong>乳香浓郁</strong>，适合曲奇、可颂与布里欧修。</p><img src="https://cdn.sandbox.test/${large(name)}" onclick="alert(1)"><ul><li>冷冻保存，使用前冷藏解冻</li><li>打发温度16~18℃</li></ul><script>alert(1)</script>`,
      }
    // Both fields are filled here: a document whose one node is an empty table, and a short HTML
    // paragraph.
    case 'badDocument':
      return {
        detailDocument: document([{ type: 'table', content: [] }]),
        detailContent: '<p>天然可可粉，香气浓郁。</p>',
      }
    case 'document':
      return {
        detailDocument: document([
          ...opening,
          paragraph('专为日式吐司研发的高筋粉：吸水性好，出膜快，烤后柔软拉丝，第三天依然湿润。'),
          media('video', 'video/bread.webm'),
          heading('北海道吐司配方', 3),
          bullet('orderedList', [
            '高筋粉500g、细砂糖60g、酵母5g混合',
            '加牛奶330g揉至扩展阶段，再加黄油40g',
            '28℃发酵60分钟，整形入模',
            '上火170℃、下火200℃烤35分钟',
          ]),
          {
            type: 'paragraph',
            attrs: { textAlign: 'center' },
            content: [
              { type: 'text', text: '蛋白质 12.8% · 灰分 0.42%', marks: [{ type: 'bold' }] },
              { type: 'hardBreak' },
              { type: 'text', text: '粉质细腻，无需过筛' },
            ],
          },
        ]),
        detailContent: '',
      }
    default:
      return { detailDocument: document([...opening, ...usage]), detailContent: '' }
  }
}
