/*
 * Writes the first review of one item in an order. The page query gives the ids; the order is
 * loaded with them and the item picked out of it for display, while a draft kept per item holds
 * the text, the three scores and the anonymity choice. submitReview checks text and pictures,
 * builds the body and passes it to the shared sending with a test for whether a review already
 * there is this one.
 */
import { computed } from 'vue'
import { quiet } from '@/base/request/request'
import { showNotice } from '@/base/request/showError'
import { useAnswer } from '@/base/useAnswer'
import { useDraft } from '@/components/forms/useDraft'
import { onPageLoad } from '@/host/pages'
import { toast } from '@/host/ui'
import { orderApi } from '@/shared/order/orders'
import { toReviewOrderItem } from '@/shared/review/reviewRules'
import { createReview } from '@/shared/review/reviews'
import { reviewProblem, useReviewPictures, useReviewSending } from './reviewForm'

type ScoreName = 'scoreQuality' | 'scoreLogistics' | 'scoreService'

/** Reviews one of the things that were bought with an order. */
export function useReviewSubmit() {
  const pictures = useReviewPictures()
  const draft = useDraft(
    { content: '', scoreQuality: 5, scoreLogistics: 5, scoreService: 5, anonymous: false },
    { pictures: [pictures] },
  )
  const { form, resumeDraft } = draft
  const { submitting, isBusy, sendReview } = useReviewSending(draft, 'ReviewSubmit', '评价', '评价提交失败')

  // --- what it is about

  let ids = { orderId: '', subOrderId: '', orderItemId: '' }
  const {
    value: order,
    loading,
    failure,
    reload: fetchProduct,
  } = useAnswer(() => orderApi.getBuyerOrderDetail({ orderId: ids.orderId, subOrderId: ids.subOrderId }, quiet), {
    logText: '[ReviewSubmit] 获取评价商品失败:',
    // An order can load well and still lack the item. product is computed from the order, so it is
    // undefined then, and the buyer gets a notice.
    taken() {
      if (!product.value) showNotice('获取评价商品失败', '订单中未找到该商品')
    },
  })
  const product = computed(() => {
    const item = order.value?.items.find(({ id }) => id === ids.orderItemId)
    return item && toReviewOrderItem(item)
  })

  onPageLoad(({ orderId = '', subOrderId = '', orderItemId = '' }) => {
    // Must come before fetchProduct, which reads ids at the time it runs; product also looks for
    // the item by them.
    ids = { orderId, subOrderId, orderItemId }
    resumeDraft(`review ${orderItemId}`)
    if (orderId && orderItemId) void fetchProduct()
    else toast({ title: '评价商品信息缺失' })
  })

  // --- the review

  async function submitReview(): Promise<boolean> {
    const problem = reviewProblem(form.value.content, pictures)
    if (problem) toast({ title: problem })
    const { orderItemId } = ids
    // A missing item id was already reported when the page loaded, so this ends without a second
    // message.
    if (problem || !orderItemId) return false
    const images = pictures.objectKeys.value
    const { content, ...rest } = form.value
    const body = { orderItemId, ...rest, content: content.trim(), ...(images.length && { images }) }
    const scores = [form.value.scoreQuality, form.value.scoreLogistics, form.value.scoreService]
    return sendReview({
      orderItemId,
      body,
      send: () => createReview(body),
      isThere: () => true,
      // The one score that comes back has to lie between the lowest and highest sent: after 5, 3
      // and 4, a 3.7 matches and a 2.9 doesn't.
      holds: (review) =>
        review.content === body.content &&
        review.isAnonymous === body.anonymous &&
        review.images.length === images.length &&
        review.score >= Math.min(...scores) && // the server tells one for all three
        review.score <= Math.max(...scores),
    })
  }

  return {
    form,
    pictures,
    loading,
    hasFailed: computed(() => failure.value !== undefined),
    fetchProduct,
    product,
    shopName: computed(() => order.value?.shopName || order.value?.supplierName || '店铺'),
    submitting,
    isBusy,
    setScore(name: ScoreName, value: number): void {
      // Keeps scores whole and within 1 to 5: 4.6 becomes 5, and 0 becomes 1.
      form.value[name] = Math.min(5, Math.max(1, Math.round(value)))
    },
    submitReview,
  }
}
