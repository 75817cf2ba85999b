import type { CursorPage } from '@/base/lists/paging'
import { assetKeyFor } from '@/base/media/assets'
import { resolveCdnUrl } from '@/base/media/cdn'
import { withCdnDomains } from '@/base/media/qiniuDomains'
import type { RegionRecord } from '@/base/place/region'
import { listWithIds, record, required, text, type Reader } from '@/base/records'
import { httpClient, readByAll } from '@/base/request/request'
import { families } from '@/config/families'
import { picture, productListRequest, withProductImages, type ProductSummary } from './products'

export interface CategoryNode {
  id: string
  categoryName: string
  categoryIcon: string
  children: CategoryNode[]
}

/** Holds the enablement services; the home and category pages leave it out. */
export const ENABLEMENT_ROOT_CATEGORY_ID = '10000'

export const normalizeCategoryNode: Reader<CategoryNode> = record({
  id: text,
  categoryName: text,
  categoryIcon: picture,
  children: (nodes) => readNodes(nodes),
})
const readNodes = listWithIds(normalizeCategoryNode)

const readTree = required(record({ categories: readNodes }))

export async function fetchCategoryTree(): Promise<{ categories: CategoryNode[] }> {
  return readTree(
    await withCdnDomains(httpClient.get(`${families.product}/product-categories/tree`, undefined, readByAll)),
  )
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
  return withProductImages(
    httpClient.post(`${families.productPages}/product-categories/products/page`, body, readByAll),
  )
}

/** The tree without this node and all below it. Whatever lies elsewhere stays the very same node. */
export function removeCategoryById(nodes: CategoryNode[], id: string): CategoryNode[] {
  const kept = nodes
    .filter((node) => node.id !== id)
    .map((node) => {
      const children = removeCategoryById(node.children, id)
      return children === node.children ? node : { ...node, children }
    })
  return kept.length === nodes.length && kept.every((node, i) => node === nodes[i]) ? nodes : kept
}

export const categoryIdText = (node: { id: string } | null | undefined): string => node?.id ?? ''

/** From a top category down to the one with this id. */
export function findCategoryPath(nodes: CategoryNode[], id: string): CategoryNode[] | null {
  for (const node of nodes) {
    if (node.id === id) return [node]
    const below = findCategoryPath(node.children, id)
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
