/*
 * Tests joining a team by a typed code against a simulated backend. They cover a found team that
 * goes when the code changes, an answer that arrives too late, a join whose answer is lost, and
 * codes that lead to nothing joinable.
 */
import { expect, test, vi } from 'vitest'
import { inPage } from '@/host/testing'
import { personal, settle, team, useLedgerBackend } from '../ledger/testing'
import { getLedger } from '../ledger/useLedger'
import { useJoinTeamBook } from './useJoinTeamBook'

/**
 * The modal stub confirms at once and files its text among the toasts, so one list shows what the
 * buyer was told either way.
 */
const { backend, hold, count } = useLedgerBackend({
  pages: { back: async () => {} },
  ui: { modal: async ({ content = '' }) => (backend.toasts.push(content), { confirm: true, cancel: false }) },
})

async function openJoin() {
  backend.books = [personal]
  backend.answers['book/getByInviteCode'] = ({ inviteCode }: Record<string, string>) => ({
    ...team,
    id: `team ${inviteCode}`,
    status: 1,
  })
  await getLedger().initialize()
  return inPage(useJoinTeamBook).result
}

test('the team on show is joined, and a changed code hides it', async () => {
  const { typeCode, query, found, join } = await openJoin()
  typeCode(' A1 ')
  await query()
  expect(found.value?.book.id).toBe('team A1')
  typeCode('A12')
  expect(found.value).toBeUndefined()
  await join()
  expect(count('book-member/join')).toBe(0)

  // The answer for "A12" is held back until "B" has been typed; released then, it must not bring a
  // team back.
  const release = hold('book/getByInviteCode')
  const late = query()
  await settle()
  typeCode('B')
  await release()
  await late
  expect(found.value).toBeUndefined()
})

test('a joined team is the current book, whatever becomes of the list and of the answer', async () => {
  const { typeCode, query, join, joining } = await openJoin()
  typeCode('A')
  await query()
  const joined = { ...team, id: 'team A' }
  // The join takes effect in the backend, yet its answer is lost: the list has to show that it
  // worked.
  backend.answers['book-member/join'] = () => {
    backend.books = [personal, joined]
    return 'lost'
  }
  // Two taps in one moment must send a single join.
  await Promise.all([join(), join()])
  await vi.runAllTimersAsync()
  expect([getLedger().books.currentBook.value?.id, count('book-member/join')]).toEqual(['team A', 1])
  expect([backend.toasts.includes('加入成功'), joining.value]).toEqual([true, true]) // no more taps until it leaves
})

test.each([
  ['a personal book', { ...personal, status: 1 }],
  ['a closed team', { ...team, status: 0 }],
  ['nothing', null],
])('a code that leads to %s is refused', async (_, answer) => {
  const { typeCode, query, found, searched } = await openJoin()
  backend.answers['book/getByInviteCode'] = () => answer
  typeCode('A')
  await query()
  expect([found.value, searched.value, backend.toasts]).toEqual([undefined, true, ['邀请码无效或已过期']])
})
