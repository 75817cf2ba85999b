import { computed, ref, type Ref } from 'vue'
import { everyPageChanges, invalidatePageRefresh } from '@/base/navigation/refreshGate'
import { USER_PAGE } from '@/base/pagePath'
import { useAnswer, type AnswerOptions } from '@/base/useAnswer'

const changes = ref(0)
const generation = computed(() => changes.value + everyPageChanges.value)

/** Told of every change; whoever adds one removes it when it goes away. */
export const orderDataListeners = new Set<() => void>()

/** A list loaded under another generation shows orders as they were. */
export const getOrderDataGeneration = (): number => generation.value

/** After everything that changes an order as the buyer sees it: payments, after-sales, invoices and reviews too. */
export function notifyOrderDataChanged(): void {
  changes.value++
  orderDataListeners.forEach((listener) => listener())
  invalidatePageRefresh('/pages/order/list')
  invalidatePageRefresh('/pages/assistant/index') // what was paid or refunded waits there to be noted
  invalidatePageRefresh(USER_PAGE) // an order uses up coupons, and may give them back
}

/**
 * For a page that loads its order anew on every show. Until an answer has come, `isOutdated` says that the buyer has
 * changed orders since, perhaps on the page that he comes from: what is offered here may be what he has just done. After
 * a failed load `isStuck` says so too: then the page offers nothing but another try.
 */
export function useOrderDataAge(loading: Ref<boolean>, failure: Ref<unknown>) {
  const shown = ref(generation.value)
  const isOld = computed(() => shown.value !== generation.value)
  const isStuck = computed(() => isOld.value && !loading.value && failure.value !== undefined)
  return {
    isOutdated: computed(() => isStuck.value || (isOld.value && loading.value)),
    isStuck,
    /**
     * Before the request; the result is for the moment when its answer shows. With `isNews` it tells of a change that
     * others have made and that the answer holds: lists show the order as it was.
     */
    startLoading(): (isNews?: boolean) => void {
      const asked = generation.value
      return (isNews = false) => {
        if (isNews) notifyOrderDataChanged()
        shown.value = asked + Number(isNews)
      }
    },
  }
}

/** `useAnswer` for what holds an order or a part of it, with the age of what shows. */
export function useOrderAnswer<T, A extends unknown[] = []>(
  load: (...args: A) => Promise<T>,
  {
    statusShown = () => '',
    taken,
    tell,
    ...o
  }: AnswerOptions<T> & {
    /** Lists are told when an answer changes it: others did that, and the lists show the order as it was. */
    statusShown?: () => string
  } = {},
) {
  let setAge: ReturnType<typeof startLoading> = () => {}
  let before = ''
  const answer = useAnswer<T, A>(
    async (...args) => {
      setAge = startLoading()
      const loaded = await load(...args)
      before = statusShown()
      return loaded
    },
    {
      ...o,
      isOwn: true,
      taken(loaded) {
        setAge(before !== '' && before !== statusShown())
        taken?.(loaded)
      },
      tell(failure) {
        if (!isOutdated.value) tell?.(failure) // else the page itself offers nothing but another try
      },
    },
  )
  const { isOutdated, isStuck, startLoading } = useOrderDataAge(answer.loading, answer.failure)
  return { ...answer, isOutdated, isStuck }
}
