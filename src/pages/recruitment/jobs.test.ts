/*
 * Checks how raw rows become jobs that can be shown: the two states are joined into one with its
 * permitted actions, and missing or oddly typed values get a readable substitute. Everything goes
 * through `normalizeRecruitmentJob`, alone or by way of `toJobPage`.
 */
import { expect, test } from 'vitest'
import { jobActionLabel, jobOwnerActions, normalizeRecruitmentJob, toJobPage } from './jobs'

// 2/1 is a pair that no state describes, and null/null is no pair at all; both allow the owner
// nothing.
test.each([
  [0, 0, 'pending', ['delete']],
  [1, 0, 'offline', ['publish', 'edit', 'delete']],
  [2, 0, 'rejected', ['edit', 'delete']],
  [2, 1, 'unknown', []],
  [null, null, 'unknown', []],
])('a job %s/%s is %s', (auditStatus, publishStatus, status, actions) => {
  const job = normalizeRecruitmentJob({ auditStatus, publishStatus })
  expect([job.displayStatus, jobOwnerActions(job)]).toEqual([status, actions])
})

test('a job shows what it has', () => {
  expect(
    normalizeRecruitmentJob({ salaryMin: '18.50', salaryMax: 25, publishedTime: '20240305T080000', jobType: '2' }),
  ).toMatchObject({
    salaryText: '18.5-25元',
    publishedDateText: '2024-03-05',
    jobTypeText: '兼职',
    salaryTypeText: '未知结算',
  })
  // An empty salary counts as none, not as 0, so the text is "--" and not "0-5元".
  expect(normalizeRecruitmentJob({ salaryMin: '', salaryMax: 5 })).toMatchObject({
    salaryText: '--',
    publishedDateText: '--',
  })
  expect([jobActionLabel('edit', 'rejected'), jobActionLabel('edit', 'offline')]).toEqual(['修改信息', '编辑'])
})

test('an empty row and null fields cost a page of jobs nothing else', () => {
  const empty = {
    id: 7,
    userId: 9,
    jobTitle: null,
    salaryMin: null,
    salaryMax: 5,
    companyName: null,
    publishedTime: null,
  }
  // The null row is dropped and counted in `leftOut`, while the row with null fields stays, its
  // ids turned into text.
  const { list, leftOut } = toJobPage({ list: [empty, null], total: 2 })
  expect([list.length, leftOut]).toEqual([1, 1])
  expect(list[0]).toMatchObject({ id: '7', userId: '9', jobTitle: '', salaryText: '--', companyName: '' })
})
