import { shallowRef } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import type { DecorationRuntimeAdapters, ProductRow, ShopProductsPage, ShopProductsPageRequest } from '../adapters'
import { viewerRegion, type RuntimeContext } from '../format/runtimeContext'

const PAGE_SIZE = 10

export interface WaterfallState {
  /** "ready": there is more; "idle": nothing was asked for yet */
  status: 'idle' | 'loading' | 'ready' | 'end' | 'error'
  items: readonly ProductRow[]
  /** pages loaded */
  pageNum: number
  nextCursor: string | null
}
const initial: WaterfallState = { status: 'idle', items: [], pageNum: 0, nextCursor: null }

/** Which page to ask for; the first one takes the place of everything shown. */
interface PageIntent {
  pageNum: number
  cursor?: string
  /** rows to bring, from as many pages as it takes */
  atLeast?: number
}

export function buildWaterfallPageRequest(
  { shop, viewer }: RuntimeContext,
  { pageNum, cursor }: PageIntent,
): ShopProductsPageRequest {
  const { province, city, district, lng, lat } = viewerRegion(viewer) ?? {}
  return {
    shopId: shop.shopId,
    pageNum,
    pageSize: PAGE_SIZE,
    ...(cursor && { cursor }),
    // half a place is none
    ...(lng !== undefined && lat !== undefined && { province, city, district, lng, lat }),
  }
}

function checkWaterfallPage(request: ShopProductsPageRequest, page: ShopProductsPage): void {
  const fail = (reason: string): never => {
    throw new Error(`Product waterfall failed: ${reason}`)
  }
  if (page.pageSize !== request.pageSize) {
    fail(`pageSize=${page.pageSize} does not match request pageSize=${request.pageSize}`)
  }
  if (page.hasMore && !page.nextCursor) fail('nextCursor required when hasMore')
  for (const row of page.list) {
    if (row.kind === 'valid' && row.shopId !== request.shopId) {
      fail(`valid row shopId=${row.shopId} does not match context shopId=${request.shopId}`)
    }
  }
}

/** A product that two pages hold stays where it was first. */
export function mergeProductRows(shown: readonly ProductRow[], more: readonly ProductRow[]): ProductRow[] {
  const met = new Set<string>()
  return [...shown, ...more].filter((row) => {
    if (row.kind === 'invalid') return true
    const isNew = !met.has(row.spuId)
    met.add(row.spuId)
    return isNew
  })
}

/** Side by side, as they are read. */
export const splitWaterfallColumns = <T>(items: readonly T[]): [left: T[], right: T[]] => [
  items.filter((_, i) => i % 2 === 0),
  items.filter((_, i) => i % 2 === 1),
]

/** What stands below the products. */
export function waterfallStatusKind(status: WaterfallState['status'], itemCount: number) {
  if (status === 'ready') return 'more'
  if (status === 'error') return 'retry'
  if (status === 'end') return itemCount ? 'end' : 'empty'
  return 'loading'
}

/** The buyer has picked another address, after one that was known. */
export function isOtherPlace({ viewer: before }: RuntimeContext, { viewer: next }: RuntimeContext): boolean {
  const [from, to] = [viewerRegion(before), viewerRegion(next)]
  return before.mode === next.mode && from !== undefined && JSON.stringify(from) !== JSON.stringify(to)
}

/** Names what the products depend on: the shop, who looks at it, and from where. */
export function waterfallContextKey({ shop, viewer }: RuntimeContext): string {
  return JSON.stringify({ shopId: shop.shopId, ...viewer })
}

/** All products of the shop, page by page. Its operations never fail: the state tells. */
export function createWaterfallController(
  context: RuntimeContext,
  { fetchShopProductsPage }: Pick<DecorationRuntimeAdapters, 'fetchShopProductsPage'>,
) {
  const state = shallowRef(initial)
  const loads = newestWins()
  let last: PageIntent | undefined

  async function load(intent: PageIntent): Promise<void> {
    last = intent
    const isNewest = loads.start()
    state.value = { ...state.value, status: 'loading' }
    let { pageNum, cursor } = intent
    let items = pageNum === 1 ? [] : state.value.items
    try {
      for (;;) {
        const request = buildWaterfallPageRequest(context, { pageNum, cursor })
        const { nextCursor, ...page } = await fetchShopProductsPage(request)
        if (!isNewest()) return
        checkWaterfallPage(request, { ...page, nextCursor })
        items = mergeProductRows(items, page.list)
        if (!nextCursor || !page.hasMore || items.length >= (intent.atLeast ?? 0)) {
          state.value = { status: page.hasMore ? 'ready' : 'end', items, pageNum, nextCursor }
          return
        }
        pageNum++
        cursor = nextCursor
      }
    } catch {
      if (isNewest()) state.value = { ...state.value, status: 'error' }
    }
  }

  return {
    state,
    async refresh(): Promise<void> {
      if (state.value.status !== 'loading') await load({ pageNum: 1 })
    },
    async loadMore(): Promise<void> {
      const { status, items, pageNum, nextCursor } = state.value
      if (status === 'loading' && last?.atLeast) last.atLeast = items.length + 1 // the buyer came to the end meanwhile
      if (status === 'ready') await load({ pageNum: pageNum + 1, cursor: nextCursor ?? undefined })
    },
    /** The page that failed, once more. */
    async retry(): Promise<void> {
      if (state.value.status === 'error' && last) await load(last)
    },
    /**
     * Loads anew what is shown. For another address the products go at once; those of a place that was still sought, or of
     * a login that has come or gone, stay until their successors are there.
     */
    async replaceContext(next: RuntimeContext): Promise<void> {
      if (waterfallContextKey(next) === waterfallContextKey(context)) return
      if (isOtherPlace(context, next)) state.value = initial
      context = next
      await load({ pageNum: 1, atLeast: state.value.items.length })
    },
  }
}
