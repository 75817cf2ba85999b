/** Who writes in the feed. */
export const authors: [name: string, icon: string][] = [
  ['鸣谷面包房', 'woman-cook'],
  ['老周的欧包', 'man-cook'],
  ['小麦田工作室', 'sheaf-of-rice'],
  ['糖霜实验室', 'cupcake'],
  ['西点师阿宁', 'birthday-cake'],
  ['冷链仓小马', 'snowflake'],
]

/**
 * The icons string holds one or more emoji names with a single space between them, while a hyphen
 * belongs to the name: 'bread glass-of-milk' is two icons, 'department-store' is one. A comma or a
 * new separator would break that pattern for whoever splits it.
 */
type Post = [title: string, subtitle: string, icons: string]

/** Posts by channel; their cards come round again until the channel is full. */
export const circlePosts: Record<'square' | 'recipe' | 'review', Post[]> = {
  square: [
    ['凌晨四点的第一炉', '今天的吐司涨得正好，拍给大家看看。', 'bread fire'],
    ['旺季备货清单分享', '黄油和奶油提前两周定，别等断货。', 'butter package'],
    ['社区店怎么做会员日', '每周三新品试吃，复购多了三成。', 'department-store'],
    ['可颂分层终于稳定了', '关键是面团和黄油一样软。', 'croissant butter'],
    ['小店收银台改造', '前台少走两步，高峰不排队。', 'receipt'],
  ],
  recipe: [
    ['北海道吐司 450克', '水合65%，中种法，隔天仍然软。', 'bread glass-of-milk'],
    ['巴斯克芝士蛋糕', '230度烤22分钟，中心要晃动。', 'shortcake cheese-wedge'],
    ['抹茶生巧曲奇', '面团冷藏一夜，边缘更整齐。', 'cookie teacup-without-handle'],
    ['草莓奶油卷', '蛋白打到小弯钩，卷起不裂。', 'strawberry shortcake'],
    ['芋泥麻薯欧包', '馅料先冷冻，整形不外露。', 'baguette-bread'],
  ],
  review: [
    ['三款高筋粉吸水对比', '同配方同水温，差了四个点。', 'sheaf-of-rice'],
    ['平价黄油开酥测试', '25度室温下，两款不出油。', 'butter croissant'],
    ['风炉和平炉烤饼干', '上色差别比想象中大。', 'cookie fire'],
    ['五种打包盒抗压', '外卖三公里，只有两种不塌。', 'package'],
    ['奶油打发稳定性', '冷藏六小时后的样子。', 'soft-ice-cream'],
  ],
}

/**
 * Ordered as title, price, icons, so the price stands where a post has its subtitle and the two
 * kinds of row can't be swapped. The price is a bare number for the whole pack named in the title:
 * 428 is for a case of butter.
 */
export const circleOffers: [title: string, price: number, icons: string][] = [
  ['新西兰黄油整箱', 428, 'butter'],
  ['T55面粉 25公斤', 168, 'sheaf-of-rice'],
  ['冷冻草莓 10公斤', 139, 'strawberry'],
  ['可可脂含量70%黑巧', 96, 'chocolate-bar'],
  ['马斯卡彭 2公斤', 88, 'cheese-wedge'],
]
