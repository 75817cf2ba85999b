/*
 * Runs the form for a new job or for a change of one's own, from loading to leaving. `initialize`
 * takes the record and resumes the draft, `submit` checks the input, and `send` either creates the
 * job through `wish` or changes it through `change`. Answers can get lost on the way, so both ways
 * compare the server's job with what was sent before the job goes out again. `jobId` decides
 * between the two ways, and must be set before the page is shown or submitted.
 */
import { computed, ref } from 'vue'
import { replacePage } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { isSilent } from '@/base/request/droppedError'
import { saysNotThere } from '@/base/request/notThere'
import { awaited, UnansweredError } from '@/base/request/request'
import { errorMessageOf, showReason } from '@/base/request/showError'
import { useWish } from '@/base/request/wish'
import { writeStorage } from '@/base/storage'
import { RECRUITMENT_SUBMIT_RESULT_KEY } from '@/base/storageKeys'
import { useDraft } from '@/components/forms/useDraft'
import { useLeaveQuestion } from '@/components/forms/useLeaveQuestion'
import { useSubmit } from '@/components/forms/useSubmit'
import { onPageLoad, onPageShow } from '@/host/pages'
import { scrollIntoView } from '@/host/system'
import { modal, toast } from '@/host/ui'
import { useAuth } from '@/shared/account/useAuth'
import {
  createJob,
  fetchJobDetail,
  jobOwnerActions,
  normalizeRecruitmentJob,
  type RecruitmentJob,
  type RecruitmentJobForm,
} from '../jobs'
import { backToMyJobs, MY_JOBS } from '../jobActions'
import { changedLate, changeOwnJob, deleteOwnJob, findOwnJob, listOwnJobs } from '../ownJobs'
import { emptyJob, findProblem, holdsJob, toJobForm, toJobInput } from './jobRules'

const uneditable: Partial<Record<RecruitmentJob['displayStatus'], string>> = {
  pending: '待审核职位不可编辑',
  published: '已上架职位不可编辑，请先下架后再编辑',
}

/** Right only together: what is paid for a day is no month's pay. */
const SALARY = ['salaryMin', 'salaryMax', 'salaryType'] as const

/**
 * A class of its own, so that `isUneditable` can tell a final refusal from a failed request, after
 * which `retry` makes sense.
 */
class UneditableError extends Error {}

