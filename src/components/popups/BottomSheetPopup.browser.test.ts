/*
 * Checks that closing a sheet can be taken back until its last moment, and that it is otherwise
 * reported once and empties the sheet.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { h, nextTick, ref } from 'vue'
import { drawn } from '@/host/testing'
import BottomSheetPopup from './BottomSheetPopup.vue'

it('a sheet that is opened again while it closes stays', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const visible = ref(true)
  const closed = vi.fn()
  const { frame, remove } = drawn(() =>
    h(BottomSheetPopup, { visible: visible.value, onAfterClose: closed }, { default: () => h('p', 'content') }),
  )
  onTestFinished(remove)
  const show = async (now: boolean, wait: number) => {
    visible.value = now
    await nextTick()
    vi.advanceTimersByTime(wait)
    await nextTick()
  }
  // One millisecond short of the 320 after which the closing is expected to be over.
  await show(false, 319)
  // Long enough for a timer left over from the broken-off closing to fire and be noticed.
  await show(true, 1000)
  expect(closed).not.toHaveBeenCalled()
  expect(frame.textContent).toBe('content')
  await show(false, 320)
  expect(closed).toHaveBeenCalledOnce()
  expect(frame.textContent).toBe('')
})
