/*
 * Reads the jobs the server sends into one dependable shape and holds the requests for them. An
 * answer passes through `readJobFields`, which settles the types, and then
 * `normalizeRecruitmentJob`, which adds the texts to show and joins the audit and publish states
 * into a `displayStatus`. That status is the key to `displayStatuses`, from which the owner's
 * permitted actions follow. Reading functions return normalized jobs; writing functions return
 * nothing, so their effect has to be read back.
 */
import { formatDate } from '@/base/format'
import { readCountedPage, type PageAnswer, type PageQuery, type PageResult } from '@/base/lists/paging'
import { number, oneOf, record, required, text, type Read, type Reader } from '@/base/records'
import { httpClient, optionalLogin, quiet, type RequestOptions } from '@/base/request/request'
import { toCanonicalIntegerText } from '@/base/values'
import { families } from '@/config/families'

/**
 * The keys are the numbers that travel to and from the server, and the types below derive from
 * them. A new one must also be added to the `oneOf` in `readJobFields`, or it is read as null.
 */
export const JOB_TYPE_LABELS = { 1: '全职', 2: '兼职', 3: '临时', 4: '学徒', 5: '实习' } as const
export const SALARY_TYPE_LABELS = { 1: '月薪', 2: '日结', 3: '时薪', 4: '计件' } as const
export type RecruitmentJobType = keyof typeof JOB_TYPE_LABELS
export type RecruitmentSalaryType = keyof typeof SALARY_TYPE_LABELS

export type JobAction = 'publish' | 'offline' | 'edit' | 'delete'
/**
 * Never sent by the server: it is worked out from `auditStatus` and `publishStatus`.
 */
export type RecruitmentDisplayStatus = 'pending' | 'published' | 'offline' | 'rejected' | 'unknown'

/** What the two states of a job mean together, and what its owner may do. */
const displayStatuses: Record<
  RecruitmentDisplayStatus,
  { text: string; audit?: number; publish?: number; actions: JobAction[] }
> = {
  pending: { text: '待审核', audit: 0, publish: 0, actions: ['delete'] },
  published: { text: '已上架', audit: 1, publish: 1, actions: ['offline', 'delete'] },
  offline: { text: '未上架', audit: 1, publish: 0, actions: ['publish', 'edit', 'delete'] },
  rejected: { text: '已驳回', audit: 2, publish: 0, actions: ['edit', 'delete'] },
  unknown: { text: '状态异常', actions: [] },
}

/** The tabs of the buyer's own jobs and what each asks for. */
export const MY_JOB_FILTERS = {
  all: {},
  pending: { auditStatus: 0, publishStatus: 0 },
  published: { auditStatus: 1, publishStatus: 1 },
  offline: { auditStatus: 1, publishStatus: 0 },
  rejected: { auditStatus: 2, publishStatus: 0 },
} as const satisfies Record<string, { auditStatus?: number; publishStatus?: number }>
export type MyJobFilter = keyof typeof MY_JOB_FILTERS

/** A 0 or false in the place of a text says nothing either. */
const words: Reader<string> = (value) => (value ? text(value) : '')
/**
 * `??` and not `||`, because 0 is a real value here: an `auditStatus` of 0 means waiting for
 * review, and an `autoPublish` of 0 means off.
 */
const orNone =
  <T>(read: Reader<T | undefined>): Reader<T | null> =>
  (value) =>
    read(value) ?? null

/** Every text is there, empty when the server sent none; a number that is none is null. */
const readJobFields = record({
  id: words,
  userId: words,
  jobTitle: words,
  jobType: orNone(oneOf(1, 2, 3, 4, 5)),
  salaryMin: orNone(number),
  salaryMax: orNone(number),
  salaryType: orNone(oneOf(1, 2, 3, 4)),
  workAddress: words,
  hireCount: orNone(number),
  jobDescription: words,
  companyName: words,
  companyIntro: words,
  contactName: words,
  contactPhone: words,
  autoPublish: orNone(oneOf(0, 1)),
  auditStatus: orNone(oneOf(0, 1, 2)),
  publishStatus: orNone(oneOf(0, 1)),
  publishedTime: words,
  offlineTime: words,
  rejectReason: words,
  createdTime: words,
})
/**
 * The added fields are derived once, when the record is read. Whoever changes a state or a salary
 * afterwards must normalize again, or the texts no longer fit.
 */
export interface RecruitmentJob extends Read<typeof readJobFields> {
  jobTypeText: string
  salaryTypeText: string
  /**
   * "--" unless both ends are known, so half a range is never shown.
   */
  salaryText: string
  publishedDateText: string
  displayStatus: RecruitmentDisplayStatus
  displayStatusText: string
  hasKnownStatus: boolean
}

/**
 * The whole body of a new or changed job. Amounts and the count are numbers here, while the form
 * holds them as strings.
 */
export interface RecruitmentJobForm {
  jobTitle: string
  jobType: RecruitmentJobType
  salaryMin: number
  salaryMax: number
  salaryType: RecruitmentSalaryType
  workAddress: string
  hireCount: number
  jobDescription: string
  companyName: string
  /**
   * Left out when empty, not sent as "".
   */
  companyIntro?: string
  contactName: string
  contactPhone: string
  autoPublish: 0 | 1
}
/** Digits to show, "" for a count that is none. */
const readStatistics = record({
  totalCount: toCanonicalIntegerText,
  pendingCount: toCanonicalIntegerText,
  onlineCount: toCanonicalIntegerText,
  offlineCount: toCanonicalIntegerText,
  rejectedCount: toCanonicalIntegerText,
})
export type RecruitmentStatistics = Read<typeof readStatistics>

