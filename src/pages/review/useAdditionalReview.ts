import { computed, ref, shallowRef } from 'vue'
import { useDraft } from '@/components/forms/useDraft'
import { log } from '@/host/log'
import { onPageLoad } from '@/host/pages'
import { toast } from '@/host/ui'
import { normalizeReviewImage } from '@/shared/review/reviewRules'
import { createAdditionalReview, getReviewDetail, type ReviewDetail } from '@/shared/review/reviews'
import { reviewProblem, useReviewPictures, useReviewSending } from './reviewForm'

/** Adds a later word to a review. */
export function useAdditionalReview() {
  const pictures = useReviewPictures()
  const { form, resumeDraft, endDraft } = useDraft({ content: '' }, { pictures: [pictures] })
  const { submitting, sendReview } = useReviewSending('AdditionalReview', '追评', '提交追评失败')

  let orderItemId = ''
  const reviewDetail = shallowRef<ReviewDetail>()
  const loading = ref(false)
  const loadFailure = shallowRef<unknown>()

  async function fetchReviewDetail(): Promise<void> {
    if (!orderItemId) return toast({ title: '评价商品信息缺失' })
    loading.value = true
    loadFailure.value = undefined
    try {
      reviewDetail.value = await getReviewDetail(orderItemId)
    } catch (failure) {
      log('error', '[AdditionalReview] 获取评价详情失败:', failure)
      loadFailure.value = failure
    } finally {
      loading.value = false
    }
  }

  onPageLoad((query) => {
    orderItemId = query.orderItemId ?? ''
    resumeDraft(`additional review ${orderItemId}`)
    void fetchReviewDetail()
  })

  async function submitAdditional(): Promise<boolean> {
    if (submitting.value) return false
    const additionalContent = form.value.content.trim()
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
      holds: (review) =>
        review.additionalContent === additionalContent && review.additionalImages.length === images.length,
      endDraft,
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
    submitAdditional,
  }
}
