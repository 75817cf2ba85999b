/*
 * Runs the category page and the search against a fake backend whose product answers are held
 * back, so that each test decides the order in which they arrive. slowServer queues one release
 * function per request, and the tests wait for that queue to grow before they let an answer go.
 * Each answer holds a single row whose id is the city asked for, so the list itself shows which
 * request won.
 */
import { expect, test, vi } from 'vitest'
import { useBackend } from '@/base/request/testing'
import { inPage } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { useEnablementPage } from './useEnablementPage'
import { useEnablementSearch } from './useEnablementSearch'

const { backend, countOf } = useBackend()

function moveTo(city: string): void {
  const person = {
    addressId: '1',
    receiverName: '',
    receiverPhone: '',
    houseNumber: '',
    label: '',
    isDefault: 0 as const,
  }
  const place = { province: '省', city, district: '区', detailAddress: '路', lng: 120, lat: 30 }
  useUserStore().setCurrentAddress({ ...person, ...place })
}
/** Services of the asked place; answers when the test says so. */
function slowServer() {
  const waiting: (() => void)[] = []
  backend.answers.page = async ({ data }) => {
    await new Promise<void>((answer) => waiting.push(answer))
    return { list: [{ id: (data as { city: string }).city }], hasMore: false }
  }
  return waiting
}
const ids = ({ list }: { list: { value: { id: unknown }[] } }) => list.value.map(({ id }) => id)

test('a buyer who changes his place and changes it back sees the services of where he is', async () => {
  const waiting = slowServer()
  backend.answers.tree = () => ({ categories: [{ id: '1', children: [{ id: 10000, categoryName: '服务' }] }] })
  moveTo('杭州')
  const { result: page } = inPage(() => useEnablementPage())
  await vi.waitFor(() => expect(waiting.length).toBe(1))
  waiting[0]?.()
  await vi.waitFor(() => expect(ids(page.products)).toEqual(['杭州']))
  moveTo('上海')
  await vi.waitFor(() => expect(waiting.length).toBe(2))
  moveTo('杭州')
  await vi.waitFor(() => expect(waiting.length).toBe(3))
  // The newest request is answered first and the one for 上海 after it: the late answer must not
  // replace the row of 杭州.
  waiting[2]?.()
  waiting[1]?.()
  await vi.waitFor(() => expect(page.products.loading.value).toBe(false))
  expect(ids(page.products)).toEqual(['杭州'])
})

test('the same words are sent once while they are searched for; cleared ones ask for nothing more', async () => {
  const waiting = slowServer()
  moveTo('杭州')
  const { result: page } = inPage(() => useEnablementSearch())
  void page.search(' 课 ')
  // Both texts trim to 课, so this call returns early while the first is still loading.
  void page.search('课')
  await vi.waitFor(() => expect(waiting.length).toBe(1))
  void page.clear()
  waiting[0]?.()
  // One turn of the event loop lets the released answer run through, so that the empty list shows
  // it was dropped.
  await new Promise((resolve) => setTimeout(resolve))
  expect([countOf('page'), ids(page.products), page.hasSubmittedSearch.value]).toEqual([1, [], false])
})
