import { computed, ref } from 'vue'
import { maskPhone } from '@/base/format'
import { sameLogin } from '@/base/lateAnswers'
import { openPage } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { isSilent } from '@/base/request/droppedError'
import { UnansweredError } from '@/base/request/request'
import { showReason } from '@/base/request/showError'
import { useAnswer } from '@/base/useAnswer'
import { onPageLoad, onPageShow } from '@/host/pages'
import { toast } from '@/host/ui'
import { useAuth } from '@/shared/account/useAuth'
import { openCustomerService } from '@/shared/chat/customerService'
import { backToMyJobs, confirmJobAction } from '../jobActions'
import { fetchJobDetail, jobOwnerActions, type JobAction } from '../jobs'
import { changedLate } from '../ownJobs'

const GONE = '招聘信息不存在或已删除'

/** One job, for its owner and for everybody else. */
export function useRecruitmentJobDetail() {
  const page = useOwnPage()
  const { user, isLoggedIn } = useAuth()
  /** the owner's action that runs, "" for none */
  const operation = ref<JobAction | ''>('')
  let id = ''
  /** Whoever isn't its owner is told of a job in review that it doesn't exist. */
  let isSameLogin = sameLogin()

  const {
    value: detail,
    loading,
    failure: error,
    reload: fetchDetail,
  } = useAnswer(
    async () => {
      isSameLogin = sameLogin()
      const job = id ? await fetchJobDetail(id) : undefined
      if (!job?.id) throw new Error(GONE)
      return job
    },
    {
      logText: '[RecruitmentJobDetail] 获取职位详情失败:',
      tell: () => (detail.value = undefined), // it may be gone: the page shows the failure in its place
    },
  )

  /** The buyer went to the form from here: what he sent there shows on his return. */
  let wasEdited = false
  onPageLoad(({ id: asked = '' }) => {
    id = asked
    void fetchDetail()
  })
  onPageShow(() => {
    if (wasEdited || !isSameLogin()) void fetchDetail()
    wasEdited = false
  })

  const isOwner = computed(
    () => isLoggedIn.value && Boolean(detail.value?.userId) && user.value?.userId === detail.value?.userId,
  )
  const isPublic = computed(() => detail.value?.displayStatus === 'published')
  const actions = computed(() => (detail.value && isOwner.value ? jobOwnerActions(detail.value) : []))

  async function performAction(action: JobAction): Promise<void> {
    const job = detail.value
    if (!job || operation.value || !actions.value.includes(action)) return
    if (action === 'edit') {
      wasEdited = true
      return openPage('/pages/recruitment/publish', { id: job.id })
    }
    operation.value = action // from the tap on: the question is part of it
    try {
      const done = await confirmJobAction(job, action)
      if (!done) return
      toast({ title: done })
      if (action === 'delete') page.leaveAfter(0, () => void backToMyJobs())
      else await fetchDetail()
    } catch (failure) {
      if (isSilent(failure)) return
      const isLost = failure instanceof UnansweredError
      showReason(failure, isLost ? '操作失败，请重试' : '招聘状态已变化，请刷新后重试')
      await fetchDetail()
    } finally {
      operation.value = ''
      if (!page.isOnTop()) changedLate.value++
    }
  }

  return {
    detail,
    loading,
    error,
    operation,
    isOwner,
    actions,
    /** Only its owner sees a job that is not on show. */
    isHidden: computed(() => detail.value !== undefined && !isOwner.value && !isPublic.value),
    canContact: computed(() => !isOwner.value && isPublic.value),
    phoneText: computed(() => {
      const phone = detail.value?.contactPhone
      return (isOwner.value ? phone : maskPhone(phone)) || '--'
    }),
    fetchDetail,
    performAction,
    contact(): void {
      const { id: jobId, userId: peerBuyerId } = detail.value ?? {}
      if (jobId && peerBuyerId && !isOwner.value) {
        void openCustomerService({ scene: 'recruit-direct', peerBuyerId, jobId })
      }
    },
  }
}
