import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { onAppHide, onAppShow, reportVisible, whileDialog } from './appLife'

const heard: string[] = []
onAppHide(() => heard.push('hide'))
onAppShow(() => heard.push('show'))

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a dialog of the system does not hide the app, unless the buyer leaves from there', async () => {
  /** The phone's screen, as the app and its document see it. */
  const report = (visible: boolean) => {
    vi.stubGlobal('document', { hidden: !visible })
    reportVisible(visible)
  }
  await whileDialog(async () => report(false))
  report(true) // some phones return from the camera only after its answer
  vi.runAllTimers()
  expect(heard).toEqual([])

  await whileDialog(async () => report(false))
  vi.runAllTimers()
  report(true)
  expect(heard).toEqual(['hide', 'show'])
})
