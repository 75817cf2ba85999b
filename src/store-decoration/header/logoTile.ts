/** In place of a logo: the name's first letter on a colour that is the shop's own everywhere. */
export const LOGO_TILE_PALETTE = [
  '#C45C4A',
  '#3D8B6E',
  '#3D6B8C',
  '#4A6FA5',
  '#5B5F9E',
  '#6B5B95',
  '#A85A6A',
  '#6B7B4F',
  '#B85C38',
  '#2F6B62',
] as const

const OFFSET_BASIS = 2166136261
const PRIME = 16777619

export function logoTile({ shopId, name }: { shopId: string; name: string }): { letter: string; color: string } {
  const hash = [...(shopId || name)].reduce((sum, letter) => Math.imul(sum ^ letter.charCodeAt(0), PRIME), OFFSET_BASIS)
  const [letter = ''] = name.trim()
  return { letter, color: LOGO_TILE_PALETTE[Math.abs(hash | 0) % LOGO_TILE_PALETTE.length] ?? '' }
}
