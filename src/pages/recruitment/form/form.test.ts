/*
 * Drives the recruitment form and its rules against a small fake server kept in memory. Each test
 * starts with fresh `jobs`, `sent` and `moves`; `openForm` loads the composable inside a page, the
 * test edits `page.form.value` and submits, and the expectations read what reached the server and
 * what the buyer saw. The flags `mishap` and `isDown` break the connection at chosen points, so
 * that retries can be checked for duplicates. Timers are fake, so whatever waits for one happens
 * only when a test advances the clock.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { emptyJob, findProblem, keepAmount, keepCount, partSalary, type JobInput } from './jobRules'
import { useRecruitmentForm } from './useRecruitmentForm'

/**
 * Passes every rule as it stands, so a test that changes one field sees the effect of that field
 * alone.
 */
const whole: JobInput = {
  ...emptyJob,
  jobTitle: '裱花师',
  salaryMin: '5000',
  salaryMax: '8000',
  workAddress: '杭州',
  jobDescription: '抹面',
  companyName: '麦香',
  contactName: '李麦',
  contactPhone: '13800138000',
}

// `undefined` means that the job may be sent. In the second row both title and phone are blank,
// and the title is reported because its rule comes first. "12." fails since a point needs a digit
// after it, while a highest salary equal to the lowest is allowed.
test.each<[Partial<JobInput>, string | undefined]>([
  [{}, undefined],
  [{ jobTitle: ' ', contactPhone: '' }, '请输入职位名称'],
  [{ salaryMin: '12.' }, '最低薪资最多保留两位小数'],
  [{ salaryMin: '1000000' }, '最低薪资不能超过999999元'],
  [{ salaryMax: '4999' }, '最高薪资不能低于最低薪资'],
  [{ salaryMax: '5000' }, undefined],
  [{ hireCount: '0' }, '招聘人数必须为 1~99 的整数'],
  [{ companyIntro: '好'.repeat(501) }, '公司简介不能超过 500 个字'],
  [{ contactPhone: '12800138000' }, '请输入正确的手机号'],
])('%j: %s', (change, message) => expect(findProblem({ ...whole, ...change })?.message).toBe(message))

// Surplus decimals are cut, not rounded: "12.345" becomes "12.34". Further points are dropped and
// their digits joined, and the whole is cut at nine characters.
test('an amount is kept readable while it is typed', () => {
  expect(['.5', '12.345', '1.2.3', '1234567890', '12元'].map(keepAmount)).toEqual([
    '0.5',
    '12.34',
    '1.23',
    '123456789',
    '12',
  ])
})

// Full-width digits and other point or range signs are brought to plain ones first. `shown` is the
// field while it is typed in, `pay` what both fields hold after `partSalary`. In the last row
// nothing follows the "-", so the highest salary stays at 9000.
test.each([
  ['200。5', '200.5', { salaryMin: '200.5', salaryMax: '9000' }],
  ['１２，０００', '12000', { salaryMin: '12000', salaryMax: '9000' }],
  ['8000-10000元', '8000-10000', { salaryMin: '8000', salaryMax: '10000' }],
  ['8000～', '8000-', { salaryMin: '8000', salaryMax: '9000' }],
])('pay typed as "%s" shows "%s" and counts as %o', (typed, shown, pay) => {
  const input = { ...whole, salaryMin: keepAmount(typed), salaryMax: '9000' }
  expect(input.salaryMin).toBe(shown)
  partSalary(input, 'salaryMin')
  expect(input).toMatchObject(pay)
})

// "120" is cut to "12", but a range keeps its "-", so that the 1~99 rule refuses it instead of a
// wrong count being sent.
test('a number of people begins with no 0', () => {
  expect(['0', '05', '120', '3人'].map(keepCount)).toEqual(['', '5', '12', '3'])
  for (const typed of ['3-5人', '10-20人']) {
    expect(findProblem({ ...whole, hireCount: keepCount(typed) })?.field).toBe('hireCount') // neither 35 nor 10
  }
})

