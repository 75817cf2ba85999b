/*
 * Checks when the book list page asks the server again: known books are shown without a new
 * request, but a creation that got no answer makes the next show fetch the list.
 */
import { expect, test, vi } from 'vitest'
import { inPage } from '@/host/testing'
import { personal, settle, team, useLedgerBackend } from '../ledger/testing'
import { getLedger } from '../ledger/useLedger'
import { useBookList } from './useBookList'
import { useCreateTeamBook } from './useCreateTeamBook'

const { backend, count } = useLedgerBackend({ pages: { back: async () => {} } })

test('the known books will do, until the buyer is told to look whether a new one is there', async () => {
  backend.books = [personal]
  await getLedger().initialize()
  const { result, emit } = inPage(useBookList)
  emit('show')
  await settle()
  // One request in total, for `initialize` and the first show together.
  expect(count('book/list')).toBe(1)

  const { form, create } = inPage(useCreateTeamBook).result
  form.value.name = '甲店'
  // With both paths unanswered, the creation can't be confirmed by looking it up either, so the
  // buyer is told to look himself.
  backend.answers['book/add'] = backend.answers['book/list'] = () => 'lost'
  void create()
  await vi.runAllTimersAsync()
  delete backend.answers['book/list']
  backend.books = [personal, { ...team, bookName: '甲店' }]
  emit('show')
  await settle()
  expect([backend.toasts, result.books.value.length]).toEqual([['没有收到结果，请检查网络后查看'], 2])
})
