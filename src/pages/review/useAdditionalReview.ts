/*
 * Lets the buyer add text and pictures to an earlier review. The page query names the order item,
 * which picks both the draft to resume and the review to load, and that review tells which product
 * it was about. Submitting trims the text, runs the shared check and hands the body to sendReview
 * with the tests that recognise an addition already made.
 */
import { computed } from 'vue'
import { useAnswer } from '@/base/useAnswer'
import { useDraft } from '@/components/forms/useDraft'
import { onPageLoad } from '@/host/pages'
import { toast } from '@/host/ui'
import { normalizeReviewImage } from '@/shared/review/reviewRules'
import { createAdditionalReview, getReviewDetail } from '@/shared/review/reviews'
import { reviewProblem, useReviewPictures, useReviewSending } from './reviewForm'

/** Adds a later word to a review. */
export function useAdditionalReview() {
  const pictures = useReviewPictures()
  const draft = useDraft({ content: '' }, { pictures: [pictures] })
  const { form, resumeDraft } = draft
  const { submitting, isBusy, sendReview } = useReviewSending(draft, 'AdditionalReview', '追评', '提交追评失败')

  let orderItemId = ''
  const {
    value: reviewDetail,
    loading,
    failure: loadFailure,
    reload: fetchReviewDetail,
  } = useAnswer(() => getReviewDetail(orderItemId), { logText: '[AdditionalReview] 获取评价详情失败:' })

  onPageLoad((query) => {
    orderItemId = query.orderItemId ?? ''
    // The key carries the order item, so words begun for one purchase don't turn up under another.
    resumeDraft(`additional review ${orderItemId}`)
    if (orderItemId) void fetchReviewDetail()
    else toast({ title: '评价商品信息缺失' })
  })

  async function submitAdditional(): Promise<boolean> {
    const additionalContent = form.value.content.trim()
    // The check is shared with first reviews, so its wording for the content is swapped for that
    // of an addition; messages without those words pass unchanged.
    const problem = reviewProblem(additionalContent, pictures)?.replace('评价内容', '追评内容')
    if (problem) {
      toast({ title: problem })
      return false
    }
    const images = pictures.objectKeys.value
    const body = { orderItemId, additionalContent, ...(images.length && { additionalImages: images }) }
    return sendReview({
      orderItemId,
      body,
      send: () => createAdditionalReview(body),
      isThere: ({ hasAdditional }) => hasAdditional,
      // Compares the trimmed text, as that is what was sent, and the pictures by their number, not
      // by their keys.
      holds: (review) =>
        review.additionalContent === additionalContent && review.additionalImages.length === images.length,
    })
  }

  return {
    form,
    pictures,
    loading,
    loadFailure,
    fetchReviewDetail,
    reviewDetail,
    /** what the earlier review was about */
    product: computed(() => ({
      image: normalizeReviewImage(reviewDetail.value?.productImage),
      name: reviewDetail.value?.spuName ?? '',
      facts: [reviewDetail.value?.skuSpec],
    })),
    submitting,
    isBusy,
    submitAdditional,
  }
}
