/*
 * Loads a shop's decorated page and keeps it on the screen while its context changes. For the shop
 * already wanted, `load` merely swaps the context; otherwise it shows a cached page at once,
 * refreshing a stale one behind it, or sends a request. Running requests are shared by all callers
 * through a module-wide map, while the page shown, its error and its context belong to each
 * caller. `wanted` holds the latest context, and `show` applies that one, so a late answer never
 * brings an older context back.
 */
import { ref, shallowRef } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { loadDecorationViewModel, type DecorationPage } from '@/store-decoration/content/viewModel'
import type { RuntimeContext, RuntimeShop } from '@/store-decoration/format/runtimeContext'
import { toastDecorationError, toDecorationUserError } from '../shell/shopFailure'
import { decorationViewModelCache } from './decorationCache'
import { createRuntimeAdapters } from './runtimeAdapters'

/**
 * By shop id. An entry goes when its load settles, also on failure, so the next call can ask
 * again.
 */
const decorationLoadsInFlight = new Map<string, Promise<DecorationPage>>()

/**
 * The decorated page of a shop, from the cache or the server. It is the same for everybody: for another viewer or place
 * only its products are asked for anew, where they stand.
 */
export function useDecorationLoader(getShop: () => RuntimeShop | undefined) {
  const adapters = createRuntimeAdapters(getShop)
  const loading = ref(false)
  const errorMessage = ref('')
  const viewModel = shallowRef<DecorationPage>()
  /** what the page shown belongs to */
  const runtimeContext = shallowRef<RuntimeContext>()
  const loads = newestWins()
  let wanted: RuntimeContext | undefined
  let running = Promise.resolve()

  function request(context: RuntimeContext): Promise<DecorationPage> {
    const { shopId } = context.shop
    const joined = decorationLoadsInFlight.get(shopId)
    if (joined) return joined
    const load = loadDecorationViewModel({ runtimeContext: context }, adapters)
      .then((page) => {
        decorationViewModelCache.write(shopId, page)
        return page
      })
      .finally(() => decorationLoadsInFlight.delete(shopId))
    decorationLoadsInFlight.set(shopId, load)
    return load
  }

  function show(page: DecorationPage): void {
    const before = viewModel.value
    if (page.status === 'PUBLISHED') {
      // When only the context changes, `page` is the one already shown and must not stand in for
      // itself.
      if (page !== before && before?.status === 'PUBLISHED') page.products.standInWith(before.products)
      if (wanted) page.products.replaceContext(wanted)
    }
    viewModel.value = page
    runtimeContext.value = wanted
  }

  async function fetchPage(context: RuntimeContext, isAskedFor = false): Promise<void> {
    const isNewest = loads.start()
    try {
      const page = await request(context)
      if (isNewest()) show(page)
    } catch (failure) {
      // An overtaken load leaves message and `loading` alone; they belong to the newer one.
      if (!isNewest()) return
      if (!viewModel.value) errorMessage.value = toDecorationUserError(failure).userMessage
      else if (isAskedFor) toastDecorationError(failure) // what is shown is no worse than before
    } finally {
      if (isNewest()) loading.value = false
    }
  }

  /** Where the shop's page is shown or on its way, or has failed, only the context changes. */
  async function load(context: RuntimeContext, { force = false } = {}): Promise<void> {
    const { shopId } = context.shop
    const isSameShop = wanted?.shop.shopId === shopId
    // Set after the comparison above, which needs the previous shop, and before the early return,
    // so that a load under way shows its page with this context.
    wanted = context
    if (!force && isSameShop && (viewModel.value || loading.value || errorMessage.value)) {
      if (viewModel.value) show(viewModel.value)
      return running
    }
    errorMessage.value = ''
    if (!isSameShop) viewModel.value = undefined
    const known = force ? undefined : decorationViewModelCache.read(shopId)
    if (known) {
      // An answer still on its way could otherwise replace the cached page. A cancelled load no
      // longer clears `loading`, hence the next line.
      loads.cancel()
      loading.value = false
      show(known.value)
      if (known.value.status === 'PUBLISHED' && known.value.products.hasFailed.value) void known.value.products.retry()
      if (!known.isFresh) running = fetchPage(context)
      return
    }
    // A refresh behind a visible page does not count as loading.
    loading.value = !viewModel.value
    running = fetchPage(context, force)
    return running
  }

  return {
    adapters,
    loading,
    errorMessage,
    viewModel,
    runtimeContext,
    load,
    retry(context: RuntimeContext): Promise<void> {
      errorMessage.value = ''
      return load(context)
    },
    refresh: (context: RuntimeContext) => load(context, { force: true }),
  }
}