/** A new job, or a change of one's own; either is reviewed before others see it. */
export function useRecruitmentForm() {
  const page = useOwnPage()
  const { user, isLoggedIn } = useAuth()
  const wish = useWish<RecruitmentJobForm, RecruitmentJob>({
    send: createJob,
    list: listOwnJobs,
    idOf: ({ id }) => id,
    holds: holdsJob,
    // Called for a job that has already arrived but no longer says what the buyer wants. The old
    // one is deleted first, or both would be in review. If it is no longer among the buyer's jobs,
    // there is nothing to delete and the new one is sent at once.
    async correct({ id }, _wanted, again) {
      if (await findOwnJob(id)) await deleteOwnJob(id) // in review it can't be changed
      return again()
    },
    page,
  })
  const draft = useDraft(emptyJob, {
    asKept: (job) => toJobInput(normalizeRecruitmentJob(toJobForm(job))),
    unit: SALARY,
    wish,
  })
  const { form, isChanged, takeRecord, putUpon, resumeDraft } = draft
  const { submitting, submitOnce, isSent, mayBeSent } = useSubmit(draft, (failure) =>
    showReason(failure, '提交失败，请重试'),
  )
  // Empty for a new job.
  const jobId = ref('')
  const loading = ref(false)
  // Keeps the failure itself, not its text, because `isUneditable` goes by its kind.
  const loadError = ref<unknown>()
  /** another try won't help */
  const isUneditable = computed(() => loadError.value instanceof UneditableError || saysNotThere(loadError.value))

  // Existence, owner and state are checked in this order, so someone else's job never reveals its
  // state through the message. An empty owner is refused before the comparison, lest it equal an
  // empty user id.
  async function loadJob(): Promise<RecruitmentJob> {
    const job = await fetchJobDetail(jobId.value)
    if (!job.id) throw new UneditableError('招聘信息不存在或已删除')
    if (!isLoggedIn.value || !job.userId || job.userId !== user.value?.userId)
      throw new UneditableError('招聘信息不存在或无权编辑')
    if (!jobOwnerActions(job).includes('edit'))
      throw new UneditableError(uneditable[job.displayStatus] ?? '当前招聘不可编辑')
    return job
  }

  const leaveToMine = () => replacePage(MY_JOBS)

  // An uneditable job is explained in a dialog and then left; after another failure the page
  // stays, with `loadError` set for a retry. Neither reaches `resumeDraft`, so a draft is resumed
  // only upon a loaded record or an empty form.
  async function initialize(id: string): Promise<void> {
    jobId.value = id
    if (id) {
      loading.value = true
      loadError.value = undefined
      try {
        takeRecord(toJobInput(await loadJob()))
      } catch (failure) {
        loadError.value = failure
        if (!isUneditable.value) return
        const content = errorMessageOf(failure, '当前招聘不可编辑')
        void modal({ title: '无法编辑', content, showCancel: false }).then(() => page.leaveAfter(0, leaveToMine))
        return
      } finally {
        loading.value = false
      }
    }
    // The id is part of the name, which keeps the draft of a new job apart from that of job 9.
    resumeDraft(`job ${id}`)
  }
  onPageLoad(({ id = '' }) => void initialize(id))
  onPageShow(() => {
    if (!jobId.value) wish.prepare(toJobForm(form.value))
  })

  // Reads the job afresh and puts only the buyer's own changes upon it, so fields he left alone
  // keep what was saved elsewhere since. The three of `SALARY` go together.
  const putUponPresent = async (id: string): Promise<RecruitmentJobForm> =>
    toJobForm(putUpon(toJobInput(await fetchJobDetail(id, awaited))))

  /** changes without an answer */
  const unanswered: RecruitmentJobForm[] = []

  // An update whose answer was lost may have put the job into review, where the next one is
  // refused. `body` is set only once the present record was read, so it shows whether there was
  // anything to send.
  async function change(id: string, wanted: RecruitmentJobForm): Promise<void> {
    let body: RecruitmentJobForm | undefined
    try {
      await changeOwnJob(id, wanted, async () => (body = await putUponPresent(id)), holdsJob)
    } catch (failure) {
      if (!body) throw failure // nothing was sent
      if (failure instanceof UnansweredError) unanswered.push(body)
      // Without an earlier unanswered change a refusal is genuine and goes to the buyer.
      if (failure instanceof UnansweredError || isSilent(failure) || !unanswered.length) throw failure
      // refused, because an earlier one has arrived and put the job into review: a new job takes its place
      const record = await findOwnJob(id)
      // Being in review isn't enough: the record must equal one of the bodies sent from here, or a
      // change made elsewhere would be replaced. A missing record gives false as well.
      const sent = record?.auditStatus === 0 && unanswered.find((one) => holdsJob(record, one))
      if (!sent) throw failure
      wish.prepare(body)
      // Hands the arrived change to `wish` as a job it had made itself, so a body that differs
      // goes through `correct`: after two updates follow "delete?id=9" and "add".
      wish.resume({ tries: [], made: { record, sent } })
      await wish.make(body)
    }
  }

  async function send(): Promise<void> {
    const body = toJobForm(form.value)
    // Once `wish` holds a job, an edit goes on through it too, because the job under the old id
    // may already be deleted.
    await (jobId.value && !wish.held() ? change(jobId.value, body) : wish.make(body))
    // Reached only when the job went through; a failure above leaves the stored value alone.
    writeStorage(RECRUITMENT_SUBMIT_RESULT_KEY, body.autoPublish)
  }

  async function submit(): Promise<void> {
    const problem = findProblem(form.value)
    if (problem) {
      toast({ title: problem.message })
      // The page must give each field's element the id "field-" plus its key, or there is nothing
      // to scroll to.
      return scrollIntoView(`#field-${problem.field}`, { animated: true, middle: true })
    }
    await submitOnce(async () => {
      await send()
      // The buyer may have moved on while the answer was awaited; the count tells of a change that
      // came after that.
      if (!page.isOnTop()) changedLate.value++
      page.leaveAfter(0, backToMyJobs)
    })
  }

  const askToLeave = useLeaveQuestion({
    page,
    // When loading has failed, the form holds nothing of the buyer's to lose.
    isDirty: () => !loadError.value && isChanged(),
    isSent,
    mayBeSent,
    leaveAlone: leaveToMine,
  })

  return {
    form,
    loading,
    loadError,
    isUneditable,
    retry: () => initialize(jobId.value),
    submitting,
    isEdit: computed(() => jobId.value !== ''),
    submit,
    askToLeave,
    leaveToMine,
  }
}
