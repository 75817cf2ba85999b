/*
 * Drives the buyer's own list through a fake backend and a fake action sheet. The first test
 * changes and then deletes a row deep in the list and checks what stays on screen; the second
 * closes the page under a filter and opens it again.
 */
import { expect, test } from 'vitest'
import { useBackend } from '@/base/request/testing'
import { inPage, replaceHost } from '@/host/testing'
import { normalizeMarketPost } from '../market'
import { useMarketMyPosts } from './useMarketMyPosts'

const { backend, countOf } = useBackend()

test('a changed post keeps its list on the screen; a deleted one leaves it at once, even when no new list comes', async () => {
  const posts = Array.from({ length: 25 }, (_, i) => ({ id: `${i}`, status: 2 }))
  backend.answers.mine = ({ data }) => {
    const { pageNum, pageSize } = data as { pageNum: number; pageSize: number }
    return { list: posts.slice((pageNum - 1) * pageSize, pageNum * pageSize), total: posts.length }
  }
  // An index into the sheet: for status 2 it holds 编辑, 取消发布, 删除, so 1 takes the post down and 2
  // deletes it.
  let choice = 1
  replaceHost({ ui: { actionSheet: async () => ({ index: choice }) } })
  const { result: page } = inPage(() => useMarketMyPosts())
  const { list, loadMore, error } = page.posts
  await page.pullDown()
  await loadMore()
  await loadMore()
  // Read anew at each use, because a renewed list may hold other objects; after the deletion index
  // 20 is the post with id 21.
  const row = () => list.value[20] ?? normalizeMarketPost({})

  const changing = page.openMyPostActions(row())
  backend.answers.status = () => void Object.assign(posts[20] ?? {}, { status: 4 })
  await changing
  expect([list.value.length, row().status, backend.toasts]).toEqual([25, 4, ['已取消发布']])

  Object.assign(posts[20] ?? {}, { status: 2 }) // on another phone
  backend.answers.status = () => new Error('已发布')
  await page.openMyPostActions(row())
  // After a failure the list is renewed without being awaited, so one timer turn lets the new rows
  // arrive.
  await new Promise((resolve) => setTimeout(resolve))
  expect([row().status, backend.toasts.slice(-1)]).toEqual([2, ['已发布']])

  choice = 2
  // With the list request failing too, only the local removal can bring 25 rows down to 24.
  backend.answers.mine = () => new Error('稍后再试')
  await page.openMyPostActions(row())
  expect([list.value.length, row().id, error.value, countOf('delete')]).toMatchObject([
    24,
    '21',
    { message: '稍后再试' },
    1,
  ])
})

test('the next visit does not begin with the rows of another filter', async () => {
  backend.answers.mine = () => ({ list: [{ id: '1', status: 4 }], total: 1 })
  const { result: page, close } = inPage(() => useMarketMyPosts())
  await page.switchStatus(4)
  expect(page.posts.list.value).toHaveLength(1)
  // Closing unloads the page, and that resets the list because the filter is not "all".
  close()
  expect(inPage(() => useMarketMyPosts()).result.posts.list.value).toEqual([])
})
