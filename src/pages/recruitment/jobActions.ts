import { ref } from 'vue'
import { isHandledAuthError } from '@/base/login/authError'
import { UnansweredError } from '@/base/request/request'
import { sendOnce } from '@/base/request/sendOnce'
import { modal } from '@/host/ui'
import { deleteJob, fetchJobDetail, setJobPublishStatus, type JobAction, type RecruitmentJob } from './jobs'

/** Grows with every job that is accepted after the buyer has left its form: his list was loaded too early. */
export const acceptedLate = ref(0)

/** What an owner's action asks before, sends, and says after. "edit" opens the form instead. */
const actions: Partial<
  Record<
    JobAction,
    {
      question: string
      done: string
      send: (id: string) => Promise<void>
      /** looks at the job as the server has it now; undefined: it is gone */
      isDone: (job?: RecruitmentJob) => boolean
    }
  >
> = {
  publish: {
    question: '确认上架该招聘？上架后将立即公开展示。',
    done: '已上架',
    send: (id) => setJobPublishStatus({ id, publishStatus: 1 }),
    isDone: (job) => job?.publishStatus === 1,
  },
  offline: {
    question: '确认下架该招聘？下架后其他用户将无法查看。',
    done: '已下架',
    send: (id) => setJobPublishStatus({ id, publishStatus: 0 }),
    isDone: (job) => job?.publishStatus === 0,
  },
  delete: {
    question: '确认删除该招聘？删除后不可恢复。',
    done: '已删除',
    send: deleteJob,
    isDone: (job) => job === undefined,
  },
}

/** A refused look means that there is none. */
async function findJob(id: string): Promise<RecruitmentJob | undefined> {
  try {
    const job = await fetchJobDetail(id)
    return job.id ? job : undefined
  } catch (failure) {
    if (failure instanceof UnansweredError || isHandledAuthError(failure)) throw failure
    return undefined
  }
}

/** Asks first. Undefined: the buyer has declined; else what to say of the action that was carried out. */
export async function confirmJobAction(job: RecruitmentJob, action: JobAction): Promise<string | undefined> {
  const chosen = actions[action]
  if (!chosen) return undefined
  const confirmColor = action === 'delete' ? '#F53F3F' : '#4D7FF0'
  const { confirm } = await modal({ title: '操作确认', content: chosen.question, confirmColor })
  if (!confirm) return undefined
  await sendOnce(`job ${job.id} ${action}`, {
    send: () => chosen.send(job.id).then(() => true),
    find: async () => chosen.isDone(await findJob(job.id)) || undefined,
  })
  return chosen.done
}