const REFUSAL = '职位名称含有性别要求，请修改'
/**
 * The rows of the fake server, newest first; writes act on the first row, whatever id they name.
 */
let jobs: Record<string, unknown>[]
/**
 * Last path segments of the writes, in order. Reads return before they are recorded, and a refused
 * write is recorded too.
 */
let sent: string[]
/**
 * The server carries the write out, but its answer gets lost.
 */
let mishap: boolean
/** the buyer's own jobs can't be read */
let isDown: boolean
/**
 * Toasts, dialog texts and opened addresses in one list, so their order can be checked as well.
 */
let moves: string[]
let storage: ReturnType<typeof memoryStorage>
let undo = () => {}

beforeEach(() => {
  vi.useFakeTimers()
  jobs = []
  sent = []
  moves = []
  mishap = isDown = false
  storage = memoryStorage({ token: 'a.b', user_info: { userId: '7', userType: 1 } })
  undo = replaceHost({
    storage,
    log: { log: () => {} },
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    ui: {
      toast: ({ title }) => void moves.push(title),
      modal: async ({ content }) => (moves.push(content ?? ''), { confirm: true, cancel: false }),
    },
    pages: {
      replace: async ({ url }) => {
        moves.push(url)
        return { opened: true }
      },
    },
    http: {
      async request({ url, data }) {
        // The query string stays attached, which is why a deletion is recorded as "delete?id=1".
        const path = url.split('/').slice(-1)[0] ?? ''
        const ok = (answer: unknown) => ({ statusCode: 200, data: { code: '0', data: answer }, header: {} })
        if (path === 'jobs-detail') return ok(jobs.find(({ id }) => id === (data as { id: string }).id))
        if (path === 'mine' && isDown) throw { errMsg: 'timeout' }
        if (path === 'mine') return ok({ list: jobs, total: jobs.length })
        sent.push(path)
        // Read before the write changes the row: an update is judged by the state it finds, not by
        // the one it causes.
        const isInReview = jobs[0]?.auditStatus === 0
        if (path === 'add' && /女/.test((data as JobInput).jobTitle))
          return { statusCode: 200, data: { code: '500', message: REFUSAL }, header: {} }
        // Refused without a message, so the form can't tell the reason from the text and has to
        // look at the job itself.
        if (path === 'update' && isInReview) return { statusCode: 200, data: { code: '500' }, header: {} }
        if (path === 'add')
          jobs.unshift({ ...(data as object), id: `${sent.length}`, auditStatus: 0, publishStatus: 0 })
        else if (path.startsWith('delete')) jobs.shift()
        else Object.assign(jobs[0] ?? {}, data, { auditStatus: 0 })
        // Must come after the rows were changed; thrown earlier, it would mean a request that
        // never arrived.
        if (mishap) throw { errMsg: 'timeout' }
        return ok(null)
      },
    },
  })
  setActivePinia(createPinia())
})
afterEach(() => {
  undo()
  vi.useRealTimers()
})

async function openForm(query: Record<string, string> = {}) {
  const { result } = inPage(() => useRecruitmentForm(), { query })
  // Lets the promises of the first load settle; without it the form of an existing job would still
  // be empty when the test edits it.
  await vi.advanceTimersByTimeAsync(0)
  return result
}

test('a refused job stays in the form, with the reason', async () => {
  const page = await openForm()
  Object.assign(page.form.value, whole, { jobTitle: '招女裱花师' })
  await page.submit()
  expect([moves, page.submitting.value, page.form.value.jobTitle]).toEqual([[REFUSAL], false, '招女裱花师'])
})

