import { ref, shallowReactive } from 'vue'
import type { DecorationRuntimeAdapters, ProductRow } from '../adapters'
import type { RuntimeContext } from '../format/runtimeContext'
import { isOtherPlace, waterfallContextKey } from './waterfall'

/** A page may list thousands of products: no request asks for more. */
export const PRODUCTS_AT_ONCE = 100

const fail = (reason: string): never => {
  throw new Error(`Product resolve failed: ${reason}`)
}

function checkResolvedRow(row: ProductRow, shopId: string): void {
  if (row.kind !== 'valid') return
  if (row.spuId !== row.key) fail(`valid row key=${row.key} must equal spuId=${row.spuId}`)
  if (row.shopId !== shopId) fail(`valid row shopId=${row.shopId} does not match plan shopId=${shopId}`)
}

/** Every product that was asked for, once, and nothing else: a wrong card sells the wrong product. */
function checkRows(rows: ProductRow[], asked: string[], shopId: string): Map<string, ProductRow> {
  const found = new Map<string, ProductRow>()
  for (const row of rows) {
    const { key } = row
    if (!asked.includes(key)) fail(`unknown product key=${key}`)
    if (found.has(key)) fail(`duplicate product key=${key}`)
    checkResolvedRow(row, shopId)
    found.set(key, row)
  }
  const missing = asked.find((id) => !found.has(id))
  if (missing !== undefined) fail(`missing product for key=${missing}`)
  return found
}

/**
 * The products of all lists of a page. Each list says which ones the buyer gets near; what they say together goes into
 * one request, each product once.
 */
export function createProductShelf(
  context: RuntimeContext,
  { resolveProductDetails }: Pick<DecorationRuntimeAdapters, 'resolveProductDetails'>,
) {
  const rows = shallowReactive(new Map<string, ProductRow>())
  let earlier: ReadonlyMap<string, ProductRow> = new Map()
  const wanted = new Set<string>()
  const hasFailed = ref(false)
  let isAsking = false

  async function ask(): Promise<void> {
    if (isAsking) return
    isAsking = true
    hasFailed.value = false
    let askedFor = context
    try {
      await null // lists that are drawn together speak first
      while (wanted.size > 0) {
        const spuIds = [...wanted].slice(0, PRODUCTS_AT_ONCE)
        askedFor = context
        const { shop, viewer } = askedFor
        const { products } = await resolveProductDetails({ shopId: shop.shopId, spuIds, viewer })
        if (askedFor !== context) continue
        for (const [id, row] of checkRows(products, spuIds, shop.shopId)) {
          rows.set(id, row)
          wanted.delete(id)
        }
      }
    } catch {
      hasFailed.value = askedFor === context
    } finally {
      isAsking = false
    }
    if (askedFor !== context) await ask()
  }

  return {
    /** undefined: still on its way */
    rowOf: (id: string): ProductRow | undefined => rows.get(id) ?? earlier.get(id),
    /** What is missing waits for `retry`. */
    hasFailed,
    want(ids: readonly string[]): void {
      const news = ids.filter((id) => !rows.has(id) && !wanted.has(id))
      for (const id of news) wanted.add(id)
      if (news.length > 0) void ask()
    },
    retry: ask,
    /**
     * Another viewer or place may have other prices: all is asked for anew. What is here stands in until then, but not
     * for another address: it would promise that one's delivery, and go on with it where the answer fails.
     */
    replaceContext(next: RuntimeContext): void {
      if (waterfallContextKey(next) === waterfallContextKey(context)) return
      earlier = isOtherPlace(context, next) ? new Map() : new Map([...earlier, ...rows])
      context = next
      for (const id of rows.keys()) wanted.add(id)
      rows.clear()
      if (wanted.size > 0) void ask()
    },
    /** Shows what an earlier shelf of the shop held until it has been asked for anew: nothing flickers. */
    standInWith(before: ProductShelf): void {
      earlier = before.all()
    },
    all: (): ReadonlyMap<string, ProductRow> => new Map([...earlier, ...rows]),
  }
}
export interface ProductShelf {
  rowOf(id: string): ProductRow | undefined
  readonly hasFailed: Readonly<{ value: boolean }>
  want(ids: readonly string[]): void
  retry(): Promise<void>
  replaceContext(next: RuntimeContext): void
  standInWith(before: ProductShelf): void
  all(): ReadonlyMap<string, ProductRow>
}
