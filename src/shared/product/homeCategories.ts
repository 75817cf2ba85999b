import { assetKeyFor } from '@/base/media/assets'
import { resolveCdnUrl } from '@/base/media/cdn'
import { listWithIds, record, text } from '@/base/records'

/** A category of the second product family. */
export interface HomeCategory {
  id: string
  name: string
  icon: string
  children: HomeCategory[]
}

const bakingCategories = [
  ['flour', '面粉'],
  ['butter', '黄油'],
  ['sugar', '糖'],
  ['cream', '奶油'],
  ['chocolate', '巧克力'],
  ['nut', '坚果'],
  ['dried-fruit', '果干'],
  ['mold', '模具'],
] as const
export type BakingCategory = (typeof bakingCategories)[number][0]

export const HOME_CATEGORY_ICONS = Object.fromEntries(
  bakingCategories.map(([key]) => [key, assetKeyFor(`applet/images/home/category-${key}.png`)]),
) as Record<BakingCategory, string>

/** Known by the id ("cat-3", "cat-3-12"), else by a word in the name. */
export function resolveHomeCategoryIcon({ id, name }: { id: string; name: string }, fallback = ''): string {
  const known =
    bakingCategories.find((_, i) => id === `cat-${i + 1}` || id.startsWith(`cat-${i + 1}-`)) ??
    bakingCategories.find(([, word]) => name.includes(word))
  return known ? resolveCdnUrl(HOME_CATEGORY_ICONS[known[0]]) : fallback
}

const readHomeCategory = record({ id: text, name: text, icon: text, children: (nodes: unknown) => nodes })

/** A child without an icon of its own shows its parent's. */
export function normalizeHomeCategory(category: unknown, inheritedIcon = ''): HomeCategory {
  const { id, name, icon: own, children } = readHomeCategory(category)
  const icon = resolveHomeCategoryIcon({ id, name }, own || inheritedIcon)
  return { id, name, icon, children: listWithIds((child) => normalizeHomeCategory(child, icon))(children) }
}
