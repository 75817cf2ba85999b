import { ref } from 'vue'
import { useImageUploader } from '@/base/media/useImageUploader'
import { invalidatePageRefresh } from '@/base/navigation/refreshGate'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { USER_PAGE } from '@/base/pagePath'
import { sendOnce } from '@/base/request/sendOnce'
import { showError } from '@/base/request/showError'
import { log } from '@/host/log'
import { toast } from '@/host/ui'
import { notifyOrderDataChanged } from '@/shared/order/orderData'
import { validateReviewContent } from '@/shared/review/reviewRules'
import { getMyReviewPage, type BuyerReview } from '@/shared/review/reviews'

export const MAX_PICTURES = 9
export const MAX_LETTERS = 500

export const useReviewPictures = () => useImageUploader({ maxCount: MAX_PICTURES, scene: 'review' })
export type ReviewPictures = ReturnType<typeof useReviewPictures>

/** What keeps a review from being sent; undefined when nothing does. */
export function reviewProblem(content: string, { isBusy, hasUnreadyImages }: ReviewPictures): string | undefined {
  const problem = validateReviewContent(content)
  if (problem) return problem
  if (isBusy.value) return '图片正在上传，请稍候'
  return hasUnreadyImages.value ? '存在加载失败的图片，请重试' : undefined
}

/** The buyer's own review of what was bought, however far down it stands. */
async function findOwnReview(orderItemId: string): Promise<BuyerReview | undefined> {
  for (let pageNum = 1; ; pageNum++) {
    const { list, leftOut = 0 } = await getMyReviewPage({ pageNum, pageSize: 50, count: true })
    const found = list.find((one) => one.orderItemId === orderItemId)
    if (found || !(list.length + leftOut)) return found
  }
}

interface ReviewSending {
  orderItemId: string
  send: () => Promise<unknown>
  /** whether what was sent is in the buyer's review */
  isIn: (review: BuyerReview) => boolean
  endDraft: () => void
}

/** How a review goes out and its page ends. What the messages call it: "评价", "追评". */
export function useReviewSending(logTag: string, noun: string, failureText: string) {
  const { closeAfter } = useOwnPage()
  /** after a success until the page has gone */
  const submitting = ref(false)

  /** True when it was accepted. */
  async function sendReview({ orderItemId, send, isIn, endDraft }: ReviewSending): Promise<boolean> {
    submitting.value = true
    try {
      await sendOnce(`${noun} ${orderItemId}`, {
        async send() {
          await send()
          return true
        },
        async find() {
          const review = await findOwnReview(orderItemId)
          return (review && isIn(review)) || undefined
        },
      })
      endDraft()
      notifyOrderDataChanged()
      invalidatePageRefresh(USER_PAGE)
      toast({ title: `${noun}成功`, icon: 'success' })
      closeAfter(0)
      return true
    } catch (failure) {
      submitting.value = false
      log('error', `[${logTag}] 提交${noun}失败:`, failure)
      showError(failure, failureText)
      return false
    }
  }

  return { submitting, sendReview }
}
