/*
 * Mounts the review card over a replaced host that answers every request with an error code until
 * the test flips a flag. The card must then show its heading and a retry prompt, and one click on
 * the retry button must bring both the summary and the reviews.
 */
import { expect, test } from 'vitest'
import { h } from 'vue'
import { drawn, memoryStorage, replaceHost } from '@/host/testing'
import ProductReviewCard from './ProductReviewCard.vue'

test('says nothing of a summary that failed, and asks for both again', async () => {
  // Read anew at each request, so changing it alters the next answers without replacing the host
  // again.
  let isDown = true
  const undo = replaceHost({
    storage: memoryStorage(),
    log: { log: () => {} },
    http: {
      async request({ url }) {
        const data = url.includes('summary') ? { total: 3, goodRate: 100 } : { list: [{ id: '1', content: '好用' }] }
        return {
          statusCode: 200,
          header: {},
          data: isDown ? { code: '500', message: '系统繁忙' } : { code: '0', data },
        }
      },
    },
  })
  const { frame, remove } = drawn(() => h(ProductReviewCard, { spuId: '7' }))
  await expect.poll(() => frame.innerText).toContain('点击重试')
  expect(frame.querySelector('h2')?.innerText.trim()).toBe('买家评价')

  isDown = false
  frame.querySelector<HTMLElement>('button.state')?.click()
  // Total and rate come from the summary, the last word from the list, so a match needs both
  // requests repeated.
  await expect.poll(() => frame.innerText).toMatch(/买家评价 3\s+好评率100%[^]+好用/)
  remove()
  undo()
})
