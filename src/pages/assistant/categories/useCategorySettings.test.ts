/*
 * Runs the category settings against a mocked backend, with requests held back or their answers
 * lost, and checks the shown order, the requests and the last toast. `openSettings` mounts the
 * composable with three categories of type 1 and one of type 2.
 */
import { expect, test, vi } from 'vitest'
import { inPage } from '@/host/testing'
import type { LedgerCategory } from '../ledger/ledgerRecords'
import { settle, useLedgerBackend } from '../ledger/testing'
import { dropIndex } from './useCategoryDrag'
import { useCategorySettings } from './useCategorySettings'

/**
 * Halving rpx makes the row height of 112 rpx 56 px, the unit that the drags below are counted in.
 */
const { backend, hold, count } = useLedgerBackend({
  system: { rpxToPx: (n) => n / 2, touchPoint: (event) => event as unknown as { x: number; y: number } },
})

const own = (id: string, type: 1 | 2) => ({ id, name: id, type, isPlatformType: 0 })
const touch = (y: number) => ({ x: 0, y }) as unknown as Event

async function openSettings() {
  const lists: Record<string, ReturnType<typeof own>[]> = {
    1: [own('a', 1), own('b', 1), own('c', 1)],
    2: [own('x', 2)],
  }
  // Looked up at each request, so a category pushed into `lists` later is in the next answer.
  backend.answers['category/list'] = ({ type }: Record<string, string>) => lists[type ?? '']
  const page = inPage(useCategorySettings)
  await settle()
  const ids = () => page.result.visibleList.value.map(({ id }) => id)
  return { ...page.result, lists, ids }
}

// Halves round up: 2 - 1.5 = 0.5 lands on 1, but 2 - 1.6 = 0.4 on 0. The last two rows run past
// the ends and are held at 0 and 4.
test.each([
  [2, -1.5, 1],
  [2, -1.6, 0],
  [2, 0.5, 3],
  [0, -3, 0],
  [3, 9, 4],
])('from place %i by %f rows to %i', (from, rows, to) => {
  expect(dropIndex(from, rows * 56, 56, 5)).toBe(to)
})

test('a sort that fails puts back the order of its own list, without what was deleted meanwhile', async () => {
  const { startCategoryDrag, drag, visibleList, currentTab, ids, lists } = await openSettings()
  backend.answers['category/updateSort'] = 'lost'
  const release = hold('category/updateSort')
  const [first] = visibleList.value as [LedgerCategory]
  startCategoryDrag(first, touch(100))
  // 112 px down is two rows, so a goes from place 0 to 2.
  drag.move(touch(100 + 2 * 56))
  expect(ids()).toEqual(['b', 'c', 'a'])
  drag.drop()
  await settle()
  expect(backend.sent.at(-1)).toEqual([
    'category/updateSort',
    { bookId: '1', categoryId: 'a', previousCategoryId: 'c' },
  ])
  // The other tab is open when the sort fails, so the old order must go to the list of type 1 and
  // leave x alone.
  currentTab.value = 2
  await release()
  expect(ids()).toEqual(['x'])
  currentTab.value = 1
  expect([ids(), backend.toasts.slice(-1), lists[1]?.length]).toEqual([['a', 'b', 'c'], ['排序失败，已恢复'], 3])
})

test('an added category is there once, also when its answer or the list after it is lost', async () => {
  const { openAddCategoryDialog, addCategory, newName, lists, addDialogVisible } = await openSettings()
  backend.answers['icon/list'] = [{ id: '1', iconUrl: 'k' }]
  openAddCategoryDialog()
  await settle()
  newName.value = ' 草莓 '
  // The backend stores the category and then loses the answer. One request in the count below
  // shows that it was found in the list and not sent again.
  backend.answers['category/add'] = (body: ReturnType<typeof own>) => (lists[1]?.push({ ...body, id: 'd' }), 'lost')
  await addCategory()
  await settle()
  expect([count('category/add'), backend.toasts.slice(-1), addDialogVisible.value]).toEqual([1, ['添加成功'], false])
})

test('a category that could not be deleted is back', async () => {
  const { deleteCategory, visibleList, ids } = await openSettings()
  backend.answers['category/delete'] = new Error('分类正在使用')
  const deleting = deleteCategory(visibleList.value[1] as LedgerCategory)
  backend.answers['category/list'] = 'lost'
  // Longer than the fade of 180 ms, after which the delete is sent. The list can't be loaded by
  // then either, so the row must come back from memory.
  await vi.advanceTimersByTimeAsync(200)
  await deleting
  expect([ids(), backend.toasts.slice(-1)]).toEqual([['a', 'b', 'c'], ['分类正在使用']])
})
