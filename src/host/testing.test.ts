/*
 * Takes one hook through load, show, hide and unload with `inPage` and compares everything it
 * recorded in a single list, so the order counts too. The 7 travels over the opener's channel, and
 * the 'show' sent after `close` must add nothing.
 */
import { expect, it } from 'vitest'
import { onPageHide, onPageLoad, onPageShow, onPageUnload, openerChannel } from './pages'
import { inPage } from './testing'

it('runs a hook through the life of a page', () => {
  const events: unknown[] = []
  const useHook = () => {
    const opener = openerChannel()
    onPageLoad((query) => events.push(query))
    onPageShow(() => events.push('show'))
    onPageHide(() => events.push('hide'))
    onPageUnload(() => opener?.emit('picked', 7))
    return 'result'
  }
  const page = inPage(useHook, { query: { name: '100%' }, events: { picked: (id) => events.push(id) } })
  page.emit('hide')
  page.close()
  page.emit('show')
  expect([page.result, ...events]).toEqual(['result', { name: '100%' }, 'show', 'hide', 7])
})
