import { computed, ref, shallowRef } from 'vue'
import { maskPhone } from '@/base/format'
import { newestWins, sameBuyer } from '@/base/lateAnswers'
import { openPage } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { isSilent } from '@/base/request/droppedError'
import { UnansweredError } from '@/base/request/request'
import { showReason } from '@/base/request/showError'
import { onPageLoad, onPageShow } from '@/host/pages'
import { toast } from '@/host/ui'
import { useAuth } from '@/shared/account/useAuth'
import { openCustomerService } from '@/shared/chat/customerService'
import { backToMyJobs, confirmJobAction } from '../jobActions'
import { fetchJobDetail, jobOwnerActions, type JobAction, type RecruitmentJob } from '../jobs'
import { changedLate } from '../ownJobs'

const GONE = '招聘信息不存在或已删除'

/** One job, for its owner and for everybody else. */
export function useRecruitmentJobDetail() {
  const page = useOwnPage()
  const { user, isLoggedIn } = useAuth()
  const detail = shallowRef<RecruitmentJob>()
  const loading = ref(false)
  const error = ref<unknown>()
  /** the owner's action that runs, "" for none */
  const operation = ref<JobAction | ''>('')
  const loads = newestWins()
  let id = ''
  /** Whoever isn't its owner is told of a job in review that it doesn't exist. */
  let isSameBuyer = sameBuyer()

  async function fetchDetail(): Promise<void> {
    if (!id) return void (error.value = new Error(GONE))
    const isNewest = loads.start()
    isSameBuyer = sameBuyer()
    loading.value = true
    error.value = undefined
    try {
      const job = await fetchJobDetail(id)
      if (!job.id) throw new Error(GONE)
      if (isNewest()) detail.value = job
    } catch (failure) {
      if (!isNewest()) return
      detail.value = undefined
      error.value = failure
    } finally {
      if (isNewest()) loading.value = false
    }
  }

  /** The buyer went to the form from here: what he sent there shows on his return. */
  let wasEdited = false
  onPageLoad(({ id: asked = '' }) => {
    id = asked
    void fetchDetail()
  })
  onPageShow(() => {
    if (wasEdited || !isSameBuyer()) void fetchDetail()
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