// The add arrives and its answer is lost, but the list can be read and shows the job, so the
// submit counts as done. The second submit, not awaited, must send nothing. "0" is the stored form
// of `autoPublish: false`.
test('a job whose answer was lost goes out once, and its list tells what comes next', async () => {
  const page = await openForm()
  Object.assign(page.form.value, whole, { autoPublish: false })
  mishap = true
  await page.submit()
  void page.submit()
  await vi.advanceTimersByTimeAsync(100)
  expect([sent, moves]).toEqual([['add'], ['/pages/recruitment/mine']])
  expect(storage.content.get('recruitment_submit_result')).toBe('0')
})

// The first update puts the job into review, where a repeated one would be refused. `moves` is
// empty because no failure is shown and the clock isn't advanced to the point of leaving.
test('a change that has arrived is not sent into the review that it began', async () => {
  jobs = [{ ...whole, id: '9', userId: '7', auditStatus: 2, publishStatus: 0 }]
  const page = await openForm({ id: '9' })
  page.form.value.jobTitle = '高级裱花师'
  mishap = true
  await page.submit()
  expect([sent, moves]).toEqual([['update'], []])
})

// With the list down as well, the first submit can't learn its outcome and says so. The second
// finds the job already in review with the old salary, deletes it and adds the corrected one. The
// changed job first tries another update, which is refused; hence its extra "update".
test.each([
  ['a new job', {}, ['add', 'delete?id=1', 'add']],
  ['a changed one', { id: '9' }, ['update', 'update', 'delete?id=9', 'add']],
])('%s whose salary is corrected after a lost answer is in review once, as corrected', async (_, query, ways) => {
  if ('id' in query) jobs = [{ ...whole, id: '9', userId: '7', auditStatus: 2, publishStatus: 0 }]
  const page = await openForm(query)
  Object.assign(page.form.value, whole)
  mishap = isDown = true
  await page.submit()
  expect(moves).toEqual(['没有收到结果，请检查网络后查看'])
  mishap = isDown = false
  page.form.value.salaryMax = '9000'
  await page.submit()
  expect([sent, jobs.map(({ salaryMax }) => salaryMax), moves.length]).toEqual([ways, [9000], 1])
})

// Both forms are opened on the old record, and the server's row is replaced before each submit.
// The first changes only the title and so keeps the other phone's pay. The second changes
// `salaryMax`, which takes the lowest salary and the pay type of its own form along; the phone
// number still comes from the server.
test('a job keeps the pay and the phone number that another phone has saved since its form was opened', async () => {
  const opened = { ...whole, id: '9', userId: '7', auditStatus: 2, publishStatus: 0 }
  const elsewhere = { salaryMin: 200, salaryMax: 300, salaryType: 2, contactPhone: '13900139000' }
  jobs = [opened]
  const forms = [await openForm({ id: '9' }), await openForm({ id: '9' })] as const
  const changes = [{ jobTitle: '高级裱花师' }, { salaryMax: '9000' }]
  const kept = []
  for (const [i, page] of forms.entries()) {
    jobs = [{ ...opened, ...elsewhere }]
    Object.assign(page.form.value, changes[i])
    await page.submit()
    kept.push(jobs[0])
  }
  expect(kept).toMatchObject([
    { ...elsewhere, jobTitle: '高级裱花师' },
    { ...elsewhere, salaryMin: 5000, salaryMax: 9000, salaryType: 1 }, // what is paid for a day is no month's pay
  ])
})

// The first job belongs to the user but is published; the second could be edited by its state but
// belongs to user 8. Either way the reason is shown before the page is left.
test.each([
  [{ userId: '7', auditStatus: 1, publishStatus: 1 }, '已上架职位不可编辑，请先下架后再编辑'],
  [{ userId: '8', auditStatus: 2, publishStatus: 0 }, '招聘信息不存在或无权编辑'],
])('%j can not be edited: %s', async (state, reason) => {
  jobs = [{ ...whole, id: '9', ...state }]
  await openForm({ id: '9' })
  await vi.advanceTimersByTimeAsync(100)
  expect(moves).toEqual([reason, '/pages/recruitment/mine'])
})
