import type { ContentComponent, DecorationComponentType } from '../format/components'

export const COMPONENT_NAMES: Record<DecorationComponentType, string> = {
  TextTitle: '文字标题',
  CarouselPoster: '轮播海报',
  SinglePoster: '单图海报',
  ProductList: '商品列表',
  ProductWaterfall: '商品瀑布流',
  Video: '视频',
  MagicCube: '魔方',
  Spacer: '辅助空白',
}

/** The waterfall ends its page and stands there once: it can only go. */
export const isFree = ({ type }: ContentComponent): boolean => type !== 'ProductWaterfall'

export type Direction = -1 | 1

export function canMove(components: readonly ContentComponent[], index: number, direction: Direction): boolean {
  const [own, other] = [components[index], components[index + direction]]
  return own !== undefined && other !== undefined && isFree(own) && isFree(other)
}

/** Where a moved block is put, counted before it is taken out. */
export const reorderTargetIndex = (index: number, direction: Direction): number =>
  direction === 1 ? index + 2 : index - 1
