import { listOf, type CursorPage } from '@/base/lists/paging'
import { assetKeyFor } from '@/base/media/assets'
import { resolveCatalogImageUrl, resolveCdnUrl } from '@/base/media/cdn'
import { withCdnDomains } from '@/base/media/qiniuDomains'
import type { RegionRecord } from '@/base/place/region'
import { httpClient, quiet } from '@/base/request/request'
import { toText, toTrimmedText } from '@/base/values'
import { families } from '@/config/families'
import { productListRequest, withProductImages, type ProductSummary } from './products'

export interface CategoryNode {
  id: string
  categoryName: string
  categoryIcon: string
  children: CategoryNode[]
}
type ServerCategoryNode = Omit<CategoryNode, 'categoryIcon' | 'children'> & {
  categoryIcon?: string | null
  children?: ServerCategoryNode[] | null
}

/** Holds the enablement services; the home and category pages leave it out. */
export const ENABLEMENT_ROOT_CATEGORY_ID = '10000'

export function normalizeCategoryNode(node: ServerCategoryNode): CategoryNode {
  return {
    ...node,
    categoryIcon: resolveCatalogImageUrl(node.categoryIcon),
    children: listOf(node.children).map(normalizeCategoryNode),
  }
}

export async function fetchCategoryTree(): Promise<{ categories: CategoryNode[] }> {
  const answer = await withCdnDomains(
    httpClient.get<{ categories?: ServerCategoryNode[] | null }>(
      `${families.product}/product-categories/tree`,
      undefined,
      quiet,
    ),
  )
  return { ...answer, categories: listOf(answer.categories).map(normalizeCategoryNode) }
}

export interface CategoryProductsQuery extends RegionRecord {
  pageSize: number
  cursor?: string | null
  categoryId: string
  spuName?: string
  sort?: string
}

/** Products of a category and of all below it. */
export function requestCategoryProductsPage(query: CategoryProductsQuery): Promise<CursorPage<ProductSummary>> {
  const members = {
    pageSize: query.pageSize,
    cursor: query.cursor || undefined,
    categoryId: query.categoryId,
    spuName: query.spuName?.trim() || undefined,
    sort: query.sort || undefined,
  }
  const body = productListRequest(members, query)
  return withProductImages(httpClient.post(`${families.productPages}/product-categories/products/page`, body, quiet))
}

/** The tree without this node and all below it. Whatever lies elsewhere stays the very same node. */
export function removeCategoryById(nodes: CategoryNode[], id: string): CategoryNode[] {
  const kept = nodes
    .filter((node) => categoryIdText(node) !== id)
    .map((node) => {
      const children = removeCategoryById(node.children, id)
      return children === node.children ? node : { ...node, children }
    })
  return kept.length === nodes.length && kept.every((node, i) => node === nodes[i]) ? nodes : kept
}

export function categoryIdText(node: { id?: unknown } | null | undefined): string {
  return toText(node?.id)
}

/** From a top category down to the one with this id. */
export function findCategoryPath(nodes: CategoryNode[], id: string): CategoryNode[] | null {
  for (const node of nodes) {
    if (categoryIdText(node) === id) return [node]
    const below = findCategoryPath(listOf(node.children), id)
    if (below) return [node, ...below]
  }
  return null
}

export function findCategoryById(nodes: CategoryNode[], id: string): CategoryNode | undefined {
  return findCategoryPath(nodes, id)?.slice(-1)[0]
}

/** A top category without a choice below it. */
export function topCategorySelection(node: CategoryNode | null | undefined) {
  return { categoryId: categoryIdText(node), subCategoryId: '', thirdCategoryId: '' }
}

/** A category of the second product family. */
export interface HomeCategory {
  id: string
  name: string
  icon: string
  children?: HomeCategory[]
}
type ServerHomeCategory = Omit<HomeCategory, 'icon' | 'children'> & {
  icon?: string | null
  children?: ServerHomeCategory[] | null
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
export function resolveHomeCategoryIcon(category: { id?: unknown; name?: string | null }, fallback = ''): string {
  const id = categoryIdText(category)
  const name = toTrimmedText(category.name)
  const known =
    bakingCategories.find((_, i) => id === `cat-${i + 1}` || id.startsWith(`cat-${i + 1}-`)) ??
    bakingCategories.find(([, word]) => name.includes(word))
  return known ? resolveCdnUrl(HOME_CATEGORY_ICONS[known[0]]) : fallback
}

/** A child without an icon of its own shows its parent's. */
export function normalizeHomeCategory(category: ServerHomeCategory, inheritedIcon = ''): HomeCategory {
  const { children, ...own } = category
  const icon = resolveHomeCategoryIcon(category, category.icon || inheritedIcon)
  return children
    ? { ...own, icon, children: children.map((child) => normalizeHomeCategory(child, icon)) }
    : { ...own, icon }
}
