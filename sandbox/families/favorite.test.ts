/*
 * Follows one buyer through adding and removing a favourite product and a followed shop, reading
 * the result back from the product, shop and favourites routes.
 */
import { expect, it } from 'vitest'
import { useSandbox } from '../testing'

const { call, logIn, named } = useSandbox()
const favorites = 'apis/user/buyer/favorites'

it("keeps each buyer's favourites and counts the followers", async () => {
  const token = await logIn('13800138001')
  const [spuId, shopId] = [named('spu.single'), named('shop.old')]
  const change = (path: string, body: object) => call(`${favorites}/${path}`, { token, body })
  const fans = async () => (await call(`apis/supplier/buyer/shop/getById?shopId=${shopId}`)).data.fanCount
  const state = async () => [
    (await call(`apis/product/V1.0.0/buyer/products/getDetail?id=${spuId}`, { token })).data.isFavorite,
    (await call(`${favorites}/isFollowedShop?shopId=${shopId}`, { token })).data,
    (await call(`${favorites}/products/page`, { token })).data.total,
  ]
  const before = await fans()
  await change('favoriteProduct', { spuId })
  // Sent twice on purpose: the list's total must still be 1.
  await change('favoriteProduct', { spuId })
  await change('followShop', { shopId })
  expect([await state(), await fans()]).toEqual([[1, 1, 1], before + 1])
  await change('unfavoriteProduct', { spuId })
  await change('unfollowShop', { shopId })
  // The fan count is compared with its value at the start, so the test doesn't depend on how many
  // fans the seed gives.
  expect([await state(), await fans()]).toEqual([[0, 0, 0], before])
})
