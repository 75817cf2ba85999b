/*
 * Holds what a first review and a later addition share: the limits, the check before sending and
 * the sending itself. sendReview runs inside submitOnce and gives sendSingle the request along
 * with a look-up of the buyer's existing review, so that what is already there can be compared
 * with what was sent. When that succeeds, the orders are told of the change, a toast says whether
 * the review is this one, and the page closes.
 */
import { everyRecord } from '@/base/lists/everyRecord'
import { useImageUploader } from '@/base/media/useImageUploader'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { mayHaveMoved } from '@/base/request/sendChange'
import { sendSingle } from '@/base/request/sendSingle'
import { showError } from '@/base/request/showError'
import { useSubmit, type SentDraft } from '@/components/forms/useSubmit'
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

async function findOwnReview(orderItemId: string): Promise<BuyerReview | undefined> {
  // Searches all of the buyer's reviews, so undefined means that none of them belongs to this
  // order item.
  return (await everyRecord(getMyReviewPage)).find((one) => one.orderItemId === orderItemId)
}

interface ReviewSending {
  orderItemId: string
  body: object
  send: () => Promise<unknown>
  /** Whether the buyer's review has this part at all. */
  isThere: (review: BuyerReview) => boolean
  /** Whether that part is what was sent. */
  holds: (review: BuyerReview) => boolean
}

/** How a review goes out and its page ends. What the messages call it: "评价", "追评". */
export function useReviewSending(draft: SentDraft, logTag: string, noun: string, failureText: string) {
  const { closeAfter } = useOwnPage()
  const { submitting, isBusy, submitOnce } = useSubmit(draft, (failure) => {
    log('error', `[${logTag}] 提交${noun}失败:`, failure)
    showError(failure, failureText)
    if (mayHaveMoved(failure)) notifyOrderDataChanged() // his orders still offer it
  })

  /** True when it was accepted. */
  async function sendReview({ orderItemId, body, send, isThere, holds }: ReviewSending): Promise<boolean> {
    const isAccepted = await submitOnce(async () => {
      const { isMine } = await sendSingle({
        of: `${noun} ${orderItemId}`,
        wanted: body,
        send,
        // A review that lacks the part being sent counts as not found. For an addition, the first
        // review alone is therefore no match, while for a first review its mere existence is
        // enough.
        async find() {
          const review = await findOwnReview(orderItemId)
          return review && isThere(review) ? review : undefined
        },
        holds,
      })
      // Runs for both outcomes below: whether this review or a different one is there, the order's
      // review state on show may be out of date.
      notifyOrderDataChanged()
      if (isMine) toast({ title: `${noun}成功`, icon: 'success' })
      else toast({ title: `该商品已提交过${noun}，请核对` })
      closeAfter(0)
      return true
    })
    // No result from submitOnce counts as not accepted, so the caller gets a plain boolean.
    return isAccepted ?? false
  }

  return { submitting, isBusy, sendReview }
}
