/*
 * Checks the request for a page of product reviews when the tag is empty: the body expected has a
 * count but no tag.
 */
import { test } from 'vitest'
import { useBackend } from '@/base/request/testing'
import { fetchProductReviewPage } from './reviews'

const { expectRequest } = useBackend()

test('without a tag all reviews are asked for', () =>
  expectRequest(
    () => fetchProductReviewPage({ pageNum: 1, pageSize: 10, spuId: '9', tagType: '' }),
    'apis/order/buyer/reviews/product/page',
    { pageNum: 1, pageSize: 10, count: true, spuId: '9' },
  ))
