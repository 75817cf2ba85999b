import { computed, ref, shallowRef } from 'vue'
import { quiet } from '@/base/request/request'
import { showNotice } from '@/base/request/showError'
import { useDraft } from '@/components/forms/useDraft'
import { log } from '@/host/log'
import { onPageLoad } from '@/host/pages'
import { toast } from '@/host/ui'
import { orderApi, type BuyerOrder } from '@/shared/order/orders'
import { toReviewOrderItem, type ReviewOrderItem } from '@/shared/review/reviewRules'
import { createReview } from '@/shared/review/reviews'
import { reviewProblem, useReviewPictures, useReviewSending } from './reviewForm'

type ScoreName = 'scoreQuality' | 'scoreLogistics' | 'scoreService'

/** Reviews one of the things that were bought with an order. */
export function useReviewSubmit() {
  const pictures = useReviewPictures()
  const { form, resumeDraft, endDraft } = useDraft(
    { content: '', scoreQuality: 5, scoreLogistics: 5, scoreService: 5, anonymous: false },
    { pictures: [pictures] },
  )
  const { submitting, sendReview } = useReviewSending('ReviewSubmit', '评价', '评价提交失败')

  // --- what it is about

  let ids = { orderId: '', subOrderId: '', orderItemId: '' }
  const order = shallowRef<BuyerOrder>()
  const product = shallowRef<ReviewOrderItem>()
  const loading = ref(false)
  const hasFailed = ref(false)

  async function fetchProduct(): Promise<void> {
    const { orderId, subOrderId, orderItemId } = ids
    if (!orderId || !orderItemId) return toast({ title: '评价商品信息缺失' })
    loading.value = true
    hasFailed.value = false
    try {
      order.value = await orderApi.getBuyerOrderDetail({ orderId, subOrderId }, quiet)
      const item = order.value.items.find(({ id }) => id === orderItemId)
      if (item) product.value = toReviewOrderItem(item)
      else showNotice('获取评价商品失败', '订单中未找到该商品')
    } catch (failure) {
      log('error', '[ReviewSubmit] 获取评价商品失败:', failure)
      hasFailed.value = true
    } finally {
      loading.value = false
    }
  }

  onPageLoad(({ orderId = '', subOrderId = '', orderItemId = '' }) => {
    ids = { orderId, subOrderId, orderItemId }
    resumeDraft(`review ${orderItemId}`)
    void fetchProduct()
  })

  // --- the review

  async function submitReview(): Promise<boolean> {
    if (submitting.value) return false
    const problem = reviewProblem(form.value.content, pictures)
    if (problem) toast({ title: problem })
    const { orderItemId } = ids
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
      holds: (review) =>
        review.content === body.content &&
        review.isAnonymous === body.anonymous &&
        review.images.length === images.length &&
        review.score >= Math.min(...scores) && // the server tells one for all three
        review.score <= Math.max(...scores),
      endDraft,
    })
  }

  return {
    form,
    pictures,
    loading,
    hasFailed,
    fetchProduct,
    product,
    shopName: computed(() => order.value?.shopName || order.value?.supplierName || '店铺'),
    submitting,
    setScore(name: ScoreName, value: number): void {
      form.value[name] = Math.min(5, Math.max(1, Math.round(value)))
    },
    submitReview,
  }
}
