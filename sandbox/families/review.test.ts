/*
 * Follows one review through its life: written once, refused the second time, extended, listed
 * with the product and to its writer, then hidden by a refusing audit. The steps build on each
 * other, and the product's total is compared with its value at the start, so seeded reviews don't
 * matter.
 */
import { expect, it } from 'vitest'
import { useSandbox } from '../testing'
import { part } from './order'

const { call, control, logIn, named } = useSandbox()
const reviews = 'apis/order/buyer/reviews'

it('takes one review and one later word for what was received, and shows them with the product', async () => {
  const token = await logIn()
  const [item] = part(named('order.reviews.part'))?.items ?? []
  const { id: orderItemId, spuId } = item ?? {}
  const summary = async () => (await call(`${reviews}/product/summary?spuId=${spuId}`)).data
  const { total } = await summary()
  const scores = { scoreQuality: 5, scoreLogistics: 4, scoreService: 5 }
  const body = { orderItemId, ...scores, content: '口感软糯，回弹好', images: ['a.png'], anonymous: true }
  const send = () => call(`${reviews}/create`, { token, body })

  expect(await send()).toMatchObject({ code: '0' })
  expect(await send()).toMatchObject({ code: '500', message: '该商品已评价' })
  await call(`${reviews}/createAdditional`, { token, body: { orderItemId, additionalContent: '再来一次' } })
  expect((await summary()).total).toBe(total + 1)

  const first = { spuId, tagType: 'ADDITIONAL', pageNum: 1, pageSize: 1 }
  const [shown] = (await call(`${reviews}/product/page`, { body: first })).data.list
  // The scores 5, 4 and 5 average 4.67, which is stored as 5.
  expect(shown).toMatchObject({ score: 5, isAnonymous: 1, buyerName: '匿名买家', additionalContent: '再来一次' })
  // The writer's list also tells that no further word is possible.
  const [own] = (await call(`${reviews}/subOrder?subOrderId=${named('order.reviews.part')}`, { token })).data
  expect(own).toMatchObject({ orderItemId, canAdditionalReview: 0, auditStatus: 1 })

  // The total falls back because only passed reviews are counted.
  control('review.step', { id: shown.id, step: 'refuse' })
  expect((await summary()).total).toBe(total)
})
