import { computed, ref } from 'vue'
import { isHandledAuthError } from '@/base/login/authError'
import { goBack, replacePage } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { UnansweredError } from '@/base/request/request'
import { sendOnce } from '@/base/request/sendOnce'
import { errorMessageOf } from '@/base/request/showError'
import { writeStorage } from '@/base/storage'
import { RECRUITMENT_SUBMIT_RESULT_KEY } from '@/base/storageKeys'
import { useDraft } from '@/components/forms/useDraft'
import { onPageLoad, onSystemBack, pages } from '@/host/pages'
import { scrollIntoView } from '@/host/system'
import { modal, toast } from '@/host/ui'
import { useAuth } from '@/shared/account/useAuth'
import { acceptedLate } from '../jobActions'
import { createJob, fetchJobDetail, fetchMyJobs, jobOwnerActions, updateJob, type RecruitmentJob } from '../jobs'
import { emptyJob, findProblem, toJobForm, toJobInput } from './jobRules'

const MINE = 'pages/recruitment/mine'

const uneditable: Partial<Record<RecruitmentJob['displayStatus'], string>> = {
  pending: '待审核职位不可编辑',
  published: '已上架职位不可编辑，请先下架后再编辑',
}

async function newestOwnJobs(): Promise<RecruitmentJob[]> {
  return (await fetchMyJobs({ pageNum: 1, pageSize: 50, count: true })).list
}

/** A new job, or a change of one's own; either is reviewed before others see it. */
export function useRecruitmentForm() {
  const page = useOwnPage()
  const { user, isLoggedIn } = useAuth()
  const { form, isChanged, takeAnswer, resumeDraft, endDraft } = useDraft(emptyJob)
  const jobId = ref('')
  const loading = ref(false)
  const loadError = ref<unknown>()
  /** stays on after a success: nothing more is sent until the page has left */
  const submitting = ref(false)
  let isAccepted = false
  let isLeaving = false

  async function loadJob(): Promise<RecruitmentJob> {
    const job = await fetchJobDetail(jobId.value)
    if (!job.id) throw new Error('招聘信息不存在或已删除')
    if (!isLoggedIn.value || !job.userId || job.userId !== user.value?.userId)
      throw new Error('招聘信息不存在或无权编辑')
    if (!jobOwnerActions(job).includes('edit')) throw new Error(uneditable[job.displayStatus] ?? '当前招聘不可编辑')
    return job
  }

  const leaveToMine = () => replacePage(`/${MINE}`)

  async function initialize(id: string): Promise<void> {
    jobId.value = id
    if (id) {
      loading.value = true
      loadError.value = undefined
      try {
        takeAnswer(toJobInput(await loadJob()))
      } catch (failure) {
        loadError.value = failure
        // without an answer nobody knows whether it can be edited: the page offers another try
        if (failure instanceof UnansweredError || isHandledAuthError(failure)) return
        const content = errorMessageOf(failure, '当前招聘不可编辑')
        void modal({ title: '无法编辑', content, showCancel: false }).then(() => page.leaveAfter(0, leaveToMine))
        return
      } finally {
        loading.value = false
      }
    }
    resumeDraft(`job ${id}`)
  }
  onPageLoad(({ id = '' }) => void initialize(id))

  async function send(): Promise<void> {
    const body = toJobForm(form.value)
    const id = jobId.value
    if (id) {
      // a change that has arrived puts the job into review, where it can't be changed again
      await sendOnce(`job ${id} ${JSON.stringify(body)}`, {
        send: () => updateJob({ ...body, id }).then(() => true),
        find: async () => (await newestOwnJobs()).some((job) => job.id === id && job.auditStatus === 0) || undefined,
      })
    } else {
      const before = new Set((await newestOwnJobs()).map((job) => job.id))
      await sendOnce(`new job ${JSON.stringify(body)}`, {
        send: () => createJob(body).then(() => true),
        find: async () =>
          (await newestOwnJobs()).some((job) => !before.has(job.id) && job.jobTitle === body.jobTitle) || undefined,
      })
    }
    writeStorage(RECRUITMENT_SUBMIT_RESULT_KEY, body.autoPublish)
  }

  function close(): void {
    isLeaving = true
    const [below] = pages().slice(-2, -1)
    void (below?.route === MINE ? goBack() : leaveToMine())
  }

  async function submit(): Promise<void> {
    if (submitting.value) return
    const problem = findProblem(form.value)
    if (problem) {
      toast({ title: problem.message })
      return scrollIntoView(`#field-${problem.field}`, { animated: true, middle: true })
    }
    submitting.value = true
    try {
      await send()
      endDraft()
      isAccepted = true
      if (!page.isOnTop()) acceptedLate.value++
      page.leaveAfter(0, close)
    } catch (failure) {
      submitting.value = false
      if (!isHandledAuthError(failure)) toast({ title: '提交失败，请重试' })
    }
  }

  const isDirty = () => !isAccepted && !loadError.value && isChanged()

  async function askToLeave(): Promise<void> {
    if (isDirty()) {
      const { confirm } = await modal({
        title: '放弃编辑？',
        content: '当前内容尚未提交，确认离开吗？',
        confirmText: '放弃',
        confirmColor: '#F53F3F',
      })
      if (!confirm || !page.isOnTop()) return
    }
    isLeaving = true
    await (pages().length > 1 ? goBack() : leaveToMine())
  }
  onSystemBack(() => {
    if (isLeaving || !isDirty()) return false
    void askToLeave()
    return true
  })

  return {
    form,
    loading,
    loadError,
    retry: () => initialize(jobId.value),
    submitting,
    isEdit: computed(() => jobId.value !== ''),
    submit,
    askToLeave,
    leaveToMine,
  }
}
