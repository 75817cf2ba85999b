/*
 * Checks what the owner of a job is told when publishing, taking down or deleting goes wrong, and
 * that the detail page and his list keep up with the server. The backend's answers are replaced
 * step by step, and the `mine` answer serves as the truth: after a lost answer, the action counts
 * as done only if that list shows its effect. The later tests run the same actions through the
 * pages' composables.
 */
import { expect, test } from 'vitest'
import { clearSession } from '@/base/login/clearSession'
import { lost, useBackend } from '@/base/request/testing'
import { inPage } from '@/host/testing'
import { confirmJobAction } from './jobActions'
import { normalizeRecruitmentJob } from './jobs'
import { useRecruitmentJobDetail } from './list/useRecruitmentJobDetail'
import { useRecruitmentMine } from './mine/useRecruitmentMine'

const { backend } = useBackend()

test('an action whose answer was lost is looked for before the owner hears of a failure', async () => {
  // The server's only job; undefined once it is deleted, which empties the list.
  let job: { id: string; auditStatus: number; publishStatus: number } | undefined
  job = { id: '9', auditStatus: 1, publishStatus: 1 }
  backend.answers.mine = () => ({ list: job ? [job] : [] })
  const shown = normalizeRecruitmentJob(job)

  backend.answers.publish = lost
  // The list still shows the job as published, so the action really failed.
  await expect(confirmJobAction(shown, 'offline')).rejects.toThrow()
  backend.answers.publish = ({ data }) => {
    // Carries the change out before the answer is lost; the list then shows `publishStatus` 0, and
    // the owner reads of success.
    job = { ...shown, ...(data as object) } as typeof job
    return lost()
  }
  expect(await confirmJobAction(shown, 'offline')).toBe('已下架')
  backend.answers.delete = lost
  const { mine } = backend.answers
  // With the list failing too, nobody can tell whether the job is gone, so the deletion must not
  // be reported as done.
  backend.answers.mine = () => new Error('操作太频繁')
  await expect(confirmJobAction(shown, 'delete')).rejects.toThrow()
  backend.answers.mine = mine
  backend.answers.delete = () => {
    job = undefined
    return lost()
  }
  expect(await confirmJobAction(shown, 'delete')).toBe('已删除')
})

// A lost answer, with the job still published in the list, asks for another try. A refusal without
// any text is put down to a state that has changed meanwhile.
test.each([
  ['操作失败，请重试', lost],
  ['招聘状态已变化，请刷新后重试', () => new Error('')],
])('the owner reads "%s"', async (text, answer) => {
  const job = { id: '9', userId: '7', auditStatus: 1, publishStatus: 1 }
  Object.assign(backend.answers, { 'jobs-detail': () => job, mine: () => ({ list: [job] }), publish: answer })
  const { detail, performAction } = inPage(() => useRecruitmentJobDetail(), { query: { id: '9' } }).result
  await expect.poll(() => detail.value).toBeTruthy()
  await performAction('offline')
  expect(backend.toasts.slice(1)).toEqual([text])
})

// Even a definite "not there" must not last: once the session has changed, showing the page again
// has to repeat the request.
test('a job that was kept from a visitor is asked for again after his login', async () => {
  backend.answers['jobs-detail'] = () => new Error('招聘信息不存在或已删除')
  const { result: page, emit } = inPage(() => useRecruitmentJobDetail(), { query: { id: '9' } })
  await expect.poll(() => page.error.value).toBeTruthy()
  backend.answers['jobs-detail'] = () => ({ id: '9' })
  clearSession('server-expired')
  emit('show')
  await expect.poll(() => page.detail.value?.id).toBe('9')
})

test("a job whose deletion is answered after its page was left leaves the owner's list", async () => {
  const job = { id: '9', userId: '7', auditStatus: 1, publishStatus: 1 }
  let jobs = [job]
  // Holds the `resolve` of the pending deletion, so the test decides when the server answers.
  let answer = () => {}
  Object.assign(backend.answers, {
    'jobs-detail': () => job,
    mine: () => ({ list: jobs }),
    delete: () => new Promise<void>((resolve) => (answer = resolve)),
  })
  const { result: page, close } = inPage(() => useRecruitmentJobDetail(), { query: { id: '9' } })
  await expect.poll(() => page.detail.value).toBeTruthy()
  const deleting = page.performAction('delete')
  close()
  const { current } = inPage(() => useRecruitmentMine()).result
  // The list must have loaded with the job still in it; otherwise an empty list at the end would
  // prove nothing about the late answer.
  await expect.poll(() => current.value.list.value.length).toBe(1)
  jobs = []
  answer()
  await deleting
  await expect.poll(() => current.value.list.value.length).toBe(0)
})
