/*
 * Reads the category tree and the product pages of a category from the server, and answers
 * questions about the tree without asking again. The reader gives nodes a text id and a children
 * list at every depth, and the recursive functions rely on that: they walk children without
 * checking that it is there. No function changes a node in place, so callers may compare nodes by
 * identity.
 */
import type { CursorPage } from '@/base/lists/paging'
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
  // The arrow puts off the lookup of readNodes until a node is read. Naming readNodes directly
  // would throw while the module loads, since that constant is only set after this one.
  children: (nodes) => readNodes(nodes),
})
const readNodes = listWithIds(normalizeCategoryNode)

/**
 * An answer without a tree is an error, so that it can't be taken for a shop without categories.
 */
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
  // An empty cursor, sort or name, or a name of spaces only, becomes undefined, which means the
  // first page, the default order and no name filter.
  const members = {
    pageSize: query.pageSize,
    cursor: query.cursor || undefined,
    categoryId: query.categoryId,
    spuName: query.spuName?.trim() || undefined,
    sort: query.sort || undefined,
  }
  const body = productListRequest(members, query)
  return withProductImages(
    httpClient.query(`${families.productPages}/product-categories/products/page`, body, readByAll),
  )
}

/** The tree without this node and all below it. Whatever lies elsewhere stays the very same node. */
export function removeCategoryById(nodes: CategoryNode[], id: string): CategoryNode[] {
  const kept = nodes
    .filter((node) => node.id !== id)
    .map((node) => {
      // Without a hit below, the recursion answers the very array it was given, and this node can
      // be kept. With one, the node is copied. Removing 5 from 1 > 2 and 3 > 4 > 5 copies 3 and 4,
      // while 1 and 2 stay.
      const children = removeCategoryById(node.children, id)
      return children === node.children ? node : { ...node, children }
    })
  // The length alone is not enough: a removal deeper down leaves as many nodes here, but one of
  // them is a copy.
  return kept.length === nodes.length && kept.every((node, i) => node === nodes[i]) ? nodes : kept
}

export const categoryIdText = (node: { id: string } | null | undefined): string => node?.id ?? ''

/** From a top category down to the one with this id. */
export function findCategoryPath(nodes: CategoryNode[], id: string): CategoryNode[] | null {
  // Depth first: the first match ends the search, and each level puts its own node in front on the
  // way back.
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
