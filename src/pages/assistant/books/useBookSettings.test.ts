/*
 * Runs the book settings page against a simulated ledger backend and checks what happens when
 * answers come late, get lost or are refused. The tests set `backend.answers` by request path,
 * open the page through `openSettings` and compare what was sent with what the page and the ledger
 * then hold. They cover members' rights, simultaneous edits of one book, leaving or dissolving a
 * team, and the order and wording of members. `backs` and `titles` are shared between the tests.
 */
import { expect, test, vi } from 'vitest'
import { uploadApi } from '@/base/media/upload'
import { inPage } from '@/host/testing'
import { readMember, type LedgerBook, type LedgerMember, type LedgerPermission } from '../ledger/ledgerRecords'
import { personal, settle, team, useLedgerBackend } from '../ledger/testing'
import { getLedger } from '../ledger/useLedger'
import { describeMemberPermissions, inMemberOrder } from '../members/memberTexts'
import { useBookSettings } from './useBookSettings'

let backs = 0
/**
 * Each dialog adds its title here. `openSettings` resets only `backs`, so a test that compares
 * titles has to empty this list itself.
 */
let titles: (string | undefined)[] = []
/**
 * Each dialog is confirmed at once, so the tests go through the confirmation without a step of
 * their own.
 */
const { backend, count, hold } = useLedgerBackend({
  pages: { back: async () => void backs++ },
  ui: { modal: async ({ title }) => (titles.push(title), { confirm: true, cancel: false }), loading: () => () => {} },
  media: { chooseImages: async () => ({ files: [{ path: 'a.png', size: 1 }] }) },
})

const member = (id: string, more: object = {}) => readMember({ id, userId: id, bookId: '2', userName: id, ...more })

async function openSettings() {
  backs = 0
  // Only filled when the test hasn't set its own members beforehand, so such a test must do so
  // before calling `openSettings`.
  backend.answers['book-member/members'] ??= [member('7', { isAdmin: 1 }), member('8'), member('9')]
  backend.answers['permission/options'] = [
    { id: 'self', permissionType: 1 },
    { id: 'all', permissionType: 1 },
    { id: 'budget', permissionType: 2 },
    { id: 'look', permissionType: 2 },
  ]
  await getLedger().initialize()
  await getLedger().selectBook(team)
  const page = inPage(useBookSettings)
  await settle()
  return { ...page.result, page }
}

test("one member's rights, answered late, never become another's", async () => {
  const { team: people } = await openSettings()
  const [, first, second] = people.members.value as [LedgerMember, LedgerMember, LedgerMember]
  backend.answers['permission/list'] = ({ userId }: Record<string, string>) => [
    { permissionId: userId === '8' ? 'all' : 'self' },
  ]
  // The first member's rights are held back while the second member's are asked for and answered;
  // only then does the late answer arrive.
  const release = hold('permission/list')
  const late = people.openPermissions(first)
  await settle()
  backend.held.clear()
  await people.openPermissions(second)
  await release()
  await late
  people.choosePermission(people.permissionOptions.value[2] as LedgerPermission)
  await people.saveMemberPermissions()
  // 'self' is what the server lists for member 9, and 'budget' is the choice just made. An 'all'
  // here would have come from member 8's late answer.
  expect(backend.sent.find(([path]) => path === 'permission/save')?.[1]).toEqual({
    bookId: '2',
    userId: '9',
    permissionIds: ['self', 'budget'],
  })
})

test("a changed right gives back none that another admin's phone has taken away meanwhile", async () => {
  const held = (...ids: string[]) => ids.map((id) => ({ id }))
  backend.answers['book-member/members'] = [
    member('7', { isAdmin: 1 }),
    member('8', { permissions: held('all', 'look') }),
  ]
  const { team: people } = await openSettings()
  const [, colleague] = people.members.value as [LedgerMember, LedgerMember]
  const [, all, budget] = people.permissionOptions.value as [LedgerPermission, LedgerPermission, LedgerPermission]
  await people.openPermissions(colleague)
  people.choosePermission(budget)
  // The current rights can't be read, so nothing may be sent and the popup stays open for another
  // try.
  backend.answers['permission/list'] = 'lost'
  await people.saveMemberPermissions()
  expect([count('permission/save'), people.popupVisible.value]).toEqual([0, true])

  // Meanwhile the server's rights went from 'all' and 'look' to 'self' and 'look'. Saving must
  // change only the budget kind: 'look' gives way to 'budget', and 'self' stays although the popup
  // was opened with 'all'.
  let present = held('self', 'look')
  backend.answers['permission/list'] = () => present
  backend.answers['permission/save'] = ({ permissionIds }: { permissionIds: string[] }) =>
    void (present = held(...permissionIds))
  await people.saveMemberPermissions()
  expect([present, people.popupVisible.value]).toEqual([held('self', 'budget'), false])
  expect(people.members.value[1]?.permissions?.map(({ id }) => id)).toEqual(['self', 'budget'])

  // his own change, without an answer, is taken back by going back
  await people.openPermissions(people.members.value[1] as LedgerMember)
  people.choosePermission(all)
  // The server stores 'all', but both the save and the following read get no answer, so the page
  // can't know that it worked.
  backend.answers['permission/save'] = ({ permissionIds }: { permissionIds: string[] }) => {
    present = held(...permissionIds)
    backend.answers['permission/list'] = 'lost'
    return 'lost'
  }
  await people.saveMemberPermissions()
  backend.answers['permission/list'] = () => present
  // Choosing 'self' returns to what the member had when the popup opened. It must be sent all the
  // same, because the server now holds 'all'.
  people.choosePermission(people.permissionOptions.value[0] as LedgerPermission)
  await people.saveMemberPermissions()
  // The order counts in this comparison: the untouched right stands first and the newly chosen one
  // after it.
  expect(present).toEqual(held('budget', 'self'))
})