/** The day of a time, however its date is written; "--" when there is none. */
export function formatJobDate(time: string): string {
  // Takes the first eight digits with "-", "/" or nothing between them: "20240305T080000" gives
  // "2024-03-05". Whether such a day exists isn't checked. Any other spelling is left to
  // `formatDate`.
  const digits = /^(\d{4})[-/]?(\d{2})[-/]?(\d{2})/.exec(time.trim())
  return digits ? digits.slice(1).join('-') : formatDate(time.trim()) || '--'
}

/**
 * Takes anything from a full row to a few fields; what is missing becomes an empty text or null.
 * The form also passes its own body through here, so that a kept draft has the same shape as a
 * loaded job.
 */
export function normalizeRecruitmentJob(sent: unknown): RecruitmentJob {
  const job = readJobFields(sent)
  const { jobType, salaryType, salaryMin, salaryMax } = job
  const statuses = Object.keys(displayStatuses) as RecruitmentDisplayStatus[]
  // Both states must match: 1/0 gives "offline", 2/1 matches nothing and ends as "unknown". The
  // entry "unknown" has no numbers, and as an unread state is null and not undefined, it isn't
  // matched by accident.
  const displayStatus =
    statuses.find((name) => {
      const { audit, publish } = displayStatuses[name]
      return audit === job.auditStatus && publish === job.publishStatus
    }) ?? 'unknown'
  return {
    ...job,
    jobTypeText: jobType ? JOB_TYPE_LABELS[jobType] : '未知类型',
    salaryTypeText: salaryType ? SALARY_TYPE_LABELS[salaryType] : '未知结算',
    salaryText: salaryMin === null || salaryMax === null ? '--' : `${salaryMin}-${salaryMax}元`,
    publishedDateText: formatJobDate(job.publishedTime),
    displayStatus,
    displayStatusText: displayStatuses[displayStatus].text,
    hasKnownStatus: displayStatus !== 'unknown',
  }
}

/**
 * Hands out the array of the table itself, so a caller must not change it, or every job in that
 * state would be affected.
 */
export function jobOwnerActions(job: Pick<RecruitmentJob, 'displayStatus'>): JobAction[] {
  return displayStatuses[job.displayStatus].actions
}

/**
 * The wording for "edit" depends on the state: a rejected job is to be corrected, any other simply
 * edited.
 */
export function jobActionLabel(action: JobAction, displayStatus: RecruitmentDisplayStatus): string {
  if (action === 'edit') return displayStatus === 'rejected' ? '修改信息' : '编辑'
  return { publish: '上架', offline: '下架', delete: '删除' }[action]
}

/**
 * A row that can't be read is left out and counted, so one bad row doesn't cost the page the
 * others.
 */
export const toJobPage = (answer: PageAnswer<unknown>): PageResult<RecruitmentJob> =>
  readCountedPage(answer, {}, normalizeRecruitmentJob)

/**
 * A count that can't be read arrives as "" and not as 0, so the page can tell the two apart.
 */
export async function fetchMyJobStatistics(): Promise<RecruitmentStatistics> {
  return readStatistics(await httpClient.get(`${families.myJobs}/statistics`, undefined, quiet))
}

export async function fetchPublicJobs(body: PageQuery & { keyword?: string }): Promise<PageResult<RecruitmentJob>> {
  return toJobPage(await httpClient.query(`${families.jobs}/jobs-public`, body, optionalLogin))
}

/**
 * The form passes its own options when it reads the job again just before a change; other callers
 * can rely on the default.
 */
export async function fetchJobDetail(id: string, options: RequestOptions = optionalLogin): Promise<RecruitmentJob> {
  return required(normalizeRecruitmentJob)(await httpClient.get(`${families.jobs}/jobs-detail`, { id }, options))
}

/**
 * Leaving both states out asks for all jobs, as the "all" entry of `MY_JOB_FILTERS` does.
 */
export async function fetchMyJobs(
  body: PageQuery & { auditStatus?: number; publishStatus?: number },
): Promise<PageResult<RecruitmentJob>> {
  return toJobPage(await httpClient.query(`${families.myJobs}/mine`, body, quiet))
}

/**
 * The id of the new job isn't returned. After a lost answer the form therefore recognizes its job
 * in the owner's list by content, with `holdsJob`.
 */
export async function createJob(body: RecruitmentJobForm): Promise<void> {
  await httpClient.post(`${families.myJobs}/add`, body, quiet)
}

/**
 * Carries the full form and not just what changed, so the caller must first bring untouched fields
 * up to date, or it would send old values back.
 */
export async function updateJob(body: RecruitmentJobForm & { id: string }): Promise<void> {
  await httpClient.post(`${families.myJobs}/update`, body, quiet)
}

/**
 * The id travels in the address, with no body; encoding keeps a sign such as "&" in it from being
 * read as another parameter.
 */
export async function deleteJob(id: string): Promise<void> {
  await httpClient.post(`${families.myJobs}/delete?id=${encodeURIComponent(id)}`, undefined, quiet)
}

/**
 * For a job with `auditStatus` 1, a 1 here makes it "published" and a 0 "offline".
 */
export async function setJobPublishStatus(body: { id: string; publishStatus: 0 | 1 }): Promise<void> {
  await httpClient.post(`${families.myJobs}/publish`, body, quiet)
}
