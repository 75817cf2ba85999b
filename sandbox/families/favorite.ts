import { defineFamily } from '../kit'

export const isFavorite = (_buyerId: string, _spuId: string): boolean => false
export const isFollowed = (_buyerId: string, _shopId: string): boolean => false
/** How many buyers have followed the shop since the start, less those who left it. */
export const newFollowers = (_shopId: string): number => 0

export default defineFamily({ name: 'favorite' })
