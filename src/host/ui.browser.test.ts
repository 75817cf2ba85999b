/*
 * Drives the real dialogs and notices in a browser, calling the functions of `ui` and reading the
 * answers from their promises. `shown` reads the visible text and `tap` presses a button by its
 * label, waiting for the dialog to load. The tests share one document, so a dialog left open by
 * one would be in the way of the next.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { pressLayerBack } from './layers'
import { actionSheet, loading, modal, pickDate, pickOne, toast } from './ui'

const shown = () => document.body.innerText

/** Taps a button of the dialog that shows `text`, as soon as it is there. */
const tap = (text: string, name: string) =>
  vi.waitFor(() => {
    // Looked up by its text, because a dialog on its way out can still be in the document beside
    // the new one.
    const dialog = [...document.querySelectorAll<HTMLElement>('[role=dialog]')].find((d) => d.innerText.includes(text))
    const button = [...(dialog?.querySelectorAll('button') ?? [])].find((b) => b.innerText === name)
    // The throw makes `vi.waitFor` try again; the message is seen only when time runs out.
    if (!button) throw new Error(`${text}: no button ${name}`)
    button.click()
  })

afterEach(() => vi.useRealTimers())

test('the newest toast replaces the one before and stays its own time', async () => {
  // Only these two are faked; promises and animation frames go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  toast({ title: '网络错误' })
  vi.advanceTimersByTime(1400)
  toast({ title: '库存不足', icon: 'success', duration: 2000 })
  // The first toast's 1500 ms would have ended 100 ms into this step. The second has used 1900 of
  // its 2000 ms, so it must still be there.
  vi.advanceTimersByTime(1900)
  // The fake timer with 100 ms left no longer fires, so the toast stays for the checks.
  vi.useRealTimers()
  await expect.poll(shown).toContain('库存不足')
  expect(shown()).not.toContain('网络错误')
})

test('overlapping loading indicators each need their own hide, and a toast touches none', async () => {
  const hideFirst = loading('加载中', { mask: true })
  const hideSecond = loading('提交中')
  toast({ title: '已保存', duration: 0 })
  hideSecond()
  // A repeated hide must not count against the first indicator, which is still wanted.
  hideSecond()
  await expect.poll(shown).toContain('加载中')
  // The topmost element that takes touches in the corner. It belongs to the notices only while a
  // mask is up.
  const blocks = () => document.elementFromPoint(10, 10)?.className.includes('notices')
  expect(blocks()).toBe(true)
  hideFirst()
  await expect.poll(shown).not.toContain('加载中')
  expect(blocks()).toBe(false)
})

test('modals queue in call order and each gets its own answer', async () => {
  // All four are asked before any is answered, so the queue alone decides when each appears.
  const answers = [
    modal({ title: '删除地址' }),
    modal({ title: '改名', content: '一号店', editable: true }),
    modal({ title: '提示', showCancel: false, confirmText: '我知道了' }),
    modal({ title: '退出登录' }),
  ]
  await tap('删除地址', '取消')
  expect(await answers[0]).toEqual({ confirm: false, cancel: true })

  await expect.poll(shown).toContain('改名')
  expect(shown()).not.toContain('我知道了')
  const field = document.querySelector('input')
  expect(field?.value).toBe('一号店')
  if (field) field.value = '二号店'
  field?.dispatchEvent(new CompositionEvent('compositionstart')) // many keyboards keep the last word open
  // Vue's `v-model` passes over input while a composition is open, yet the answer must hold the
  // new text.
  field?.dispatchEvent(new Event('input'))
  await tap('改名', '确定')
  expect(await answers[1]).toEqual({ confirm: true, cancel: false, content: '二号店' })

  await expect.poll(shown).toContain('提示')
  expect(pressLayerBack()).toBe(true) // takes the press, but stays: there is nothing to cancel
  await tap('提示', '我知道了')
  expect(await answers[2]).toEqual({ confirm: true, cancel: false })

  await expect.poll(shown).toContain('退出登录')
  pressLayerBack()
  // Back leaves both flags false, unlike the cancel button, which sets `cancel` in the first
  // answer.
  expect(await answers[3]).toEqual({ confirm: false, cancel: false })
  expect(pressLayerBack()).toBe(false)
})

// Each row gives the question, the wheel item tapped and the answer. 31 March turned to April
// becomes the 30th; 31 December 2025 turned to 2026 would pass the end, so it stops at 5 March.
test.each([
  [{ value: '2026-03-31' }, '4月', '2026-04-30'],
  [{ value: '2024-02-29' }, '2023年', '2023-02-28'],
  [{ value: '2025-12-31', end: '2026-03-05' }, '2026年', '2026-03-05'],
  [{ value: '2026-01-31', start: '2025-06-10' }, '2025年', '2025-06-10'],
  [{ value: '2025-12', end: '2026-03', mode: 'month' as const }, '2026年', '2026-03'],
])('wheels turned to where the day is missing stop at the nearest one: %o, %s', async (asked, turned, answer) => {
  // The dialog of the row before may still be closing, and its wheels would be found first.
  await vi.waitUntil(() => !document.querySelector('[role=dialog]'))
  const picked = pickDate({ title: '日期', ...asked })
  const option = await vi.waitUntil(() =>
    [...document.querySelectorAll<HTMLElement>('.van-picker-column__item')].find((one) => one.innerText === turned),
  )
  option.click()
  await tap('日期', '确定')
  expect(await picked).toBe(answer)
})

test('sheets answer with the choice, and say when there was none', async () => {
  const source = actionSheet({ items: ['拍照', '相册'] })
  // A second sheet asked for while the first is open is turned away at once, and the first still
  // gets its answer.
  const secondTap = actionSheet({ items: ['拍照', '相册'] })
  await expect(secondTap).rejects.toMatchObject({ errMsg: expect.stringContaining('cancel') })
  await tap('拍照', '相册')
  expect(await source).toEqual({ index: 1 })

  const dismissed = actionSheet({ items: ['查看大图'] })
  await tap('查看大图', '取消')
  await expect(dismissed).rejects.toMatchObject({ errMsg: expect.stringContaining('cancel') })

  const day = pickDate({ value: '2024-02-29' })
  await tap('选择日期', '确定')
  expect(await day).toBe('2024-02-29')

  // The value lies after `end`, so the wheels start at `end` and confirming gives 2026-03.
  const month = pickDate({ value: '2030-01', mode: 'month', end: '2026-03' })
  await tap('选择月份', '确定')
  expect(await month).toBe('2026-03')

  const reason = pickOne({ items: ['不想要了', '地址填错了'], index: 1 })
  await tap('请选择', '确定')
  expect(await reason).toBe(1)

  // Dismissing a picker resolves to undefined, where a dismissed action sheet rejects.
  const none = pickOne({ items: ['其他原因'] })
  await expect.poll(shown).toContain('其他原因')
  pressLayerBack()
  expect(await none).toBeUndefined()
})
