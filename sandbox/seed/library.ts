/**
 * Plain data for a library of baking materials: a tree of categories two levels deep and a flat
 * list of items to be placed in it.
 */
export interface MaterialSeed {
  title: string
  /**
   * Already a list, unlike the space-separated strings of other seeds.
   */
  icons: string[]
  /** with videos, every way to show products, and three attachments */
  isFull?: boolean
}

/**
 * Only the upper level has an icon; the children are bare titles.
 */
export const materialCategories: [title: string, icon: string, children: string[]][] = [
  ['烘焙配方', 'bread', ['面包', '蛋糕', '饼干']],
  ['节日海报', 'party-popper', ['中秋', '春节']],
  ['产品图片', 'camera', ['主图', '细节图']],
  ['门店物料', 'department-store', ['价签', '菜单']],
]

/**
 * A row doesn't say which category it belongs to. The first is the one with isFull, so removing it
 * would leave no item with videos and attachments.
 */
export const materials: MaterialSeed[] = [
  { title: '日式生吐司配方', icons: ['bread', 'butter'], isFull: true },
  { title: '法式可颂开酥要点', icons: ['croissant', 'butter'] },
  { title: '海盐卷批量排产', icons: ['bread', 'salt'] },
  { title: '中秋礼盒海报', icons: ['moon-cake', 'wrapped-gift'] },
  { title: '春节开业海报', icons: ['firecracker', 'red-envelope'] },
  { title: '黄油产品主图', icons: ['butter'] },
  { title: '面粉细节图', icons: ['sheaf-of-rice'] },
  { title: '手写价签模板', icons: ['label'] },
  { title: '下午茶菜单', icons: ['teacup-without-handle', 'shortcake'] },
  { title: '草莓蛋糕卷', icons: ['strawberry', 'shortcake'] },
  { title: '巧克力曲奇', icons: ['cookie', 'chocolate-bar'] },
  { title: '抹茶欧包', icons: ['baguette-bread', 'teacup-without-handle'] },
  { title: '冰皮月饼海报', icons: ['moon-cake'] },
  { title: '新年限定包装', icons: ['wrapped-gift'] },
  { title: '奶油质地对比图', icons: ['glass-of-milk'] },
  { title: '慕斯切面图', icons: ['shortcake', 'cherries'] },
]
