import { computed, ref } from 'vue'
import { UnknownEndError } from '@/base/request/request'
import { toast } from '@/host/ui'
import type { useDraft } from './useDraft'

export type SentDraft = Pick<ReturnType<typeof useDraft>, 'endDraft' | 'isUploading' | 'isUnheard' | 'isWishOpen'>

/**
 * The button that sends a form: what it does runs once at a time, and not while photos are on their way. After a success
 * the draft ends, and the form stays locked until its page has gone; after a failure `tell` tells it, and all that was
 * typed stays.
 */
export function useSubmit(
  { endDraft, isUploading, isUnheard, isWishOpen }: SentDraft,
  tell: (failure: unknown) => void,
) {
  const submitting = ref(false)
  let isSent = false

  return {
    /** from the tap on; after a success until the page has gone */
    submitting,
    /** for the button: photos have to be up first */
    isBusy: computed(() => submitting.value || isUploading()),
    /** for `useLeaveQuestion`, like the next one */
    isSent: () => isSent,
    /** It is on its way, or nobody knows what came of it. */
    mayBeSent: () => isUnheard.value || isWishOpen(),

    /**
     * `send` awaits `sendChange`, `sendSingle` or a wish, and goes on with what follows a success. It answers false where
     * nothing was sent and the buyer knows why.
     */
    async submitOnce<T>(send: () => Promise<T>): Promise<T | undefined> {
      if (submitting.value) return undefined
      if (isUploading()) {
        toast({ title: '图片正在上传，请稍候' })
        return undefined
      }
      const wasUnheard = isUnheard.value
      submitting.value = isUnheard.value = true // also for the form that he finds after a reload
      try {
        const answer = await send()
        if (answer === false) {
          submitting.value = false
          isUnheard.value = wasUnheard
        } else {
          endDraft()
          isSent = true
        }
        return answer
      } catch (failure) {
        submitting.value = false
        isUnheard.value = wasUnheard || failure instanceof UnknownEndError
        tell(failure)
        return undefined
      }
    },
  }
}
