import { ref, shallowRef } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { loadDecorationViewModel, type DecorationPage } from '@/store-decoration/content/viewModel'
import type { RuntimeContext, RuntimeShop } from '@/store-decoration/format/runtimeContext'
import { toDecorationUserError } from '../shell/shopFailure'
import { buyerKey, decorationCacheKey, decorationViewModelCache } from './decorationCache'
import { createRuntimeAdapters } from './runtimeAdapters'

const decorationLoadsInFlight = new Map<string, Promise<DecorationPage>>()

/** The decorated page for a shop and its viewer, from the cache or the server. */
export function useDecorationLoader(getShop: () => RuntimeShop | undefined) {
  const adapters = createRuntimeAdapters(getShop)
  const loading = ref(false)
  const errorMessage = ref('')
  const viewModel = shallowRef<DecorationPage>()
  /** what the page shown belongs to; its shop's name and follow state are always the newest */
  const runtimeContext = shallowRef<RuntimeContext>()

  const loads = newestWins()
  let wanted: RuntimeContext | undefined
  let running = Promise.resolve()
  let shownKey = ''

  function request(key: string, context: RuntimeContext): Promise<DecorationPage> {
    const joined = decorationLoadsInFlight.get(key)
    if (joined) return joined
    const load = loadDecorationViewModel({ runtimeContext: context }, adapters)
      .then((page) => {
        decorationViewModelCache.write(key, page)
        return page
      })
      .finally(() => decorationLoadsInFlight.delete(key))
    decorationLoadsInFlight.set(key, load)
    return load
  }

  function show(key: string, page: DecorationPage): void {
    const before = viewModel.value
    if (page !== before && page.status === 'PUBLISHED' && before?.status === 'PUBLISHED') {
      page.products.standInWith(before.products)
    }
    shownKey = key
    viewModel.value = page
    runtimeContext.value = wanted
  }

  async function fetchPage(key: string, context: RuntimeContext): Promise<void> {
    const isNewest = loads.start()
    try {
      const page = await request(key, context)
      if (isNewest()) show(key, page)
    } catch (failure) {
      if (!isNewest() || (viewModel.value && shownKey === key)) return // what is shown is no worse than before
      viewModel.value = undefined
      errorMessage.value = toDecorationUserError(failure).userMessage
    } finally {
      if (isNewest()) loading.value = false
    }
  }

  /** Where a page of the same key is shown or on its way, or has failed, only the context changes. */
  async function load(context: RuntimeContext, { force = false } = {}): Promise<void> {
    const key = decorationCacheKey(context)
    const isSame = wanted !== undefined && decorationCacheKey(wanted) === key
    const isSameBuyer = wanted !== undefined && buyerKey(wanted) === buyerKey(context)
    wanted = context
    if (!force && isSame && (viewModel.value || loading.value || errorMessage.value)) {
      if (viewModel.value && shownKey === key) runtimeContext.value = context
      return running
    }

    errorMessage.value = ''
    const known = force ? undefined : decorationViewModelCache.read(key)
    if (!isSameBuyer) viewModel.value = undefined
    if (known) {
      loads.cancel()
      loading.value = false
      show(key, known.value)
      if (!known.isFresh) running = fetchPage(key, context)
      return
    }
    // a page that only changes for another place stays until then
    loading.value = force || !viewModel.value
    running = fetchPage(key, context)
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