test('a new name and a new picture, saved at once, are both there', async () => {
  const { profile } = await openSettings()
  vi.spyOn(uploadApi, 'uploadBuyerImagesToQiniu').mockResolvedValue([
    { provider: 'qiniu', objectKey: 'k', url: 'https://cdn/k' },
  ])
  let saved = team
  backend.answers['book/getById'] = () => saved
  backend.answers['book/update'] = (body: LedgerBook) => void (saved = { ...saved, ...body })
  // The photo's update is held so that the name is saved while it is under way. Each update
  // carries the whole book, so a name sent with the earlier photo would undo the new one.
  const release = hold('book/update')
  const picturing = profile.changePicture('storefrontPhoto')
  await settle()
  profile.editName()
  profile.editedName.value = ' 新名字 '
  const naming = profile.saveBookName()
  await settle()
  await release()
  await Promise.all([picturing, naming])
  const both = { bookName: '新名字', storefrontPhoto: 'https://cdn/k' }
  expect([saved, getLedger().books.currentBook.value]).toMatchObject([both, both])
})

test('who leaves a team has left it, whatever the lists say', async () => {
  backend.answers['book-member/members'] = [member('7'), member('8', { isAdmin: 1 })]
  const { dissolveOrLeaveBook, manageable, ownPermission } = await openSettings()
  getLedger().books.keepBook({ ...team, isAdmin: false })
  expect([manageable.value, ownPermission(1)]).toEqual([false, '无权限'])
  // The server carries out the leaving but its answer is lost; the page has to find out from the
  // list that the team is gone.
  backend.answers['book-member/leave'] = () => {
    backend.books = [personal]
    return 'lost'
  }
  const leaving = dissolveOrLeaveBook()
  await leaving
  await vi.runAllTimersAsync()
  expect([getLedger().books.currentBook.value, getLedger().books.books.value, backs]).toEqual([personal, [personal], 1])
})

// Leaving ends silently because the wish is fulfilled anyway. Dissolving also reports the refusal,
// hence the second dialog title.
test.each([
  ['leaves', false, ['退出团队账本']],
  ['dissolves', true, ['解散团队账本', '解散失败']],
])('whoever %s a team that has ended before is led to no other team', async (_, isAdmin, told) => {
  backend.answers['book-member/members'] = [member('7', { isAdmin })]
  const { dissolveOrLeaveBook } = await openSettings()
  // Another team of the buyer's is next in the list. The page must close once instead of going on
  // with that one.
  const own = { ...team, id: '3' }
  backend.answers['book-member/leave'] = backend.answers['book/dissolve'] = () => {
    backend.books = [own]
    return new Error('账本不存在或已无权访问')
  }
  titles = []
  await dissolveOrLeaveBook()
  await settle()
  expect([getLedger().books.books.value, backs, titles]).toEqual([[own], 1, told])
})

test('who stays after all, and has been put out of the team meanwhile, sees the next book', async () => {
  const { dissolveOrLeaveBook, isSettled, isTeam } = await openSettings()
  backend.answers['book/dissolve'] = () => {
    // The current book changes while the ending is still in progress, and the backend's list still
    // contains the team, so the refusal counts as a real failure.
    getLedger().books.dropBook(team.id)
    return new Error('操作太频繁')
  }
  await dissolveOrLeaveBook()
  await settle()
  // Settled again, now for a book that is no team: staying has to load the settings of the book
  // that took its place.
  expect([isTeam.value, isSettled.value]).toEqual([false, true])
})

test('members stand and read as they should', () => {
  const list = [member('a'), member('B', { isAdmin: 1 }), member('7'), member('C', { isAdmin: true })]
  // Admins come first, whether marked by 1 or `true`, and the others follow with '7' before 'a'.
  expect(inMemberOrder(list).map(({ id }) => id)).toEqual(['B', 'C', '7', 'a'])
  const granted = [
    { id: '1', permissionCode: 'LEDGER_BILL_VIEW_SUMMARY', permissionType: 1 },
    { id: '2', permissionCode: 'LEDGER_BUDGET_VIEW', permissionType: 2 },
  ]
  // An empty list of rights reads as no rights. Where there is no list at all, the bill text comes
  // from `visibilityScope` and the budget text stays general.
  expect(
    [{ permissions: granted }, { permissions: [] }, { visibilityScope: 1 }].map((one) =>
      describeMemberPermissions(member('a', one)),
    ),
  ).toEqual([
    '成员：账单团队汇总、月度预算查看',
    '成员：账单无权限、月度预算无权限',
    '成员：账单仅自己可见、月度预算按权限',
  ])
})
