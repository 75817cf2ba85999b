import { inject, provide, type InjectionKey } from 'vue'
import type { DecorationRuntimeAdapters } from '../adapters'
import type { ProductShelf } from '../content/productShelf'
import type { DecorationLink } from '../format/link'
import type { RuntimeContext } from '../format/runtimeContext'
import type { VideoPlayCoordinator } from './playCoordinator'

/** What the blocks of a page know and can do besides drawing what the shop has set. */
export interface DecorationRuntime {
  readonly context: RuntimeContext
  readonly adapters: DecorationRuntimeAdapters
  readonly products: ProductShelf
  /** pieces in the cart, by product */
  readonly cartProductQuantities?: ReadonlyMap<string, number>
  /** on the canvas of the store editor */
  readonly isEditor?: boolean
  readonly videos: VideoPlayCoordinator
  /** A link to nowhere is none. */
  follow(link: DecorationLink): void
  addToCart(spuId: string): void
}

const runtimeKey: InjectionKey<DecorationRuntime> = Symbol('decoration runtime')

export const provideDecorationRuntime = (runtime: DecorationRuntime): void => provide(runtimeKey, runtime)

export function useDecorationRuntime(): DecorationRuntime {
  const runtime = inject(runtimeKey)
  if (!runtime) throw new Error('A block stands outside of a decorated page')
  return runtime
}

export const toProductDetail = (spuId: string): DecorationLink => ({
  type: 'internal',
  target: 'productDetail',
  params: { spuId },
})
